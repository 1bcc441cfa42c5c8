/*
 * Checks how captions are joined into sentences and when each one is handed over. Every test makes
 * its own state with listen and feeds it captions through hear, so nothing carries over between
 * tests. All times are offsets from one fixed T passed in as now, so the real clock plays no part.
 */
import { expect, it } from 'vitest'
import type { CaptionMessage } from '../CaptionMessage'
import { assembleSttSentences, createSttAssemblyState, flushIdleSttSentences } from './assembleSttSentences'

const T = 1_800_000_000_000
const DRAFT = { speaker: '', speakerUid: '5', sourceUid: '9', sentenceId: '1', language: null, raw: {} }
const FINAL = { isFinal: true, hasFinalFlag: true }

function listen() {
  const state = createSttAssemblyState()
  // The same time serves as message timestamp and local clock unless more replaces the timestamp,
  // as it is spread last.
  const hear = (text: string, more: Partial<CaptionMessage> = {}, now = T) =>
    assembleSttSentences(state, { ...DRAFT, text, isFinal: false, timestamp: now, ...more }, now)
  return { state, hear }
}
const texts = (captions: CaptionMessage[]) => captions.map(({ text }) => text)

it('commits a sentence once, with its final words even when they are fewer', () => {
  const { hear } = listen()
  expect(hear('we meet at ten')).toEqual([])
  expect(texts(hear('We meet.', FINAL))).toEqual(['We meet.'])
  expect(hear('We meet.', FINAL)).toEqual([])
})

it("closes a speaker's sentence with its longest draft when their next one starts", () => {
  const { state, hear } = listen()
  for (const text of ['we meet', 'we meet at', 'we meet']) hear(text)
  hear('fine', { speakerUid: '6' })
  expect(hear('and', { sentenceId: '2' })).toMatchObject([{ text: 'we meet at', isFinal: true }])
  // Speaker 6 stays open, because a new sentence closes only those of its own speaker.
  expect([...state.pending.keys()]).toEqual(['6|1', '5|2'])
})

it('flushes a sentence that only repeats itself', () => {
  const { state, hear } = listen()
  hear('we meet')
  hear('we meet', {}, T + 4_000)
  // The repeat at T + 4000 leaves updatedAt at T, so the eight seconds end at T + 8000, not T +
  // 12000.
  expect(flushIdleSttSentences(state, T + 7_900)).toEqual([])
  expect(texts(flushIdleSttSentences(state, T + 8_000))).toEqual(['we meet'])
})

it('doubts the start of a rewritten sentence until a trusted one comes', () => {
  const { state, hear } = listen()
  hear('we meet', { spokenAt: T })
  hear('wheat meal', {}, T + 900)
  expect(state.pending.get('5|1')?.message).toMatchObject({
    spokenAt: null,
    timingSource: 'unverified',
    timestamp: T,
  })
  expect(hear('wheat meal', { ...FINAL, spokenAt: T + 2_000 })).toMatchObject([
    { spokenAt: T + 2_000, spokenUntil: T + 2_000, timingSource: 'agora-stt' },
  ])
})
