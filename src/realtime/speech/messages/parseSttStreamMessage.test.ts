import { expect, it } from 'vitest'
import { encodeFields, word, type MessageField } from './encodeSttMessage'
import { parseSttStreamMessage } from './parseSttStreamMessage'

const T = 1_800_000_000_000
const BEFORE_WRAP = 420 * 2 ** 32 - 500
const PEOPLE = { 1000042: { agoraUid: 1000042, displayName: 'Hana' } }
const parse = (...fields: MessageField[]) => parseSttStreamMessage(encodeFields(fields), 990000001, PEOPLE, T)

it('reads who said what, also over the uid of their screen', () => {
  expect(
    parse([4, 1001000042], [19, 7], [15, ' en-US '], word('Hel'), word('lo'), word(' \n world')),
  ).toMatchObject({
    speaker: 'Hana',
    text: 'Hello world',
    sentenceId: '7',
    language: 'en-US',
    sourceUid: '990000001',
  })
})

it.each([
  [[1, 1], true, true],
  [[1, 0], false, true],
  [[1, -1], false, true],
  [[-1, -1], true, false],
])('flags %j: final %s', (flags, isFinal, hasFinalFlag) => {
  expect(parse(...flags.map((flag) => word('so ', { flag })))).toMatchObject({ isFinal, hasFinalFlag })
})

it.each<[string, MessageField[], object]>([
  [
    'a start over the wrap of its bits',
    [[6, BEFORE_WRAP], word('a', { at: 500 })],
    { spokenAt: BEFORE_WRAP + 1000 },
  ],
  [
    'a start too far off falls back to the message',
    [[6, T], word('a', { at: T + 400_000 })],
    { spokenAt: T },
  ],
  [
    'a text much later than its start',
    [[6, T], [16, T + 300_001], word('a', { at: T })],
    { spokenAt: null, timingSource: 'unverified', timestamp: T + 300_001 },
  ],
  [
    'words with times of their own prove the end',
    [[16, T + 1500], word('a ', { at: T, lastsMs: 200 }), word('b', { at: T + 300, lastsMs: 200 })],
    { spokenUntil: T + 500, endTimingSource: 'agora-word-end' },
  ],
  [
    'a phrase in one word does not',
    [[16, T + 1500], word('a b', { at: T, lastsMs: 500 })],
    { spokenUntil: T + 1500, endTimingSource: 'agora-text-ts' },
  ],
  ['a word without an end leaves the end open', [word('a', { at: T })], { spokenAt: T, spokenUntil: null }],
])('%s', (_, fields, timing) => {
  expect(parse(...fields)).toMatchObject(timing)
})

it.each([
  ['an empty word', encodeFields([word('')])],
  ['a broken word beside a sound one', Uint8Array.of(...encodeFields([word('a')]), 82, 2, 10, 9)],
  ['a message cut short', encodeFields([word('a'), word('long')]).slice(0, -3)],
  ['stray bytes', Uint8Array.of(8, 1, 255, 97)],
  ['JSON without words', '{"text":" … "}'],
])('shows nothing for %s', (_, payload) => {
  expect(parseSttStreamMessage(payload, 990000001)).toBeNull()
})

it.each([
  ['{"message":"Hi","final":false,"uid":"1000042"}', { text: 'Hi', isFinal: false, speaker: 'Hana' }],
  ['{"data":"{\\"text\\":\\"Hi\\"}","lang":"es"}', { text: 'Hi', isFinal: true, language: 'es' }],
  ['just words', { text: 'just words', speakerUid: '' }],
  ['a language tag en-US between them', { text: 'a language tag between them' }],
])('understands %s', (payload, caption) => {
  expect(parseSttStreamMessage(new TextEncoder().encode(payload), 990000001, PEOPLE)).toMatchObject(caption)
})
