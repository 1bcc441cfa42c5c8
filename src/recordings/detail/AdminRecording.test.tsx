/*
 * Tests the recording page and its track list through what a user sees, against a faked API. Each
 * page test sets up its answers first, then opens the page at /r1 and works it by role and label.
 * The answers are functions, so they can change between requests, which the first test uses for a
 * growing transcript and for failures that end halfway.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import AdminRecording from './AdminRecording'
import { TrackList } from './TrackList'

// Vitest lifts these mocks above the imports, so the page already gets them when it loads. Nobody
// is signed in.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
// Copying succeeds at once, without a real clipboard.
vi.mock('@/lib/platform/clipboard', () => ({ copyTextWithFallback: async () => true }))

// Unmounts the page and puts stubbed globals back, so that one test's page and answers do not
// reach the next.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/**
 * The route must name its parameter recordingId, because the page reads the id from there and
 * redirects to the library without it.
 */
const open = () =>
  render(
    <WithQueries>
      <MemoryRouter initialEntries={['/r1']}>
        <Routes>
          <Route path="/:recordingId" element={<AdminRecording />} />
        </Routes>
      </MemoryRouter>
    </WithQueries>,
  )

/**
 * The tabs are switched by pressing the left mouse button, not by a click event, so a plain click
 * would not do here.
 */
const choose = (tab: string) =>
  fireEvent.mouseDown(screen.getByRole('tab', { name: tab }), { button: 0, ctrlKey: false })

test('a running transcript grows on the page; a summary or chat that cannot be read is not taken for none', async () => {
  let [lines, isBroken] = [0, true]
  // Looks at isBroken on each request, so changing the variable later mends both routes for the
  // next try.
  const orRefusal = (answer: object) => (isBroken ? refusal(500) : answer)
  fakeApi({
    'GET /recording/r1': () => ({ recording: { id: 'r1', name: 'Review', status: 'recording' } }),
    'GET /recording/r1/transcript': () => ({
      segments: Array.from({ length: (lines += 1) }, (_, n) => ({ startMs: n * 1_000, text: `Line ${n}.` })),
      availability: 'partial',
      retry_after_seconds: 0.05,
    }),
    'GET /recording/r1/notes': () => orRefusal({ notes: { summary: 'We agreed on May.' } }),
    'GET /recording/r1/chat': () => orRefusal({ messages: [{ senderName: 'Gus', text: 'Hello all' }] }),
    '*': () => ({}),
  })
  open()
  await screen.findByText('Line 2.')

  choose('Summary')
  await screen.findByText('Could not load the summary.')
  choose('Chat')
  await screen.findByText('Could not load the chat.')
  // A failed load must not look like an empty chat.
  expect(screen.queryByText('No chat messages')).toBeNull()
  isBroken = false
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  await screen.findByText('Hello all')
  // Chat and summary are retried separately: after the chat has recovered, the summary still needs
  // its own click.
  choose('Summary')
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  await screen.findByText('We agreed on May.')
})

// The recording starts out private, and the server's answer to the PUT makes it public. The toast
// must describe the state after copying, and the exact list also proves that there is only one
// toast.
test.each([
  ['everybody', false, 'Anyone with the share link can open the recording.'],
  ['signed-in viewers', true, 'Share link is enabled for signed-in Halvo Studio viewers.'],
])(
  'who copies the link of a private recording reads that it opens for %s now',
  async (_who, requiresAuth, words) => {
    const toasts = collectToasts()
    const recording = { id: 'r1', name: 'Review', status: 'ready', fileUrl: '/v.mp4', shareToken: 't' }
    fakeApi({
      'GET /recording/r1': () => ({
        recording: { ...recording, shareSettings: { isPublic: false, requiresAuth } },
      }),
      'PUT /recording/r1/share': () => ({
        shareToken: 't',
        shareSettings: { isPublic: true, requiresAuth },
      }),
      '*': () => ({}),
    })
    open()
    fireEvent.click(await screen.findByRole('button', { name: 'Copy Share Link' }))
    await vi.waitFor(() => expect(toasts.titles()).toEqual([words]))
  },
)

test('who switches on a link whose last day is over reads that it opens for nobody', async () => {
  const toasts = collectToasts()
  const recording = { id: 'r1', name: 'Review', status: 'ready', fileUrl: '/v.mp4', shareToken: 't' }
  // The end date lies in the past both before and after the switch, so turning the link on opens
  // it for nobody.
  const shareOf = (isPublic: boolean) => ({ isPublic, expiresAt: '2020-01-01T00:00:00Z' })
  fakeApi({
    'GET /recording/r1': () => ({ recording: { ...recording, shareSettings: shareOf(false) } }),
    'PUT /recording/r1/share': () => ({ shareToken: 't', shareSettings: shareOf(true) }),
    '*': () => ({}),
  })
  open()
  fireEvent.click(await screen.findByRole('switch', { name: 'Share link' }))
  await vi.waitFor(() => expect(toasts.titles()).toEqual([expect.stringContaining('already expired')]))
})

test('a track is saved as a video, whatever its room is called', () => {
  const saved: string[] = []
  // Catches the click on the download anchor so that nothing is fetched, and notes the file name
  // it carried. A plain function is needed, because an arrow function would not get the anchor as
  // this.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download)
  })
  // The name has a dot of its own, which must not pass for a file extension, and the address has
  // no extension to borrow. The saved name must still end in .mp4.
  const track = { trackId: 't1', participantName: 'Dr. Lee', status: 'ready', url: '/api/recording/r1/video' }
  render(<TrackList tracks={[track]} selectedId={null} onSelect={() => {}} />)
  fireEvent.click(screen.getByRole('button', { name: 'Download' }))
  expect(saved).toEqual(['Dr. Lee.mp4'])
})
