import { cleanup, render, screen } from '@testing-library/react'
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
})

const Viewer = () => `Viewer${useLocation().search}`

it.each([
  ['room=demo', 'Viewer?room=demo&type=webinar'],
  ['room=demo&webinar_id=gone', 'Session Not Found'],
  ['webinar_id=gone', 'Session Not Found'],
])('leads ?%s, which no schedule knows, to "%s"', async (query, words) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeApi({ '*': () => refusal(404) })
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
  expect(await screen.findByText(words)).toBeTruthy()
})

it('takes nobody for the attendee before them in this tab who comes by a link of their own', () => {
  notePassedPrejoin('webinar', 'link of Ann', 'Ann')
  const id = getWaitingRoomViewerSessionId()
  expect(['link of Ann', 'link of Bob'].map((link) => readPrejoinName('webinar', link))).toEqual([
    'Ann',
    null,
  ])
  beginWaiting('Ann Lee')
  expect(getWaitingRoomViewerSessionId()).toBe(id)
  beginWaiting('Bob')
  expect(getWaitingRoomViewerSessionId()).not.toBe(id)
})
