import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { recordOf, textOf } from '@protocol/fields'
import { fakeApi } from '@/lib/testing/fakeApi'
import { answerModelRequest } from '../../../../local-platform/services/integrations/answerModelRequest'
import { WENDRO_TYPE_CATALOG } from '../catalog/wendroTypeCatalog'
import { generateWendroElement } from './generateWendroElement'

// The whole way of a sentence: the prompt, the local platform's rules, the builders.
beforeEach(() => {
  fakeApi({
    'POST /integrations/invoke-llm': ({ body }) =>
      answerModelRequest(textOf(recordOf(body).prompt), recordOf(body).response_json_schema),
  })
})
afterEach(() => vi.unstubAllGlobals())

const poll = (question: string, ...options: string[]) => ({
  question,
  options: options.map((text) => ({ text })),
})
const banner = (headline: string, tagline: string, button: object) => ({
  headline: { text: headline },
  tagline: { text: tagline },
  buttons: [button],
})
const form = (headline: string, ...names: string[]) => ({
  formConfig: { headline, fields: names.map((name) => ({ name })) },
})
const labels = (...all: string[]) => all.map((label) => ({ label }))

test.each<[string, string, object]>([
  [
    'Button: book a free call at https://home.example/book',
    'cta',
    { buttons: [{ text: 'Book a free call', url: 'https://home.example/book' }] },
  ],
  ['Poll: Python vs Rust vs Go', 'poll', poll('Which do you prefer?', 'Python', 'Rust', 'Go')],
  ['which editor do you use', 'poll', { question: 'Which editor do you use?' }],
  ['tea or coffee', 'poll', poll('Tea or coffee?', 'Tea', 'Coffee')],
  [
    'Ask viewers which feature they want: dark mode, exports or search',
    'poll',
    poll('Which feature do you want?', 'Dark mode', 'Exports', 'Search'),
  ],
  [
    "Create a poll asking what's your favorite season? Spring, summer, autumn and winter",
    'poll',
    poll("What's your favorite season?", 'Spring', 'Summer', 'Autumn', 'Winter'),
  ],
  [
    'Ask everyone if they prefer mornings or evenings',
    'poll',
    poll('Do you prefer mornings or evenings?', 'Mornings', 'Evenings'),
  ],
  ['Ask if they can hear me', 'poll', poll('Can you hear me?', 'Yes', 'No')],
  [
    'Where are you joining from?',
    'poll',
    poll(
      'Where are you joining from?',
      'The Americas',
      'Europe',
      'Asia-Pacific',
      'Africa or the Middle East',
    ),
  ],
  ['Which timer do you use?\n- Phone\n- Watch', 'poll', poll('Which timer do you use?', 'Phone', 'Watch')],
  [
    'Rate this demo from 1 to 5',
    'poll',
    { ...poll('How would you rate this demo?', '1', '2', '3', '4', '5'), poll_type: 'rating' },
  ],
  [
    '20% off coupon banner, urgent red',
    'cta',
    { ...banner('20% Off', '', { text: 'Claim Offer', url: '' }), background: { color: '#c81e1e' } },
  ],
  [
    'Black Friday sale, 30% off everything with code BF30 at shop.example.com',
    'cta',
    {
      ...banner('Black Friday Sale', '30% off everything · Use code BF30', {
        url: 'https://shop.example.com/',
      }),
      background: { color: '#6a1fbf' },
    },
  ],
  [
    'Add a banner saying "Doors close tonight" with a button "Join now" linking to example.com/join',
    'cta',
    banner('Doors close tonight', '', { text: 'Join now', url: 'https://example.com/join' }),
  ],
  ['Book a strategy call CTA', 'cta', banner('Book A Strategy Call', '', { text: 'Book Now' })],
  ['Create a banner for our summer sale', 'cta', banner('Summer Sale', '', { text: 'Claim Offer' })],
  ['Talking point: next guest is Maya', 'talking_point', { text: 'Next guest is Maya' }],
  ['Tell everyone that we are back at 3pm', 'talking_point', { text: 'We are back at 3pm' }],
  [
    'The recording will be shared tomorrow',
    'talking_point',
    { text: 'The recording will be shared tomorrow' },
  ],
  ['QR code for the poll at example.com/vote', 'qr_code', { url: 'https://example.com/vote' }],
  [
    'Show our pricing page https://example.com/pricing',
    'web_overlay',
    { url: 'https://example.com/pricing' },
  ],
  ['Set a 30-second break timer', 'timer', { durationSeconds: 30, labelText: '30-second break' }],
  ['Give us a 90 sec timer for the pitch', 'timer', { durationSeconds: 90, labelText: 'Pitch' }],
  [
    'Next concert at 6pm, countdown',
    'timer',
    { name: 'Next Concert At 6pm', labelText: 'Next concert at 6pm' },
  ],
  ['Temporizador de 10 minutos', 'timer', { durationSeconds: 600, labelText: 'Countdown' }],
  [
    'Leaderboard: Ben 95, Anna 120 points',
    'leaderboard',
    {
      title: 'Leaderboard',
      manual_entries: [
        { name: 'Anna', score: 120 },
        { name: 'Ben', score: 95 },
      ],
    },
  ],
  ['Crea una encuesta: ¿playa o montaña?', 'poll', poll('¿Playa o montaña?', 'Playa', 'Montaña')],
  ['Crie um banner para a nossa promoção', 'cta', { headline: { text: 'Promoção' } }],
  [
    'Banner de 20% de descuento, rojo urgente',
    'cta',
    { ...banner('20% De Descuento', '', { text: 'Claim Offer' }), background: { color: '#c81e1e' } },
  ],
  ['Punto clave: presentar al próximo invitado', 'talking_point', { text: 'Presentar al próximo invitado' }],
  ['Producto destacado: Espresso Drop', 'product_showcase', { products: [{ name: 'Espresso Drop' }] }],
  ['Captura de leads: e-book grátis', 'lead_capture', { formConfig: { fields: [{ name: 'email' }] } }],
  [
    'Formulario: guía de estilo, con nombre y teléfono',
    'lead_capture',
    form('Guía de estilo', 'name', 'email', 'phone'),
  ],
  ['Pago: traducción jurada, 45 €', 'checkout', { products: [{ name: 'Traducción Jurada', price: 45 }] }],
  ['Añade un temporizador de 5 minutos', 'timer', { durationSeconds: 300, labelText: 'Countdown' }],
  ['Encuesta: ¿café o té?', 'poll', poll('¿Café o té?', 'Café', 'Té')],
  ['Put my name on screen: Dr. Jane Smith', 'talking_point', { text: 'Dr. Jane Smith' }],
  ['Follow us on Instagram @acme', 'cta', { headline: { text: 'Follow Us On Instagram @acme' } }],
  ['ten minutes until doors close', 'timer', { durationSeconds: 600 }],
  ['Auction countdown, 2 min', 'timer', { durationSeconds: 120 }],
  ['Show bitcoin and ethereum prices', 'crypto_ticker', { coins: ['bitcoin', 'ethereum'] }],
  [
    'Make a form where people leave their name and email',
    'lead_capture',
    form('Stay in touch', 'name', 'email'),
  ],
  ['Lead form for free ebook', 'lead_capture', form('Get the free ebook', 'email')],
  ['Lead form: get my glaze recipe by email', 'lead_capture', form('Get my glaze recipe', 'email')],
  [
    'Collect name, email and phone for the beta waitlist',
    'lead_capture',
    form('Join the beta waitlist', 'name', 'email', 'phone'),
  ],
  ['Book a product demo', 'lead_capture', form('Book a product demo', 'name', 'email')],
  ['Spin the wheel between Ann, Bob and Carla', 'spin_wheel', { entries: labels('Ann', 'Bob', 'Carla') }],
  ['Spin wheel with the names of Anna, Tom and Li', 'spin_wheel', { entries: labels('Anna', 'Tom', 'Li') }],
  ['Crea una ruleta con Ana, Luis y Marta', 'spin_wheel', { entries: labels('Ana', 'Luis', 'Marta') }],
  ['Spin the wheel between X, Y and Z', 'spin_wheel', { entries: labels('X', 'Y', 'Z') }],
  [
    'Quiz: how hot does the kiln get? 800, 1000 or 1240 degrees. Correct answer: 1240',
    'poll',
    poll('How hot does the kiln get?', '800', '1000', '1240 degrees'),
  ],
  ['Countdown timer of 5 minutes until the break', 'timer', { name: '5 Minutes Until The Break' }],
  [
    'Prize wheel: 10% off, free shipping, a mug',
    'spin_wheel',
    { rewards: labels('10% Off', 'Free Shipping', 'A Mug') },
  ],
  [
    'Leaderboard: Christopher, @ann and Bob',
    'leaderboard',
    { manual_entries: [{ name: 'Christopher' }, { name: 'ann' }, { name: 'Bob' }] },
  ],
  [
    'Put up example.com/launch-poster.png',
    'image',
    { name: 'Launch Poster', imageUrl: 'https://example.com/launch-poster.png' },
  ],
  ['Play https://example.com/intro.mp4 in the corner', 'video', { display_mode: 'pip' }],
  ['Loop background music https://example.com/calm.mp3', 'audio', { playback: { loop: true } }],
  ['Applause https://example.com/clap.mp3', 'sound_effect', { sound_type: 'trigger' }],
  ['Open the deck https://example.com/q2.pdf', 'presentation', { fileType: 'pdf' }],
  [
    'Welcome everyone! Today we have a clip, a poll and slides from example.com.',
    'prompter',
    { content: expect.stringMatching(/^Welcome.*com\.$/) },
  ],
  [
    'Product: Espresso Drop, dark roast, $24',
    'product_showcase',
    { products: [{ name: 'Espresso Drop', description: 'Dark roast', price: 24, ctaType: 'message_host' }] },
  ],
  [
    'Feature our mug for €12 and the hoodie for €45',
    'product_showcase',
    {
      products: [
        { name: 'Mug', price: 12, currency: 'EUR' },
        { name: 'Hoodie', price: 45 },
      ],
    },
  ],
  [
    'Feature the membership bundle',
    'product_showcase',
    { products: [{ name: 'Membership Bundle', description: '' }], layout: { showPricing: false } },
  ],
  [
    'Checkout for VIP workshop, $1,299',
    'checkout',
    { products: [{ name: 'VIP Workshop', price: 1299, description: '' }] },
  ],
  [
    'Sell the pro plan for $19.99 a month',
    'checkout',
    { products: [{ name: 'Pro Plan', price: 19.99, isRecurring: true }] },
  ],
  ['masterclass at 49.90', 'product_showcase', { products: [{ name: 'Masterclass', price: 49.9 }] }],
  [
    'Add a checkout to sell the yoga class for 25 dollars',
    'checkout',
    { products: [{ name: 'Yoga Class', price: 25 }] },
  ],
  ['Sell my ebook for 12', 'checkout', { products: [{ name: 'Ebook', price: 12 }] }],
  ['Checkout for the course, 1.299,50 €', 'checkout', { products: [{ name: 'Course', price: 1299.5 }] }],
  ['Sell 3 sessions of 60 minutes for 300', 'checkout', { products: [{ price: 300 }] }],
  ['Sell tickets for two hundred dollars', 'checkout', { products: [{ name: 'Tickets', price: 200 }] }],
  [
    'Checkout: mug 12, hoodie 45',
    'checkout',
    {
      products: [
        { name: 'Mug', price: 12 },
        { name: 'Hoodie', price: 45 },
      ],
    },
  ],
  ['Sell the iPhone 15', 'checkout', { products: [{ name: 'IPhone 15', price: 0 }] }],
  ['Should we start at 9:30 or 10:00?', 'poll', { question: 'Should we start at 9:30 or 10:00?' }],
  [
    'Auction a signed poster, starts at $50, reserve $200, buy now for $500',
    'auction',
    {
      item: { name: 'Signed Poster', description: '' },
      starting_price: 50,
      reserve_price: 200,
      buy_now_price: 500,
    },
  ],
  [
    '20 minute silent auction for a 1 hour coaching call',
    'auction',
    { item: { name: '1 Hour Coaching Call' }, auction_type: 'silent', duration: 20 },
  ],
  ['Consulting agreement for one guest', 'contract', { mode: 'interactive' }],
])('"%s" becomes a %s', async (prompt, type, data) => {
  expect(await generateWendroElement({ prompt })).toMatchObject({ type, data })
})

