import { cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import NewEventPage from './NewEventPage'

vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'me' } }) }))
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const [EVENT, SESSION] = ['e'.repeat(24), 'a'.repeat(24)]

it.each([
  ['completed', true],
  ['scheduled', false],
])('says that another date does not reopen a %s event: %s', async (status, isTold) => {
  fakeApi({
    'GET /entities/event': () => [{ id: EVENT, name: 'Tour', linked_meeting_id: SESSION }],
    [`GET /entities/scheduled-meeting/${SESSION}`]: () => ({ id: SESSION, session_type: 'webinar', status }),
    '*': () => ({}),
  })
  render(
    <MemoryRouter initialEntries={[`/NewEvent?edit=${EVENT}`]}>
      <WithQueries>
        <NewEventPage />
      </WithQueries>
    </MemoryRouter>,
  )
  await screen.findByDisplayValue('Tour')
  expect(screen.queryByText(/Changing the date keeps this event ended/) !== null).toBe(isTold)
})
