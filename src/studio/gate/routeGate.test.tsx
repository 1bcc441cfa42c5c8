import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import { AuthProvider } from '@/lib/session/AuthProvider'
import { fakeApi } from '@/lib/testing/fakeApi'
import StudioRouteGate from './StudioRouteGate'

vi.mock('./screens/StudioPrejoin', () => ({ default: () => 'The prejoin screen' }))
vi.mock('../StudioPage', () => ({ default: () => null }))

beforeEach(() => sessionStorage.clear())

/** Somebody loads the page anew by the personal link of a meeting whose hosts have gone on to their next event. */
function reload({ isStillIn }: { isStillIn: boolean }) {
  fakeApi({
    'GET /auth/webinar/first/public': () => ({ status: 'ended', registration_target_id: 'first' }),
    'GET /auth/registration-by-token/demo/r1': () => ({ success: true, meeting: { meetingEnded: true } }),
    'GET /element/meeting-by-name': () => ({ meeting: { id: 'm1', roomId: 'demo', isStillIn } }),
  })
  render(
    <QueryClientProvider client={new QueryClient()}>
      <AuthProvider>
        <MemoryRouter initialEntries={['/Studio?room=demo&guest=true&webinarId=first&r=r1']}>
          <Routes>
            <Route path="/Studio" element={<StudioRouteGate />} />
            <Route path="/PostEventReplay" element="The replay" />
          </Routes>
        </MemoryRouter>
      </AuthProvider>
    </QueryClientProvider>,
  )
}

/** For a busy machine: screens are loaded when they are due. */
const PATIENCE = { timeout: 10_000 }

it('leads to the replay of an ended event, but nobody who is still in the room', async () => {
  reload({ isStillIn: true })
  expect(await screen.findByText('The prejoin screen', {}, PATIENCE)).toBeTruthy()
  reload({ isStillIn: false })
  expect(await screen.findByText('The replay', {}, PATIENCE)).toBeTruthy()
})
