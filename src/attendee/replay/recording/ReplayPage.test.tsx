/*
 * Runs the replay page and its request functions against a faked network. Some tests call
 * fetchReplayJson or fetchReplayTranscript directly and check the requests sent, the polling delay
 * or the error. The others mount ReplayPage through open, let it fetch from the fake, and wait for
 * the text, heading or button that the answer should lead to.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import * as tokenStore from '@/lib/session/tokenStore'
import { fakeApi, fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { transcriptRefreshMs } from '@/recordings/transcript/transcriptLines'
import ReplayPage from './ReplayPage'
import { fetchReplayJson, fetchReplayTranscript } from './replayRequests'

// The token spy of the session test would otherwise go on answering 'new' in the tests after it.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const RECORDING = { id: 'v1', name: 'Review', status: 'processing' }
const PART = { source: { by: 'link', token: 't' }, partId: 'v1' } as const

/**
 * The pattern takes both kinds of address: '/recording/t' gives the share token 't', while
 * '/Replay?recordingId=v1' has no token and falls back to the query.
 */
const open = (address: string) =>
  render(
    <WithQueries>
      <MemoryRouter initialEntries={[address]}>
        <Routes>
          <Route path="/:page/:shareToken?" element={<ReplayPage />} />
        </Routes>
      </MemoryRouter>
    </WithQueries>,
  )

test('a refused session is dropped, and a renewed one is tried once', async () => {
  // fetchReplayJson reads the token twice, at the start and after the request without one is
  // refused. The two values stand for a session that was renewed in between.
  vi.spyOn(tokenStore, 'getAuthToken').mockReturnValueOnce('old').mockReturnValue('new')
  const sent = fakeApiAnswer(refusal(401))
  await expect(fetchReplayJson('/x', {})).rejects.toMatchObject({ status: 401 })
  expect(sent.map(({ headers }) => headers.get('Authorization'))).toEqual(['Bearer old', null, 'Bearer new'])
})

// Status 500 is not among the refusals, so the page offers a button. The click takes the second
// answer from the queue.
test('a server error is no missing recording: the owner can try again', async () => {
  const answers = [refusal(500), { recordings: [RECORDING] }]
  fakeApi({ 'GET /recording/user/list': () => answers.shift() ?? null, '*': () => ({ segments: [] }) })
  open('/Replay?recordingId=v1')
  fireEvent.click(await screen.findByRole('button', { name: 'Try again' }))
  expect(await screen.findByRole('heading', { name: 'Review' })).toBeTruthy()
})

// 404 counts as a refusal and gets the page's own NOT_FOUND sentence. 503 does not, so
// describeFailure is left to find the words.
test.each([
  [404, 'Recording not found or access denied'],
  [503, 'Something went wrong. Please try again.'],
])('a link that is answered with %d reads "%s"', async (status, reason) => {
  fakeApiAnswer(refusal(status))
  open('/recording/t')
  expect(await screen.findByText(reason)).toBeTruthy()
})

test('a replay bears the brand of the host’s agency', async () => {
  fakeApiAnswer({ recording: RECORDING, ownerBrand: { appName: 'Northlight Live', logoUrl: '' } })
  const { container } = open('/recording/t')
  expect(await screen.findByText('Northlight Live')).toBeTruthy()
  expect(container.querySelector('img[src*="halvo"]')).toBeNull()
})

test.each([false, true])(
  'a link without downloads offers one to its owner alone (owner: %s)',
  async (isOwner) => {
    // One answer serves every request of the page, which is why segments stand beside the
    // recording.
    fakeApiAnswer({
      recording: { ...RECORDING, shareSettings: { allowDownload: false } },
      isOwner,
      segments: [],
    })
    open('/recording/t')
    // queryByRole does not wait. Without this line the button would also be absent for the owner,
    // because only the skeleton is there yet.
    await screen.findByRole('heading', { name: 'Review' })
    expect(screen.queryByRole('button', { name: 'Download' }) !== null).toBe(isOwner)
  },
)

// A refusal that names an availability, at the top or inside transcript, is read as a state: 4
// seconds become 4_000, and no delay given means 15_000. No speech ends the polling even with a
// delay. An empty list is asked for again, and one segment is enough to stop.
test.each([
  [404, { availability: 'processing' }, 15_000],
  [404, { transcript: { availability: 'processing', retry_after_seconds: 4 } }, 4_000],
  [200, { availability: 'no_speech', retry_after_seconds: 4 }, false],
  [200, { segments: [] }, 15_000],
  [200, { segments: [{}] }, false],
])('a transcript answer %i %j is asked for again after %s', async (status, body, ms) => {
  fakeApiAnswer(refusal(status, body))
  expect(transcriptRefreshMs(await fetchReplayTranscript(PART), RECORDING)).toBe(ms)
})

// The 500 names no availability, so the error is thrown on instead of being read as a state. An
// array is no valid answer even with status 200.
test.each([
  [500, {}, 'Failed to load transcript (500)'],
  [200, [], 'Unexpected transcript response'],
])('a transcript answer %i %j fails', async (status, body, message) => {
  fakeApiAnswer(refusal(status, body))
  await expect(fetchReplayTranscript(PART)).rejects.toThrow(message)
})

test('a summary that could not be read is not told as missing', async () => {
  const notes = [refusal(500), { notes: { summary: 'We ship on Monday.' } }]
  fakeApi({
    'GET /recording/share/t': () => ({ recording: RECORDING }),
    'GET /recording/share/t/notes': () => notes.shift() ?? null,
    'GET /recording/share/t/chat': () => refusal(403),
    '*': () => ({ segments: [] }),
  })
  open('/recording/t')
  // fireEvent.click sends no mouse down of its own, so the tab is given that event directly, with
  // the main button.
  const show = async (tab: string) =>
    fireEvent.mouseDown(await screen.findByRole('tab', { name: tab }), { button: 0 })
  // The 403 for chat is a final refusal and reads as an empty list, while the 500 for the notes
  // must show as a failure.
  await show('Chat')
  await screen.findByText('No chat messages')
  await show('Summary')
  await screen.findByText('Could not load the summary.')
  // getByRole throws when two buttons bear the name, so this also checks that the summary's retry
  // is the only one on the page.
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  await screen.findByText('We ship on Monday.')
})
