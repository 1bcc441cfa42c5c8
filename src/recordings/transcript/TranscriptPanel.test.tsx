/*
 * Renders the panel with real segments and checks it from the outside: what is drawn, searched,
 * scrolled, exported and explained. One generated list of 2,000 segments serves most cases, so the
 * expected labels and seek times follow from its fixed five-second spacing. The export case puts a
 * fake phone runtime under the panel, while the last case skips rendering and compares the
 * exported text directly.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'
import { collectToasts } from '@/lib/testing/collectToasts'
import { buildTranscriptText } from './transcriptFiles'
import { buildTranscriptLines } from './transcriptLines'
import { TranscriptPanel, type TranscriptPanelProps } from './TranscriptPanel'

// Fake timers, the scroll spy and stubbed globals would otherwise leak into the next test, where
// waiting on real time could hang.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const segments = Array.from({ length: 2_000 }, (_, n) => ({
  startMs: n * 5_000,
  text: `Line ${n}.`,
  speakerName: n === 1_999 ? 'Marco' : 'Hana',
}))

test('of a long transcript only a few lines are drawn, the spoken one among them, and all are searched', () => {
  const onSeek = vi.fn<(seconds: number) => void>()
  render(<TranscriptPanel segments={segments} currentTime={3_726} onSeek={onSeek} />)
  expect(screen.getByRole('button', { current: true }).textContent).toBe('1:02:05HanaLine 745.')
  expect(screen.getAllByText(/^Line/).length).toBeLessThan(50)
  // The query matches the speaker regardless of case. Its line lies far from the playing one, so
  // finding it shows that the search covers the data and not just the drawn rows.
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'MAR' } })
  screen.getByText('1 result')
  fireEvent.click(screen.getByText('Line 1999.'))
  expect(onSeek).toHaveBeenCalledWith(9_995)
})

test('after a touch the list stays for 8 seconds, or until the player seeks', () => {
  vi.useFakeTimers()
  // Rerendering through this helper keeps the same mounted panel, so a hold begun by the wheel
  // survives the change of props.
  const panel = (currentTime: number, seekVersion = 0) => (
    <TranscriptPanel {...{ segments, currentTime, seekVersion }} />
  )
  const { rerender } = render(panel(0))
  const list = screen.getByRole('region')
  // Spying on the setter counts each scroll the list makes itself. It starts after the first
  // render, so earlier scrolling is not counted.
  const scrolls = vi.spyOn(list, 'scrollTop', 'set')
  fireEvent.wheel(list)
  rerender(panel(50))
  expect(scrolls).not.toHaveBeenCalled()
  // The timer's state update has to be flushed by act before the count is read; void keeps the
  // callback from returning a value to it.
  act(() => void vi.advanceTimersByTime(8_000))
  expect(scrolls).toHaveBeenCalledTimes(1)
  fireEvent.wheel(list)
  // No time is advanced here: the new seekVersion alone ends the second hold.
  rerender(panel(90, 1))
  expect(scrolls).toHaveBeenCalledTimes(2)
})

test('the phone app saves a transcript among its files, and an older one says what it needs', async () => {
  const toasts = collectToasts()
  // The save ends as cancelled, and the check on the toasts below expects that not to be reported
  // as an error.
  const save = vi.fn<(file: { name: string }) => object>(() => ({ location: 'cancelled' }))
  const writeFile = vi.fn<(file: { data: string }) => void>()
  const Filesystem = { writeFile, getUri: () => ({ uri: 'file:///a' }), deleteFile: () => {} }
  enterPhoneApp('android', { Filesystem, DownloadSave: { save } })
  render(<TranscriptPanel segments={segments} recordingId="5e1d2c3b" />)
  fireEvent.click(screen.getByRole('button', { name: 'SRT' }))
  await vi.waitFor(() => expect(save).toHaveBeenCalled())
  expect(save.mock.lastCall?.[0].name).toMatch(/^transcript-5e1d2c3b-.*\.srt$/)
  expect(writeFile.mock.lastCall?.[0].data).toContain('Line 745.')
  expect(toasts.shown.some(({ isError }) => isError)).toBe(false)

  // The panel stays mounted while the runtime is replaced by one without the two plugins, so the
  // second click has to notice the change.
  enterPhoneApp('android')
  fireEvent.click(screen.getByRole('button', { name: 'TXT' }))
  await vi.waitFor(() => expect(toasts.titles()).toContain('Update the app to save this file.'))
})

/**
 * The saved transcript is claimed in both rows that use this. Without segments the panel must drop
 * that claim, hence the different wording expected there.
 */
const failed = {
  state: 'failed',
  hasSavedTranscript: true,
  reason: 'empty_result',
  kind: 'provider',
} as const

// Each row holds the props, the words to find and the label of the retry button, with undefined
// where no button may appear.
test.each<[TranscriptPanelProps, RegExp, string | undefined]>([
  [
    { failure: failed, segments },
    /no words\. Your saved transcript is still available/,
    'Retry transcription',
  ],
  [
    { failure: failed },
    /create your transcript.*even though the recording has audio\. You can/,
    'Retry transcription',
  ],
  [
    { failure: { state: 'retrying', nextRetryAt: 1 } },
    /didn't respond\. Trying again automatically now/,
    'Retry now',
  ],
  [{ failure: { state: 'read_failed' } }, /Couldn't load the transcript/, 'Try again'],
  [{ availability: 'no_speech' }, /No speech detected/, undefined],
  [
    { availability: 'no_speech', nextAction: 'generate_transcript' },
    /No speech detected/,
    'Generate transcript',
  ],
  [{ reason: 'transcription_disabled' }, /Transcription was off/, undefined],
  [
    { availability: 'partial', processing: true, isLiveTranscript: true, segments },
    /still being prepared/,
    undefined,
  ],
])('what is missing is explained, and a retry offered where it helps (%#)', (props, words, retry) => {
  // Export is switched off because queryByRole throws on more than one match; the retry must be
  // the sole button.
  const { container } = render(<TranscriptPanel {...props} allowExport={false} onRetry={() => {}} />)
  expect(container.textContent).toMatch(words)
  expect(screen.queryByRole('button')?.textContent).toBe(retry)
})

test('the text file holds the entries in place of the segments, and the chat', () => {
  const lines = buildTranscriptLines(segments, [
    { timestamp_seconds: 3_725, speaker_name: 'Ana', text: 'Hello' },
    { text: 'Bye' },
  ])
  // The replace strips the first line, which holds the current day. The label reads 62:05 because
  // 3,725 seconds are written as minutes and seconds without hours; the second entry has neither
  // time nor speaker and so gets no brackets.
  expect(
    buildTranscriptText(lines, [
      { user: 'Tom', time: '9:05 am', image: 'https://example.com/a.png' },
    ]).replace(/^.*\n/, ''),
  ).toBe(
    `\n[62:05] [Ana]: Hello\n\nBye\n\n\nChat\n${'='.repeat(50)}\n\n[1] [9:05 am] Tom:\n  [Image: https://example.com/a.png]\n\n`,
  )
})
