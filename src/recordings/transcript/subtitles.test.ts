/*
 * Checks how raw segments become timed cues and then subtitle files: which lines survive, how long
 * they last, how they split and how signs are escaped.
 */
import { expect, test } from 'vitest'
import {
  buildSrtSubtitles,
  buildSubtitleCues,
  buildWebVttSubtitles,
  isolateMachineTranscript,
} from './subtitles'

test('machine lines replace the live lines of their own run and time', () => {
  const machine = { speakerUid: 'deepgram-1', startMs: 10_000, endMs: 20_000, generationId: 'a' }
  // The machine line spans 10 to 20 seconds of run a. Another run, a missing start and a start at
  // 21 seconds each save a line; the one at exactly 20 seconds without a run is dropped.
  const kept = [machine, { startMs: 12_000, generationId: 'b' }, { text: 'no start' }, { startMs: 21_000 }]
  expect(
    isolateMachineTranscript([...kept, { startMs: 12_000, generationId: 'a' }, { startMs: 20_000 }]),
  ).toEqual(kept)
})

// Thirty letters at 15 a second need 2 seconds, raised to the minimum of 3. The next line cuts
// that to 2, but never below 1.5, even if the cues then overlap.
test.each([
  [8_000, 3],
  [2_000, 2],
  [1_000, 1.5],
])('a cue without an end, followed after %i ms, lasts %s s', (nextMs, end) => {
  expect(
    buildSubtitleCues([
      { startMs: nextMs, text: 'Next' },
      { startMs: 0, text: 'x'.repeat(30) },
    ])[0],
  ).toMatchObject({ start: 0, end })
})

test('a long line is split and shares its time; repeats and empty lines go', () => {
  // The only space before position 84 is at 30, too early for a break, so the first cut falls at
  // 84. The next finds a space at 47, leaving 60 letters; six seconds split three ways give two
  // each.
  const long = {
    startMs: 10_000,
    endMs: 16_000,
    speaker: 'Ana',
    text: `${'a'.repeat(30)} ${'b'.repeat(100)} ${'c'.repeat(60)}`,
  }
  const cues = buildSubtitleCues([long, long, { startMs: -1, text: 'early' }, { startMs: 0, text: '  ' }])
  expect(cues.map(({ start, end, speaker, text }) => [start, end, speaker, text.length])).toEqual([
    [10, 12, 'Ana', 84],
    [12, 14, '', 47],
    [14, 16, '', 60],
  ])
})

test('spoken text cannot become markup in either file', () => {
  // WebVTT escapes the signs and leaves the speaker out; SRT swaps them for lookalikes and names
  // the speaker.
  const cues = buildSubtitleCues([
    { startMs: 3_725_500, endMs: 3_727_000, speakerName: '<A>', text: 'a --> {b} & <i>' },
  ])
  expect(buildWebVttSubtitles(cues)).toBe(
    'WEBVTT\n\n01:02:05.500 --> 01:02:07.000 line:70%,end size:90%\na → {b} &amp; &lt;i&gt;\n',
  )
  expect(buildSrtSubtitles(cues)).toBe('1\r\n01:02:05,500 --> 01:02:07,000\r\n‹A›: a → (b) & ‹i›\r\n')
})
