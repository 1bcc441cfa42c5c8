import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import LeadsSection from './LeadsSection'

vi.mock('../../data/rooms', () => ({ useAllRooms: () => ({ rooms: [] }) }))
afterEach(cleanup)

it.each([
  [1_234, 'all'],
  [6_000, 'the newest'],
])('of %i leads it shows %s, and says so', async (count, shown) => {
  fakeApi({
    '*': ({ path }) => {
      const limit = Number(new URLSearchParams(path.split('?')[1]).get('limit'))
      return Array.from({ length: Math.min(count, limit) }, (_, index) => ({ id: String(index) }))
    },
  })
  render(
    <QueryClientProvider client={new QueryClient()}>
      <LeadsSection />
    </QueryClientProvider>,
  )
  await screen.findByText(`${Math.min(count, 5_000)} leads`)
  expect(screen.queryByText('These are your newest 5,000 leads.') !== null).toBe(shown === 'the newest')
})
