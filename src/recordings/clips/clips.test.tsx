/*
 * Tests the clip tools from typed times up to whole dialogs. Pure helpers are called directly with
 * tables of cases, while dialogs are rendered with a query client where they need one and driven
 * by their visible labels. Server answers come from a fake API whose list of sent requests shows
 * what would have been stored. The tests share one sample clip, which runs from 100 to 130 s, and
 * many of the numbers below are chosen around that range.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ConfirmDialogHost } from '@/components/dialogs/ConfirmDialogHost'
import { wait } from '@/lib/async/wait'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { normalizeRecording } from '../record/recording'
import { figuresByClip, readAnalyticsRow } from './analytics/clipAnalytics'
import { analyzeClipTrends } from './analytics/clipTrends'
import { readClip } from './clipRecord'
import { findClipFault, openClipForm, toClipDraft } from './editor/clipForm'
import { ManualClipEditor } from './editor/ManualClipEditor'
import { gripAt, parseClipTime } from './editor/trim'
import { ClipFromTranscriptModal } from './from-transcript/ClipFromTranscriptModal'
import { normalizeClipTranscriptEntry } from './from-transcript/clipTranscript'
import LibraryDialog from './library/LibraryDialog'
import { RepurposeClipModal } from './repurpose/RepurposeClipModal'
import { readVariation } from './repurpose/repurposeDrafts'
import { createClipLink, NEW_LINK_FORM, recordShare } from './sharing/clipLinks'
import { ClipShareDialog } from './sharing/ClipShareDialog'

// Replaces the module's functions with mocks for the whole file, so no test touches a real
// clipboard. The copy test sets its own result.
vi.mock('@/lib/platform/clipboard')

const LINK_ID = 'b'.repeat(24)
/**
 * Goes through readClip so that fields left out here get their defaults, such as the platform
 * "youtube" and the ratio 16:9.
 */
const clip = readClip({
  id: 'c',
  title: 'Launch',
  status: 'ready',
  start_time_seconds: 100,
  end_time_seconds: 130,
  duration_seconds: 30,
})

/**
 * Waits for the button to appear, so a press can directly follow a step that loads or opens
 * something.
 */
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }))
const show = (dialog: ReactNode) => render(<WithQueries>{dialog}</WithQueries>)

// With three parts, 1:15:00 is 3600 + 900 = 4500 s. The same moment written as 75:00 is refused,
// as are an unfinished and an empty entry. The comparison with toBe works for NaN, which === would
// not match.
test.each([
  ['1:15:00', 4500],
  [' 90.5 ', 90.5],
  ['75:00', NaN],
  ['1:', NaN],
  ['', NaN],
])('the time "%s" is %d s', (typed, seconds) => expect(parseClipTime(typed)).toBe(seconds))

test('a press takes the nearer handle, the start on a tie, and else the playhead', () => {
  // The strip is 100 px wide for 100 s, so a pixel is a second. 50 is 10 away from both handles
  // and goes to the start, 51 is 9 from the end, and 77 is 17 from the nearer one, too far for
  // either.
  const trim = { start: 40, end: 60, duration: 100 }
  expect([50, 51, 77].map((x) => gripAt(trim, x, 100))).toEqual(['start', 'end', 'playhead'])
})

test('an edit gives up the file only for a new trim, and no clip passes 30 minutes', () => {
  const form = openClipForm({ clip })
  const trimmed = (start: number, end = 130) => ({ ...form, trim: { ...form.trim, start, end } })
  // The stored start is 100: a shift of 0.05 s still counts as the same trim, and 0.06 s below is
  // a new one. The clip passed here is "pending", yet the draft must not send that status back, as
  // this could ask for a second cut.
  const renamed = toClipDraft(trimmed(100.05), { clip: { ...clip, status: 'pending' } })
  // It may have been cut meanwhile.
  expect(renamed).not.toMatchObject({ status: 'pending' })
  expect(renamed).not.toHaveProperty('file_url')
  // A new trim makes the old file wrong, so it is cleared and the status asks for a cut.
  expect(toClipDraft(trimmed(100.06), { clip })).toMatchObject({ status: 'pending', file_url: null })
  // 1800 s is exactly 30 minutes and still allowed.
  expect(findClipFault(trimmed(0, 1800))).toBeNull()
  expect(findClipFault(trimmed(0, 1801))).toContain('too long (30 min)')
})

