import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen } from '@testing-library/react'
import { BrowserRouter, Route, Routes, useLocation } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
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
    <QueryClientProvider client={new QueryClient()}>
      <BrowserRouter>
        <Routes>
          <Route path="/WaitingRoom" element={<WaitingRoomPage />} />
          <Route path="/Viewer" element={<Viewer />} />
        </Routes>
      </BrowserRouter>
    </QueryClientProvider>,
  )
  expect(await screen.findByText(words)).toBeTruthy()
})
