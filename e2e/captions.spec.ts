/*
 * Tests what becomes of spoken and written words. The first test has two people speak in different
 * languages, floods the captions, breaks translation and finally reads the stored transcript,
 * where the words must be in the order spoken. The second has three people write about prices and
 * runs the host's chat tools on that, so all three messages have to arrive before the tools are
 * used.
 */
import { expect, test } from './support/test'

test('two people speak, one reads along in Spanish, and their words outlast the meeting', async ({
  person,
  platform,
}) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  await hana.enters()
  await gus.enters()
  await Promise.all([hana.turnsCaptionsOn(), gus.turnsCaptionsOn('Spanish')])
  await gus.reads('Waiting for speech…')

  await hana.speaks('Good morning, everyone.')
  await gus.speaks('Tengo una pregunta.', { language: 'es-ES' })
  // Each listener gets one language throughout: Gus sees Hana's words in Spanish and his own
  // unchanged, and Hana has it the other way round.
  await expect(gus.captions()).toHaveText(['Buenos días a todos.', 'Tengo una pregunta.'])
  await expect(hana.captions()).toHaveText(['Good morning, everyone.', 'I have a question.'])

  // Goes from word0 to word119, one every 5 ms, to overflow the caption area.
  const monologue = Array.from({ length: 120 }, (_, index) => `word${index}`).join(' ')
  await hana.speaks(monologue, { everyMs: 5 })
  for (const { captions } of [hana, gus]) {
    await expect(captions().last()).toHaveText(/word119$/)
    // Tells on which sides text is scrolled out of view. The newest words must show, so something
    // is hidden above and nothing below. Up to 1 pixel is allowed there, as scroll positions can
    // be fractions. Without a parent element the result is null, which doesn't match.
    const readHidden = ({ parentElement: area }: Element) =>
      area && { above: area.scrollTop > 0, below: area.scrollHeight - area.scrollTop - area.clientHeight > 1 }
    await expect.poll(() => captions().last().evaluate(readHidden)).toEqual({ above: true, below: false })
  }

  // With translation down, Gus still gets captions, in the words as spoken and with a notice.
  await platform.fault({ on: 'POST /translate', status: 503 })
  await hana.speaks('Go ahead.')
  await gus.reads('Showing original words')
  await gus.presses('Turn off captions')
  await expect(gus.captions()).toHaveCount(0)

  await hana.endsForAll()
  await hana.isOnExitPage('ended')
  type Listed = { recordings: { recordingType: string; meetingId: string; sessionId: string }[] }
  const { recordings } = await platform.call<Listed>('GET', '/api/recording/user/list', undefined, hana.token)
  const kept = recordings.find(({ recordingType }) => recordingType === 'transcript_only')
  const { segments } = await platform.call<{ segments: object[] }>(
    'GET',
    `/api/transcript/${kept?.meetingId}/${kept?.sessionId}`,
    undefined,
    hana.token,
  )
  // Four segments in this order, no more and no fewer. The monologue must be one whole segment,
  // although it didn't fit on the screen.
  expect(segments).toMatchObject([
    { text: 'Good morning, everyone.' },
    { speakerName: 'Gus' },
    { text: monologue },
    { text: 'Go ahead.' },
  ])
})

test('a host has the chat translated, summed up, searched and turned into an action', async ({ person }) => {
  const [hana, gus, nia] = [
    await person('Hana', { signedIn: true }),
    await person('Gus'),
    await person('Nia'),
  ]
  const { page } = hana
  await hana.enters()
  await Promise.all([gus.enters(), nia.enters()])
  await hana.says('What is the price?')
  await gus.says('Pricing looks fair')
  await nia.says('Please send the price list')
  // The last message has to be in Hana's chat before the tools work with it.
  await hana.readsInChat('Please send the price list')

  await hana.picks('Chat tools', 'Text Translator')
  await hana.fills('Your Text', 'Gracias por venir')
  await expect(hana.field('Translation')).toHaveValue('Thank you for coming')
  await hana.presses('Close')

  await hana.picks('Chat tools', 'Chat Summary')
  await hana.presses('Generate Summary')
  // The s flag lets the dot run across line breaks between the heading and the question.
  await expect(page.getByRole('dialog')).toContainText(/Frequently asked questions.*What is the price\?/s)
  await hana.presses('Close')

  await hana.picks('Chat tools', 'AI Assistant')
  await hana.fills('Ask the AI assistant a question', 'Who is here?')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('log', { name: 'AI assistant conversation' })).toContainText('Host (you)')
  await hana.presses('Close AI Assistant')

  await hana.opensTab('Tools')
  // Each of the three wrote one message with "price" or "pricing" in it, so the count is 3 people.
  await hana.reads('3 people asking about pricing')
  await hana.presses('Take Action')
  await expect(page.getByRole('dialog')).toContainText(/checkout/i)
})
