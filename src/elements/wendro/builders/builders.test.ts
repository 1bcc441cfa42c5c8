/*
 * Checks the path from a request or a model's answer to a finished element: resolving kinds,
 * reading durations, naming, building, and telling the host what is still open. Most tests are
 * tables of a request and its expected outcome. Builders are called directly, without a model, and
 * toMatchObject compares only the fields that a row lists, so records may hold more than is shown.
 */
import { expect, test } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import { ELEMENT_KINDS, type ElementKind } from '@/lib/elements/elementKinds'
import { getWendroTypeEntry, WENDRO_TYPE_CATALOG } from '../catalog/wendroTypeCatalog'
import { resolveWendroType, WENDRO_CONTENT_TYPES, type WendroContentType } from '../catalog/wendroTypes'
import { parseWendroDuration } from '../reading/requestWords'
import { describeDrafted, whatIsOpen } from '../whatIsOpen'
import { buildWendroElementDirect, buildWendroModelData } from './buildWendroElement'
import { deriveWendroElementName } from './elementName'

test('every kind has one entry, and aliases lead to it', () => {
  // Comparing sorted lists catches a missing kind, a surplus one and a kind entered twice.
  expect(WENDRO_TYPE_CATALOG.map(({ type }) => type).toSorted()).toEqual(ELEMENT_KINDS.toSorted())
  expect(getWendroTypeEntry('deck')).toMatchObject({ label: 'Slides', intent: 'show', acceptsAsset: true })
  // The name "constructor" must give nothing: a plain object would find it among its inherited
  // members. Spaces around a name and the camel-case spelling are accepted.
  const names = [' Slides ', 'POLL', 'webOverlay', 'file', 'banner', 'constructor']
  expect(names.map(resolveWendroType)).toEqual(['presentation', '', 'web_overlay', 'image', '', ''])
})

// The rows mix clock notation, decimals, number words and Portuguese. A number after hours counts
// as minutes, so "1h30" is 3600 + 1800 = 5400 seconds, and the bare number in "back in 10" is
// minutes too, giving 600. A request without a time gives 0.
test.each([
  ['1:30:00', 5_400],
  ['1.5 hours', 5_400],
  ['1h 5m', 3_900],
  ['30-second break', 30],
  ['twenty-five minutes', 1_500],
  ['half an hour', 1_800],
  ['an hour and a half', 5_400],
  ['two and a half minutes', 150],
  ['a quarter of an hour', 900],
  ['a hundred and twenty seconds', 120],
  ['1h30', 5_400],
  ['1h30m', 5_400],
  ['vinte e cinco minutos', 1_500],
  ['30 segundos', 30],
  ['back in 10', 600],
  ['countdown', 0],
])('"%s" lasts %i seconds', (request, seconds) => expect(parseWendroDuration(request)).toBe(seconds))

// A link is no name, so the first row falls back to "New Poll". The second loses its leading
// command and is cut after a whole word, with an ellipsis. The prompter keeps the request's own
// capitals.
test.each<[string, ElementKind, string]>([
  ['poll https://example.com', 'poll', 'New Poll'],
  ['Timer: until the doors of the conference close again', 'timer', 'Until The Doors Of The Conference…'],
  ['The keynote opens', 'prompter', 'The keynote opens'],
])('"%s" is named', (request, kind, name) => expect(deriveWendroElementName(request, kind)).toBe(name))

// In the row with Cardano and Pepe, "at the bottom" consists of filler words and leaves nothing,
// so it adds no coin. "crypto ticker" names no coin at all and gets the default three. Wheel codes
// are the labels in upper case without signs or spaces, so "With 10%" gives WITH10. Listed arrays
// must match in length, although the objects in them may hold more.
test.each<[ElementKind, string, object]>([
  ['crypto_ticker', 'BTC, ETH, SOL ticker', { coins: ['bitcoin', 'ethereum', 'solana'] }],
  ['crypto_ticker', 'SOL ADA MATIC prices', { coins: ['solana', 'cardano', 'polygon'] }],
  [
    'crypto_ticker',
    'Cardano and Pepe ticker, at the bottom',
    { coins: ['cardano', 'pepe'], display_style: 'scrolling' },
  ],
  ['crypto_ticker', 'crypto ticker', { coins: ['bitcoin', 'ethereum', 'solana'] }],
  [
    'spin_wheel',
    'Discount wheel with 10%, 20%, free shipping',
    {
      useCase: 'discount',
      title: 'Discount Wheel',
      entries: [],
      rewards: [{ label: 'With 10%', code: 'WITH10' }, { code: '20' }, { code: 'FREESHIPPING' }],
    },
  ],
  [
    'spin_wheel',
    'Giveaway wheel for Ava, Ben',
    { outcomeMode: 'entries', entries: [{ label: 'Ava', code: '' }, { label: 'Ben' }] },
  ],
  [
    'leaderboard',
    'Leaderboard for top chatters',
    { manual_entries: [{ score: 420, change: 12 }, { score: 318 }, { score: 289 }] },
  ],
  ['auction', 'Poster from $250', { starting_price: 250, bid_increment: 25, item: { estimatedValue: 0 } }],
  ['product_showcase', 'Product espresso drop $24', { products: [{ name: 'Espresso Drop', price: 24 }] }],
])('%s from "%s"', (kind, request, data) =>
  expect(buildWendroElementDirect(kind, request).data).toMatchObject(data),
)

