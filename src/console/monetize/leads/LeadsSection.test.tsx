/*
 * Renders the leads section against a fake API to check the limit on loaded leads and how often
 * the list is read again while a delivery is pending.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import LeadsSection from './LeadsSection'

// Without rooms, the section needs no second answer from the fake API.
vi.mock('../../data/rooms', () => ({ useAllRooms: () => ({ rooms: [] }) }))
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const show = () =>
  render(
    <WithQueries>
      <MemoryRouter>
        <LeadsSection />
      </MemoryRouter>
    </WithQueries>,
  )

it.each([
  [1_234, 'all'],
  [6_000, 'the newest'],
])('of %i leads it shows %s, and says so', async (count, shown) => {
  fakeApi({
    '*': ({ path }) => {
      // The fake honours the requested limit, so 6,000 leads come back as 5,000.
      const limit = Number(new URLSearchParams(path.split('?')[1]).get('limit'))
      return Array.from({ length: Math.min(count, limit) }, (_, index) => ({ id: String(index) }))
    },
  })
  show()
  await screen.findByText(`${Math.min(count, 5_000)} leads`)
  expect(screen.queryByText('These are your newest 5,000 leads.') !== null).toBe(shown === 'the newest')
})

// One lead waits 2 seconds between reads, giving 5 in 10.5 seconds; 5,000 leads wait 20 seconds,
// giving none.
it.each([
  [1, 5],
  [5_000, 0],
])('of %i leads with one on its way, ten seconds bring %i more looks', async (count, looks) => {
  // Time must also advance by itself, or `findByText` would wait forever.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const awaited = { ghlDeliveryStatus: 'pending', ghlAwaitingConfirmation: true }
  const leads = Array.from({ length: count }, (_, index) => ({ id: String(index), ...awaited }))
  const sent = fakeApi({ '*': () => leads })
  show()
  await screen.findByText(/leads?$/)
  const before = sent.length
  await act(() => vi.advanceTimersByTimeAsync(10_500))
  expect(sent.length - before).toBe(looks)
})