test('a clip that somebody has edited is not thrown away without a question', async () => {
  const onClose = vi.fn()
  const recording = {
    id: 'r',
    title: 'Talk',
    duration_seconds: 0,
    file_url: 'https://files.example.com/talk.mp4',
  }
  const editor = (
    <ManualClipEditor key="editor" recording={recording} onSave={async () => {}} onClose={onClose} />
  )
  onTestFinished(show([editor, <ConfirmDialogHost key="questions" />]).unmount)
  const video = document.querySelector('video')!
  // The test DOM loads no media, so the length is set by hand before the event that makes the
  // editor read it. The recording itself says 0.
  Object.defineProperty(video, 'duration', { value: 90 })
  fireEvent.loadedMetadata(video)
  // Learning the length from the video must not count as an edit: this first cancel closes without
  // a question. The mocked onClose removes nothing, so the same editor serves for the second half.
  await press('Cancel')
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())

  fireEvent.change(screen.getByLabelText('Clip Title *'), { target: { value: 'Typed' } })
  await press('Cancel')
  await press('Keep editing')
  // Still the one call from before: "Keep editing" must not close.
  expect(onClose).toHaveBeenCalledOnce()
  await press('Cancel')
  await press('Discard')
  await waitFor(() => expect(onClose).toHaveBeenCalledTimes(2))
})

const clipEditor = <LibraryDialog open={{ name: 'edit', clip }} onClose={() => {}} />

// A recording that is gone (404) still lets the clip be edited, with a note on what causes a new
// cut. A server that is failing for now (503) gives an error instead.
test.each([
  [404, 'After a new trim, platform or format, the clip is cut again.'],
  [503, 'Could not load this recording'],
])('a clip whose recording answers %i is opened with "%s"', async (status, words) => {
  fakeApi({ '*': () => refusal(status) })
  onTestFinished(show(clipEditor).unmount)
  expect(await screen.findByText(words)).toBeTruthy()
})

test('a clip that is being edited keeps what was typed when its recording cannot be read again', async () => {
  // The test holds its own client, since it has to trigger the second read itself.
  const client = new QueryClient()
  fakeApi({ '*': () => ({}) })
  onTestFinished(render(<QueryClientProvider client={client}>{clipEditor}</QueryClientProvider>).unmount)
  fireEvent.change(await screen.findByLabelText('Clip Title *'), { target: { value: 'Typed' } })
  // From here on the server refuses, after the first read has succeeded and the title has been
  // typed.
  fakeApi({ '*': () => refusal(503) })
  // As when the network is back.
  await act(async () => {
    await client.refetchQueries({ queryKey: ['clip-recording'] })
    // Gives updates that follow the refetch a turn to render inside act, so the check below sees
    // the final state.
    await wait(0)
  })
  expect(screen.getByDisplayValue('Typed')).toBeTruthy()
})

test('only what was edited of a clip is saved', async () => {
  const sent = fakeApi({ '*': () => ({}) })
  const open = { name: 'edit', clip: { ...clip, id: LINK_ID } } as const
  onTestFinished(show(<LibraryDialog open={open} onClose={() => {}} />).unmount)
  fireEvent.change(await screen.findByLabelText('Clip Title *'), { target: { value: 'Typed' } })
  await press('Save Clip Draft')
  // toEqual compares the whole body, so any untouched field sent along would fail the test.
  await waitFor(() => expect(sent.find(({ method }) => method === 'PUT')?.body).toEqual({ title: 'Typed' }))
})