test('a countdown to a time of day ends when the clock next shows it', async () => {
  const { data } = await generateWendroElement({ prompt: 'Countdown to 3:30 pm' })
  const target = new Date(Number(data.targetTimestamp) * 1000)
  expect(data).toMatchObject({ timer_type: 'countdown_datetime', labelText: 'Until 3:30 pm' })
  expect([target.getHours(), target.getMinutes(), target > new Date()]).toEqual([15, 30, true])
})

test('the examples of the composer give their kind, or ask for their file', async () => {
  const faults = []
  for (const { type, intent, examples, inputMode } of WENDRO_TYPE_CATALOG.filter(
    (row) => row.type !== 'prompter',
  ))
    for (const prompt of examples) {
      const made = await generateWendroElement({ prompt, intent }).catch((error: Error) => error)
      const fits =
        made instanceof Error ? inputMode === 'url_or_file' && /file/.test(made.message) : made.type === type
      if (!fits) faults.push([prompt, made instanceof Error ? made.message : made.type])
    }
  expect(faults).toEqual([])
})

test('no request keeps the rules busy', async () => {
  const started = performance.now()
  for (const unit of ['a', ' ', ', ', 'a.', '$1 ', 'the ', '\n', 'poll ', 'red ', '1', 'email, '])
    for (const type of [
      null,
      'cta',
      'poll',
      'lead_capture',
      'auction',
      'checkout',
      'talking_point',
      'timer',
      'leaderboard',
    ])
      await generateWendroElement({ prompt: `x ${unit.repeat(5_000)}!`, type })
  expect(performance.now() - started).toBeLessThan(10_000)
})
