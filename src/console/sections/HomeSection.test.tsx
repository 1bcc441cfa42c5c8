/*
 * Checks what the home page shows to members who don't own the workspace: the personal meeting
 * room, and the words for recordings and leads. The access object comes from the real
 * describeAccess, and the mocked workspace hook delivers it, so each case tests the access rules
 * together with the section that applies them.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import type { TeamAccess } from '@/lib/session/teamMembership'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { describeAccess } from '../access/consoleAccess'
import { useWorkspace } from '../access/WorkspaceProvider'
import HomeSection from './HomeSection'

vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
// Both hooks draw on one mock function, so a single mockReturnValue sets the workspace and its
// access together and they can't disagree.
vi.mock('../access/WorkspaceProvider', () => {
  const useWorkspace = vi.fn()
  return { useWorkspace, useConsoleAccess: () => useWorkspace().access }
})
afterEach(cleanup)

const member = { role: 'admin', all_rooms: true, room_ids: [] }

test.each<[string, TeamAccess | undefined, boolean]>([
  ['a co-host of one room', { role: 'cohost', all_rooms: false, room_ids: ['r1'], room_scoped: true }, true],
  ['a clinician with all rooms', { ...member, telehealthRole: 'clinician' }, false],
  ['somebody whose rights are still loading', undefined, false],
])('the personal meeting room of %s', (_who, membership, isOffered) => {
  fakeApi({ '*': () => ({}) })
  // The user's address differs from the account's owner_email, so no case gets its rights through
  // ownership.
  const user = { id: 'u', email: 'me@example.com' }
  const account = { id: 'a', owner_email: 'owner@example.com' }
  const access = describeAccess({ user, account, membership })
  vi.mocked(useWorkspace).mockReturnValue({ user, account, access } as ReturnType<typeof useWorkspace>)
  render(
    <WithQueries>
      <MemoryRouter>
        <HomeSection />
      </MemoryRouter>
    </WithQueries>,
  )
  expect(screen.queryByText('Your personal meeting room') !== null).toBe(isOffered)
  // Co-hosts may open no recordings, so they are shown no count of them.
  const mayOpen = membership?.role !== 'cohost'
  // With no membership the role is undefined, which differs from 'cohost', so the loading case is
  // expected to show both words although it gets no personal room.
  for (const words of ['Recordings', 'Recent leads'])
    expect(screen.queryByText(words) !== null, words).toBe(mayOpen)
})
