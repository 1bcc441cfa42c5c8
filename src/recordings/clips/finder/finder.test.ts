/*
 * These tests follow a clip proposal from raw transcript lines to a moment that passed review. The
 * first ones call the pure steps directly: reading start times, placing lines, locating quotes,
 * growing windows, cutting text to a budget and dropping overlaps. The last two run the whole
 * search against a fake API that is fed prepared model answers. Most of them share the same four
 * spoken lines, so changing a time or word there shifts many expected numbers.
 */
import { expect, test } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { dedupeOverlappingMoments, findClipMoments } from './findClipMoments'
import { groundClipCandidate, hasClipCoverage } from './grounding'
import { locateQuote } from './locateQuote'
import { placeLines, prepareTranscriptSegments } from './preparedSegments'
import { buildTranscriptExcerpt, trimMiddle } from './promptBudget'
import { toClipSource } from './recordingNotes'

const LIMITS = { minDuration: 15, maxDuration: 60 }
const EPOCH_MS = 1_750_000_000_000

/**
 * Takes seconds but stores milliseconds, the unit in which `startMs` and `endMs` are read.
 */
const said = (start: number, end: number, text: string) => ({
  startMs: start * 1000,
  endMs: end * 1000,
  text,
  speakerName: 'Ada',
})
/**
 * The first and last lines differ only in punctuation, so a quote of them has two equal places.
 * The 70 s of silence before the last line is far more than a window may bridge.
 */
const TALK = [
  said(0, 10, 'We ship every single week.'),
  said(10, 20, 'Prices, um, went down a lot.'),
  said(20, 30, 'That’s the whole secret of it.'),
  said(100, 110, 'We ship every single week!'),
]
const segments = prepareTranscriptSegments(TALK)

// A lone calendar stamp stays untimed, as offsets need at least two such stamps. In the last case
// the blank line is dropped and the timed line moves ahead of the plain one.
test.each([
  ['a clock', [{ text: 'a', timestamp: '1:05.5' }], [65.5]],
  [
    'moments of the calendar',
    [30, 10].map((at) => ({ text: 'a', timestamp: EPOCH_MS + at * 1000 })),
    [10, 30],
  ],
  ['one such moment alone', [{ text: 'a', timestamp: EPOCH_MS }], [null]],
  ['untimed and empty lines', ['plain', { text: ' ', startMs: 1 }, { content: 'b', time: '4' }], [4, null]],
])('start times are read from %s', (_, lines, starts) => {
  const prepared = prepareTranscriptSegments(lines, { recordingStartMs: EPOCH_MS })
  expect(prepared.map(({ startSeconds }) => startSeconds)).toEqual(starts)
})

// Ten words at 2.5 a second take 4 s, so the first line ends at 4 and not at 20. The second has a
// gap of exactly 12 s, which still counts as near. The last has no next line to estimate from.
test('a line without an end runs to a near next line, else as long as its words take', () => {
  const lines = [0, 20, 32].map((time) => ({ time, text: 'word '.repeat(10) }))
  expect(placeLines(prepareTranscriptSegments(lines)).map(({ end }) => end)).toEqual([4, 32, null])
})

// The guess from 80 to 95 centres on 87.5, which is 17.5 s from the middle of the last line but
// 82.5 s from that of the first. A skipped "um" is forgiven, a skipped "every" is not.
test.each([
  ['we ship every single week', {}, [0, 0]],
  ['we ship every single week', { guessStart: 80, guessEnd: 95 }, [3, 3]],
  ["down a lot. That's the", {}, [1, 2]],
  ['Ada: Prices, um', {}, [1, 1]],
  ['prices went down', {}, [1, 1]],
  ['we ship single week', {}, null],
  ['we ship', {}, null],
])('the quote "%s" with the guess %o lies at %o', (quote, guess, range) => {
  expect(locateQuote(quote, placeLines(segments), guess)).toEqual(range)
})

