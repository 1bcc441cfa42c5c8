/*
 * Runs TranscriptAdmission with a sink that refuses, recovers or never answers, on fake timers.
 * Each test hears one unfinished draft through start and then flushes it, by idling or explicitly.
 * The number of sink calls and the error codes show what became of the sentence.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { CaptionMessage } from '@/realtime/speech/CaptionMessage'
import { TRANSCRIPT_MAX_SENDS } from '../timings'
import { TranscriptAdmission, type TranscriptSink } from './TranscriptAdmission'

const DRAFT: CaptionMessage = {
  speaker: 'Hana',
  speakerUid: '5',
  sourceUid: '9',
  sentenceId: '1',
  text: 'we meet',
  isFinal: false,
  timestamp: null,
  language: null,
  raw: {},
}
/**
 * Refuses in the way that asks for another try; more adds fields such as sent to the error.
 */
const notYet = (more = {}) => Promise.reject(Object.assign(new Error('busy'), { retryable: true, ...more }))

function start(store: TranscriptSink) {
  const sink = vi.fn(store)
  const admission = new TranscriptAdmission(sink)
  admission.hear(DRAFT)
  return { sink, admission }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

it.each([
  ['gives a refused sentence up after its budget', {}, TRANSCRIPT_MAX_SENDS],
  ['does not count what was never sent', { sent: false }, 10],
])('%s', async (_, more, sends) => {
  const { sink, admission } = start(() => notYet(more))
  await vi.advanceTimersByTimeAsync(8_000)
  // Each round sends the sentence once more while it is open. The tenth send comes 45 seconds
  // after the first, within the retry window of 60, so the count of sends alone decides.
  for (let round = 0; round < 10; round += 1) {
    admission.flushIdle()
    await vi.advanceTimersByTimeAsync(5_000)
  }
  expect(sink).toHaveBeenCalledTimes(sends)
})

it('fails a flush while a sentence is not stored, and stores it once with the next', async () => {
  const { sink, admission } = start(() => {})
  // The bound object takes the place of more; without it the caption would land there and be
  // copied onto the error.
  sink.mockImplementationOnce(notYet.bind(null, {}))
  await expect(admission.flush({ awaitAdmission: true })).rejects.toMatchObject({
    code: 'TRANSCRIPT_ADMISSION_FAILED',
    failedCount: 1,
  })
  await admission.flush({ awaitAdmission: true })
  // The sentence is committed by now, so hearing it again as final adds no third call.
  admission.hear({ ...DRAFT, isFinal: true, hasFinalFlag: true })
  expect(sink.mock.calls.map(([{ text, isFinal }]) => [text, isFinal])).toEqual([
    ['we meet', true],
    ['we meet', true],
  ])
})

it('stops waiting for a silent transcript', async () => {
  const { admission } = start(() => new Promise(() => {}))
  // The catch is attached before time moves, so the rejection is never unhandled.
  const outcome = admission.flush({ awaitAdmission: true, timeoutMs: 4_000 }).catch((error: unknown) => error)
  await vi.advanceTimersByTimeAsync(4_000)
  expect(await outcome).toMatchObject({ code: 'TRANSCRIPT_ADMISSION_TIMEOUT' })
})