test('a clip keeps its points without its recording, and a new copy of it keeps what was typed', async () => {
  const onSave = vi.fn(async () => {})
  const editor = (shown = clip) => <ManualClipEditor clip={shown} onSave={onSave} onClose={() => {}} />
  const { rerender } = render(editor())
  fireEvent.change(screen.getByLabelText('Clip Title *'), { target: { value: 'Typed' } })
  // With Shift an arrow key moves by 5 s, which takes the end from 130 to 125.
  fireEvent.keyDown(screen.getByRole('slider', { name: 'Clip end' }), { key: 'ArrowLeft', shiftKey: true })
  // Same contents in a new object, as after a reload of the list. Neither the typed title nor the
  // moved end may be reset by it.
  rerender(editor({ ...clip }))
  await press('Save Clip Draft')
  expect(onSave).toHaveBeenCalledWith(
    expect.objectContaining({ title: 'Typed', start_time_seconds: 100, end_time_seconds: 125 }),
    clip,
  )
})

// The second argument below is the moment the recording began, in ms: 1,090,000 - 1,000,000 gives
// 90 s. A line without an end or length ends where it starts, and an end before the start is
// raised to it.
test.each([
  [{ startMs: 12_500, durationMs: 4_000 }, 12.5, 16.5],
  [{ timestampMs: 1_090_000 }, 90, 90],
  [{ startMs: 5_000, endMs: 1_000 }, 5, 5],
])('the line %o runs from %d to %d s', (segment, start_time, end_time) => {
  expect(normalizeClipTranscriptEntry(segment, 1_000_000)).toMatchObject({ start_time, end_time })
})

test('whoever leaves out a line between two others reads that the clip has it all the same', async () => {
  // The lines run from 0 to 6, 5 to 11 and 10 to 16 s. Each overlaps the next by a second, so the
  // one left out is neither fully inside nor outside the gap between its neighbors.
  const segments = ['Welcome', 'Eight thousand at most', 'See you'].map((text, index) => ({
    text,
    startMs: index * 5_000,
    // People answer before a line has ended.
    durationMs: 6_000,
  }))
  fakeApi({ '*': () => ({ segments }) })
  const recording = normalizeRecording({ id: 'r', title: 'Talk' })
  const picker = (
    <ClipFromTranscriptModal recording={recording} folders={[]} onClipCreated={() => {}} onClose={() => {}} />
  )
  onTestFinished(show(picker).unmount)
  const tick = async (name: RegExp) => fireEvent.click(await screen.findByRole('checkbox', { name }))
  const warning = () => screen.queryByText('The clip also has what was said between them.')
  await tick(/Welcome/)
  expect(warning()).toBeNull()
  // The first and third line make a range from 0 to 16 s, which takes in the second. Once that is
  // ticked too, nothing is left out and the warning goes.
  await tick(/See you/)
  expect(warning()).toBeTruthy()
  await tick(/Eight thousand/)
  expect(warning()).toBeNull()
})

const VARIATION = { platform: 'tiktok', duration_target: 15, start_time: 100, end_time: 115 }

// Up to a second outside the clip's 100 to 130 s is tolerated: 99.5 and 131 pass, 98 and 131.5 do
// not. A target that is no number is let through, but a number or platform that was not chosen
// drops the variation.
test.each([
  [{ start_time: 99.5, end_time: 131, duration_target: 'short' }, true],
  [{ start_time: 98 }, false],
  [{ end_time: 131.5 }, false],
  [{ duration_target: 45 }, false],
  [{ platform: 'linkedin' }, false],
])('a variation with %o survives: %s', (changes, survives) => {
  const choice = { durations: [15], platforms: ['tiktok' as const] }
  expect(readVariation({ ...VARIATION, ...changes }, clip, choice) !== null).toBe(survives)
})

test('drafts that were saved before a failure are not made twice', async () => {
  const variations = ['First', 'Second'].map((title) => ({ ...VARIATION, title }))
  let saves = 0
  const sent = fakeApi({
    'POST /integrations/invoke-llm': () => ({ response: JSON.stringify({ variations }) }),
    'POST /entities/repurposed-clip': () => (++saves === 2 ? refusal(400) : { id: 'made' }),
  })
  const onClose = vi.fn()
  show(<RepurposeClipModal sourceClip={clip} onRepurposed={() => {}} onClose={onClose} />)
  // The last label is part of the test: after the failure just one draft may be left to save.
  for (const name of ['Prepare 12 Draft Plans', 'Save 2 Drafts', 'Save 1 Draft']) await press(name)
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  // The first request asked for the plans and is skipped. "Second" appears twice, once refused and
  // once repeated, while "First" was sent a single time.
  expect(sent.slice(1).map(({ body }) => body)).toMatchObject([
    { title: 'First' },
    { title: 'Second' },
    { title: 'Second' },
  ])
})