test('a window grows to the shortest length, and never over a silence or the recording’s end', () => {
  const windowOf = (quote: string, more = {}, lines = segments) => {
    const window = groundClipCandidate({ transcript_quote: quote, ...more }, lines, { ...LIMITS, ...more })
    return window && [window.startSeconds, window.endSeconds]
  }
  // The quoted line runs from 10 to 20; with 1.5 s of lead-in that makes 11.5 s, below the minimum
  // of 15, so the next line is added and the end moves to 30.
  expect(windowOf('prices went down')).toEqual([8.5, 30])
  // Nothing near follows this line, so the window grows backward instead.
  expect(windowOf('the whole secret')).toEqual([8.5, 30])
  expect(windowOf('every single week', { start_time: 100 })).toBeNull()
  // The window first grows to 30, then is cut at 22, which leaves 13.5 s and fails the minimum.
  expect(windowOf('prices went down', { sourceDuration: 22 })).toBeNull()
  // The line takes 59.5 s; a lead-in would make it 61 s, over the maximum, so it is left out.
  expect(
    windowOf('one long breath', {}, prepareTranscriptSegments([said(10, 69.5, 'One long breath')])),
  ).toEqual([10, 69.5])
  expect(hasClipCoverage(segments, LIMITS)).toBe(true)
  expect(hasClipCoverage(prepareTranscriptSegments(TALK.slice(2)), LIMITS)).toBe(false)
})

test('long content keeps its two ends within the budget', () => {
  const long = prepareTranscriptSegments(Array.from({ length: 2000 }, (_, n) => said(n, n + 1, `line ${n}`)))
  const { text, isSampled } = buildTranscriptExcerpt(long, 9000)
  expect([isSampled, text.length <= 9000]).toEqual([true, true])
  expect(text).toMatch(/^\[0s\] Ada: line 0\n[^]*line 1999$/)
  expect(trimMiddle('x'.repeat(5000), 3500)).toMatch(/^x{2030}\n\n\[middle.*\n\nx{1120}$/)
})

// At 12 s apart the two share 18 of their 30 s and the better score wins; at 13 s they share 17 s
// and both stay, the better one first.
test.each([
  [12, [9]],
  [13, [9, 5]],
])('of two moments of 30 s that start %i s apart, the scores %o stay', (apart, scores) => {
  const moment = (start: number, virality_score: number) => ({
    start_time_seconds: start,
    end_time_seconds: start + 30,
    duration_seconds: 30,
    virality_score,
  })
  expect(dedupeOverlappingMoments([moment(0, 5), moment(apart, 9)]).map((one) => one.virality_score)).toEqual(
    scores,
  )
})

/**
 * Answers are used up in the order given, one for each model request. A `Response` is passed on as
 * it is, which lets a test play a refusal. `found` is an unawaited promise, so a caller can expect
 * a result or a rejection.
 */
function findWith(...answers: (object | Response)[]) {
  const sent = fakeApi({
    'POST /integrations/invoke-llm': () => {
      const answer = answers.shift()
      return answer instanceof Response ? answer : { response: JSON.stringify(answer) }
    },
  })
  const source = toClipSource({ id: 'r', duration: 120 }, { transcriptSegments: TALK })
  return { sent, found: findClipMoments(source, new AbortController().signal) }
}

/**
 * The first quote was never said, so its plausible times do not save it. The second has a wrong
 * start time, but its quote has a single place and that decides.
 */
const CANDIDATES = {
  clips: [
    { title: 'Paraphrase', transcript_quote: 'it all became cheaper', start_time: 0, end_time: 20 },
    { title: '', transcript_quote: 'prices went down', start_time: 90, tags: ['#growth', ' ', 'sales'] },
  ],
}

test('an answer that is cut off is asked for once more; moments lie where their quote was said', async () => {
  const tooLong = refusal(400, { message: 'AI response was too long and got cut off.' })
  // The three answers serve the refused search, its repeat and the review. The verdict has index 0
  // because the paraphrase is gone before the review numbers the moments.
  const { found, sent } = findWith(tooLong, CANDIDATES, { verdicts: [{ clip_index: 0, support_score: 8 }] })
  expect(await found).toMatchObject([{ title: 'Clip 2', start_time_seconds: 8.5, tags: ['growth', 'sales'] }])
  expect(sent).toHaveLength(3)
})

test('no moment passes without a good verdict', async () => {
  // A score of 7 is a valid verdict just below the pass mark, so the result is empty and not an
  // error.
  expect(await findWith(CANDIDATES, { verdicts: [{ clip_index: 0, support_score: 7 }] }).found).toEqual([])
  await expect(findWith(CANDIDATES, { verdicts: [] }).found).rejects.toThrow('incomplete')
  await expect(
    findWith(CANDIDATES, { verdicts: [{ clip_index: 0.5, support_score: 9 }] }).found,
  ).rejects.toThrow('malformed')
})
