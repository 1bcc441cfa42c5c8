import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen, within } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { SessionScheduler } from './SessionScheduler'

vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'me' } }) }))
afterEach(cleanup)

const minutesAhead = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()
const session = (title: string, more: object) => ({
  id: title.toLowerCase(),
  title,
  room_id: 'lab',
  created_by: 'me',
  status: 'scheduled',
  timezone: 'UTC',
  scheduled_start: minutesAhead(5),
  duration_minutes: 30,
  ...more,
})

function show(sessions: object[], address = '/') {
  fakeApi({ 'GET /entities/scheduled-meeting': () => sessions, '*': () => [] })
  const rooms = [{ id: 'lab', currentStatus: 'live', runStarts: [minutesAhead(-2)] }]
  render(
    <QueryClientProvider client={new QueryClient({ defaultOptions: { queries: { retry: false } } })}>
      <MemoryRouter initialEntries={[address]}>
        <SessionScheduler rooms={rooms} />
      </MemoryRouter>
    </QueryClientProvider>,
  )
}

it('shows a series as live only when no other session holds its room', async () => {
  const weekly = session('Weekly', { recurringEvent: true, frequency: 'weekly' })
  const rowOf = async () => (await screen.findByText('Weekly')).closest('li') ?? document.body
  show([weekly])
  expect(within(await rowOf()).queryByText('Live')).not.toBeNull()
  cleanup()
  show([weekly, session('Interview', { currentStatus: 'live', startedAt: minutesAhead(-1) })])
  expect(within(await rowOf()).queryByText('Live')).toBeNull()
})

it.each([
  ['scheduled', true],
  ['live', false],
  ['completed', false],
  ['cancelled', false],
])('offers to cancel a webinar that is %s: %s', async (status, isOffered) => {
  show([session('Tour', { session_type: 'webinar', status })], '/?manage=tour&section=settings')
  await screen.findByLabelText('Title')
  expect(screen.queryByText('Cancel this event') !== null).toBe(isOffered)
})