test('an expiry is sent as a moment in UTC', async () => {
  // A zone away from UTC makes the difference visible: 18:00 in New York in January is 23:00 UTC.
  // Sending the typed text unchanged would fail here.
  vi.stubEnv('TZ', 'America/New_York')
  onTestFinished(() => void vi.unstubAllEnvs())
  const sent = fakeApi({ '*': () => ({}) })
  // The form still holds a password, but its other settings are those of a new link, so it must
  // not be sent.
  await createClipLink('c', { ...NEW_LINK_FORM, expiry: '2030-01-15T18:00', password: 'left over' })
  expect(sent[0]?.body).toMatchObject({ expires_at: new Date(2030, 0, 15, 18).toISOString() })
  expect(sent[0]?.body).not.toHaveProperty('password')
})

test('two networks in a row are both recorded', async () => {
  // Plays the stored record. A write replaces metadata as a whole, so if both calls read the link
  // before either had written, the later write would lose the earlier network.
  let link: object = { id: LINK_ID, clip_id: 'c' }
  fakeApi({
    'GET /entities/shared-clip': () => [link],
    '*': ({ body }) => (link = { ...link, ...(body as object) }),
  })
  await Promise.all([recordShare('c', LINK_ID, 'twitter'), recordShare('c', LINK_ID, 'facebook')])
  expect(link).toMatchObject({ metadata: { shared_to_platforms: ['twitter', 'facebook'] } })
})

test('a copy that fails is not called done', async () => {
  fakeApi({
    '*': () => [
      { id: LINK_ID, clip_id: 'c', share_token: 't' },
      { id: 'other', clip_id: 'another' },
    ],
  })
  // The copy reports failure by resolving to false, not by throwing.
  vi.mocked(copyTextWithFallback).mockResolvedValue(false)
  const toasts = collectToasts()
  show(<ClipShareDialog clip={clip} onClose={() => {}} />)
  fireEvent.mouseDown(await screen.findByRole('tab', { name: 'Existing Links (1)' }))
  await press('Copy link')
  await waitFor(() => expect(toasts.titles()).toEqual([expect.stringContaining('Could not copy')]))
})

test('a link names those who were asked for their address', async () => {
  const metadata = { viewer_emails: ['ada@example.com', 'ben@example.com'] }
  fakeApi({ '*': () => [{ id: LINK_ID, clip_id: 'c', share_token: 't', metadata }] })
  show(<ClipShareDialog clip={clip} onClose={() => {}} />)
  fireEvent.mouseDown(await screen.findByRole('tab', { name: 'Existing Links (1)' }))
  await screen.findByText('2 viewers left their email address')
  expect(screen.getByText('ada@example.com, ben@example.com')).toBeTruthy()
})

test('trends are asked for from ten views on, with the mean of the rates that are known', async () => {
  const sent = fakeApi({ '*': () => ({ response: '{}' }) })
  // Three rows of 4 views make the 12 passed below. A null rate falls back to the other spelling,
  // 80, and "n/a" counts as unknown, so the mean is (80 + 90) / 2 = 85 and not a third of the sum.
  const rows = [
    { avg_completion_rate: null, completionRate: 80 },
    { avgCompletionRate: 90 },
    { avg_completion_rate: 'n/a' },
  ].map((engagement_data) => readAnalyticsRow({ clip_id: 'c', views: 4, engagement_data }))
  // This call must send nothing: the list checked at the end holds the one request made with 12
  // views.
  expect(await analyzeClipTrends(9, figuresByClip([clip], rows))).toBeNull()
  await analyzeClipTrends(12, figuresByClip([clip], rows))
  expect(sent.map(({ body }) => body)).toMatchObject([
    { prompt: expect.stringMatching(/Tags: None[^]*Completion: 85\.0%/) },
  ])
})
