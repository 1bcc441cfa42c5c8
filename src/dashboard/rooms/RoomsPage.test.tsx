import { cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { ReadOnlyScope } from '@/components/read-only/ReadOnlyScope'
import { RoomsPage } from './RoomsPage'
import { canEditSharedRoom, canToggleRoom, getRoomAccessLabel } from './shared-rooms/roomSharing'

vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
afterEach(cleanup)

const viewer = { user: { id: 'me' }, member: null, isOwner: false }
const sharedAs = (role: string) => ({ id: role, name: 'Theirs', ownerId: 'other', roomAccess: { role } })

test.each([
  ['admin', 'Admin', true, true],
  ['co_host', 'Co-host', true, false],
  ['moderator', 'Co-host', false, false],
  ['invited', 'Invite pending', false, false],
])('a room shared as %s reads "%s"; may be switched: %s, edited: %s', (role, ...expected) => {
  const judges = [getRoomAccessLabel, canToggleRoom, canEditSharedRoom]
  expect(judges.map((judge) => judge(sharedAs(role), viewer))).toEqual(expected)
})

test.each([
  ['my-rooms', 'Mine'],
  ['other-rooms', 'Invite pending'],
] as const)('read-only, %s offers nothing, whatever it is handed', (view, shown) => {
  const act = async () => {}
  render(
    <MemoryRouter>
      <ReadOnlyScope>
        <RoomsPage
          view={view}
          viewer={viewer}
          rooms={[{ id: '1', name: 'Mine', ownerId: 'me' }, sharedAs('admin'), sharedAs('invited')]}
          operations={{ onCreateRoom: act, onUpdateRoom: act, onDeleteRoom: act }}
        />
      </ReadOnlyScope>
    </MemoryRouter>,
  )
  screen.getByText(shown)
  expect([...document.querySelectorAll('button:not(:disabled)')].map((one) => one.outerHTML)).toEqual([])
})