/**
 * Fixed texts show which fallback was used: "Name" comes from the name and "Words" from the
 * request. Without a context there is no brand kit, so the default colors apply.
 */
const fromModel = (kind: WendroContentType, data: AnyRecord) =>
  buildWendroModelData(kind, data, 'Name', { request: 'Words' })

// Each row leaves something out or gives it in an unusual shape. One option is too few for a poll,
// so "A" gives way to Yes and No, while the numbers 2020 and 2021 become text. An autoHide of 8
// seconds is stored as 8 * 1000 = 8000 milliseconds. The empty contract takes its content from the
// request.
test.each<[WendroContentType, AnyRecord, object]>([
  [
    'cta',
    { headline: 'Hi', buttons: [] },
    { headline: { text: 'Hi', size: 28 }, buttons: [{ text: 'Get Started' }] },
  ],
  [
    'talking_point',
    { autoHide: 8, text_color: '#000000' },
    { text: 'Name', style: 'lower-third', auto_hide_ms: 8_000, color: '#000000' },
  ],
  [
    'poll',
    { question: { text: 'Why?' }, options: ['A'], duration: 90 },
    { question: 'Why?', options: [{ text: 'Yes' }, { text: 'No' }], duration: { seconds: 90 } },
  ],
  ['poll', { options: [{ text: 2020 }, { label: 2021 }] }, { options: [{ text: '2020' }, { text: '2021' }] }],
  [
    'lead_capture',
    { consentText: 'OK?' },
    {
      consent: { enabled: true, required: false, text: 'OK?' },
      formConfig: { headline: 'Get Instant Access', fields: [{ label: 'Email Address', required: true }] },
    },
  ],
  [
    'lead_capture',
    { fields: [{ name: 'email', type: 'email' }, { name: 'email', type: 'email' }, { type: 'tel' }, {}] },
    {
      formConfig: {
        fields: [
          { name: 'email' },
          { name: 'email_2' },
          { name: 'phone', type: 'phone', label: 'Phone Number' },
          { name: 'field_4' },
        ],
      },
    },
  ],
  ['checkout', {}, { products: [{ name: 'Name', description: 'Name', price: 0, maxQuantity: 10 }] }],
  ['auction', { starting_price: 5, item: { description: 'Worth $250' } }, { starting_price: 250 }],
  ['contract', {}, { mode: 'interactive', content: 'Words', file_name: '' }],
])('a model’s %s %j is made whole', (kind, data, whole) => expect(fromModel(kind, data)).toMatchObject(whole))

test('no answer of a model makes a builder fail', () => {
  const fields =
    'name headline buttons options formConfig fields products item consent branding duration'.split(' ')
  // Every field holds the same junk at once, and each content kind is tried with each value. A
  // builder that throws fails the test, and so does one that lets a junk name through, since the
  // name must still be a string.
  for (const junk of [null, 7, 'x', [null, 1, []], { fields: 3 }])
    for (const kind of WENDRO_CONTENT_TYPES)
      expect(fromModel(kind, Object.fromEntries(fields.map((name) => [name, junk]))).name).toEqual(
        expect.any(String),
      )
})

// The first request names things but no coin, so the host is asked. "crypto ticker" names nothing
// at all, which leaves the default coins acceptable without a question.
test.each([
  ['Ticker: Free delivery until Friday · New glazes in January', true],
  ['BTC and ETH ticker', false],
  ['crypto ticker', false],
])('"%s" goes on stage only once its host has chosen the coins: %s', (request, isAsked) => {
  const { data } = buildWendroElementDirect('crypto_ticker', request)
  // Default coins are filled in even where the host must still choose, so the open question cannot
  // be told from the coins alone. That is why whatIsOpen also gets the request.
  expect(data).toMatchObject({ coins: expect.arrayContaining(['bitcoin', 'ethereum']) })
  expect(whatIsOpen('crypto_ticker', data, request) !== null).toBe(isAsked)
})

// Only the currency sign differs between the rows: "R$ 99" needs the host's check, "$99" does not.
test.each([
  ['Product card for my course, R$ 99', true],
  ['Product card for my course, $99', false],
])('"%s" goes on stage only once its host has checked the price: %s', (request, isAsked) => {
  const { data } = buildWendroElementDirect('product_showcase', request)
  expect(whatIsOpen('product_showcase', data, request) !== null).toBe(isAsked)
})

// Only whether a word is returned is compared, not its text, so the wording can change freely.
test.each([
  ['', true],
  ['https://example.com/bowls', false],
])('a banner whose button leads to "%s" is stored with a word about it: %s', (url, isTold) => {
  const data = fromModel('cta', { headline: 'Bowls', buttons: [{ text: 'Claim offer', url }] })
  expect(describeDrafted('cta', data) !== null).toBe(isTold)
})

// Discounts turn into rewards with codes, which a checkout has to know, whereas a wheel of
// people's names brings no such word.
test.each([
  ['Discount wheel with 10%, 20%, free shipping', true],
  ['Wheel with Anna, Tom and Ben', false],
])('the host of "%s" hears that its codes must be known to a checkout: %s', (request, isTold) => {
  const { data } = buildWendroElementDirect('spin_wheel', request)
  expect(describeDrafted('spin_wheel', data) !== null).toBe(isTold)
})
