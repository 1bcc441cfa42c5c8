/*
 * Drives the waiting room page against a faked API inside a real browser router, so a redirect to
 * the Viewer shows up as rendered text. The helper `open` sets the address first and then renders,
 * because the page reads its parameters from there. The last test renders nothing and exercises
 * the session storage helpers directly.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { BrowserRouter, Route, Routes, useLocation } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import {
  beginWaiting,
  getWaitingRoomViewerSessionId,
  readPrejoinName,
  notePassedPrejoin,
} from './waitingRoomLink'
import WaitingRoomPage from './WaitingRoomPage'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const Viewer = () => `Viewer${useLocation().search}`

function open(query: string) {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  window.history.replaceState(null, '', `/WaitingRoom?${query}`)
  render(
    <WithQueries>
      <BrowserRouter>
        <Routes>
          <Route path="/WaitingRoom" element={<WaitingRoomPage />} />
          <Route path="/Viewer" element={<Viewer />} />
        </Routes>
      </BrowserRouter>
    </WithQueries>,
  )
}

it.each([
  ['room=demo', 'Viewer?room=demo&type=webinar'],
  ['room=demo&webinar_id=gone', 'Session Not Found'],
  ['webinar_id=gone', 'Session Not Found'],
])('leads ?%s, which no schedule knows, to "%s"', async (query, words) => {
  fakeApi({ '*': () => refusal(404) })
  open(query)
  expect(await screen.findByText(words)).toBeTruthy()
})

it('says that it is reconnecting also while it asks a silent server again', async () => {
  vi.useFakeTimers()
  // One lookup and its single retry use up both 500 answers. The third request, sent by the
  // periodic refresh, gets a promise that never settles, so the page is caught in the middle of
  // asking again.
  const answers = [refusal(500), refusal(500)]
  const sent = fakeApi({ '*': () => answers.pop() ?? new Promise<Response>(() => {}) })
  open('webinar_id=w')
  await act(() => vi.advanceTimersByTimeAsync(2_000))
  screen.getByText('Reconnecting…')
  await act(() => vi.advanceTimersByTimeAsync(10_000))
  expect(sent).toHaveLength(3)
  screen.getByText('Reconnecting…')
})

it('takes nobody for the attendee before them in this tab who comes by a link of their own', () => {
  notePassedPrejoin('webinar', 'link of Ann', 'Ann')
  const id = getWaitingRoomViewerSessionId()
  // The stored entry holds Ann's link, so only that link gives back a name.
  expect(['link of Ann', 'link of Bob'].map((link) => readPrejoinName('webinar', link))).toEqual([
    'Ann',
    null,
  ])
  // "Ann Lee" may be the same person as "Ann" and keeps the id; "Bob" may not and gets a new one.
  beginWaiting('Ann Lee')
  expect(getWaitingRoomViewerSessionId()).toBe(id)
  beginWaiting('Bob')
  expect(getWaitingRoomViewerSessionId()).not.toBe(id)
})
