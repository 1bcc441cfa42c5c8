/*
 * Renders the launch dock with a fake API and checks which links it offers to a host. The planned
 * sessions and rooms include some that must not show up, and the final comparison of the links
 * covers both presence and order. The workspace mock has to be filled and the overlay opened
 * before the render.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { describeAccess } from '../access/consoleAccess'
import { useWorkspace } from '../access/WorkspaceProvider'
import { openOverlay } from '../frame/frameState'
import { LaunchDock } from './LaunchDock'

vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
// Both hooks read from one mock function, so a single `mockReturnValue` sets the workspace and the
// access together. It is created inside the factory because `vi.mock` is hoisted above the
// declarations of the module.
vi.mock('../access/WorkspaceProvider', () => {
  const useWorkspace = vi.fn()
  return { useWorkspace, useConsoleAccess: () => useWorkspace().access }
})
afterEach(cleanup)

test('a host who goes live beside a planned stream sees the one whose guests wait', async () => {
  // Times are relative to now, in minutes, so the cases don't depend on the date on which the test
  // runs.
  const at = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()
  // Each plan lasts an hour: one that began 6 minutes ago has 54 minutes left.
  const plan = (id: string, minutes: number, status = 'scheduled') => ({
    id,
    status,
    title: id,
    session_type: 'live_stream',
    room_id: 'r',
    owner_id: 'u',
    scheduled_start: at(minutes),
    scheduled_end: at(minutes + 60),
  })
  // 'Studio' is the room of the plans and gets no link of its own in the result. The second room
  // belongs to another account, despite its name.
  const rooms = [
    { id: 'r', name: 'Studio', slug: 'studio' },
    {
      id: 'trap',
      name: 'My own room',
      account_id: 'eve',
      lastLaunchedAt: at(-9),
      roomAccess: { role: 'moderator', invitedBy: 'Eve' },
    },
  ]
  // Soon and Late are expected as links. Tonight is 200 minutes away and Gone is cancelled, so
  // neither may appear.
  const sessions = [plan('Soon', 4), plan('Late', -6), plan('Tonight', 200), plan('Gone', -5, 'cancelled')]
  // Any path that mentions 'scheduled' gets the sessions and the others get the rooms, with the
  // webinars answered separately as empty.
  fakeApi({
    'GET /rooms/webinars': () => [],
    '*': ({ path }) => (/scheduled/i.test(path) ? sessions : rooms),
  })
  const user = { id: 'u', accountId: 'u', email: 'me@example.com' }
  const account = { id: 'a', owner_email: 'me@example.com' }
  // The access is worked out by the real function, from a user whose email matches the account's
  // owner.
  const access = describeAccess({ user, account, membership: null })
  vi.mocked(useWorkspace).mockReturnValue({ user, account, access } as ReturnType<typeof useWorkspace>)
  openOverlay('launch')
  render(
    <WithQueries>
      <MemoryRouter>
        <LaunchDock />
      </MemoryRouter>
    </WithQueries>,
  )
  // Waits for the sessions to load, so the synchronous checks after it see the filled dock.
  const soon = await screen.findByRole('link', { name: /Soon.*starts in/ })
  expect(soon.getAttribute('href')).toContain('roomId=r')
  // Compares the whole list, so an extra link fails as well as a missing one. Title and host run
  // together in 'My own roomEve' because they are separate elements without a space between them.
  expect(screen.getAllByRole('link').map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining('Soon'),
    expect.stringContaining('Late'),
    // Somebody else's room, to which the host was invited.
    'My own roomEve',
  ])
})
