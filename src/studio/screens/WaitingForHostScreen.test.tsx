import { cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import type { StudioEntry } from '../state/StudioEntry'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import { WaitingForHostScreen } from './WaitingForHostScreen'

vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'hana' } }) }))
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

function waitForHost(entry: Partial<StudioEntry> = {}) {
  const { studio } = createTestStudio({ entry })
  render(
    <WithQueries>
      <MemoryRouter initialEntries={['/Studio?roomId=demo&guest=true&eventName=Planning']}>
        <StudioContext value={studio}>
          <WaitingForHostScreen />
        </StudioContext>
      </MemoryRouter>
    </WithQueries>,
  )
}

it('lets a signed-in host whom a link for guests has made one in as herself: she would wait for herself', () => {
  fakeApi({ '*': () => ({}) })
  waitForHost()
  expect(screen.getByRole('button', { name: 'Join with your account' })).toBeDefined()
})

it.each([
  ['moved', { planned: { scheduled_start: '2099-02-06T15:00:00Z' } }, 0],
  ['called off', { isCancelled: true }, 1],
])('tells guests who wait that the meeting was %s', async (_, change, reloads) => {
  const reload = vi.spyOn(window.location, 'reload').mockReturnValue()
  fakeApi({ '*': () => ({ notStarted: true, meeting: { id: 'm1', roomId: 'demo', ...change } }) })
  waitForHost({ planned: { scheduled_start: '2099-01-05T15:00:00Z' } })
  expect(screen.getByText(/January 5/)).toBeDefined()
  await vi.waitFor(() => expect(screen.queryByText(/January 5/)).toBeNull())
  expect(screen.queryByText(/February 6/) !== null).toBe(reloads === 0)
  expect(reload).toHaveBeenCalledTimes(reloads)
})
