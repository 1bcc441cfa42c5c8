/*
 * Opens the palette over a fake API and checks that typed words find a command or record and that
 * choosing it leads to the expected address. Sign-in, workspace, recent rooms and launching are
 * mocked, while the access rights come from describeAccess itself, fed with each test's
 * membership. openPalette sets the workspace and opens the overlay before it renders.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import type { TeamAccess } from '@/lib/session/teamMembership'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { describeAccess } from '../../access/consoleAccess'
import { useWorkspace } from '../../access/WorkspaceProvider'
import { openOverlay, resetFrame } from '../frameState'
import { ConsoleCommandPalette } from './ConsoleCommandPalette'

vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
// Access is read through the same mock, so one mockReturnValue sets the workspace and the rights
// together.
vi.mock('../../access/WorkspaceProvider', () => {
  const useWorkspace = vi.fn()
  return { useWorkspace, useConsoleAccess: () => useWorkspace().access }
})
vi.mock('../../launch/useRecentRooms', () => ({ useRecentRooms: () => [] }))
vi.mock('../../launch/useLaunchSession', () => ({ useLaunchSession: () => () => {} }))
afterEach(() => {
  cleanup()
  // The frame's state lives outside React, so unmounting alone would leave the palette open for
  // the next test.
  resetFrame()
})

/**
 * An output element has the role "status". The palette's match counter has it too, but goes away
 * when the palette closes, so after a choice the role finds this address alone.
 */
const Address = () => <output>{useLocation().pathname + useLocation().search}</output>

function openPalette(membership: TeamAccess) {
  // Both leads share one email. As findByText fails on two hits, the "tom@" case also proves that
  // a person is listed once.
  const tom = { formData: { name: 'Tom Baker', email: 'tom@example.com' } }
  fakeApi({
    'GET /entities/scheduled-meeting': () => [
      { id: 'w', title: 'Glazing without fear', session_type: 'webinar' },
      { id: 'm', title: 'Glazing rota', session_type: 'meeting' },
    ],
    'GET /leads': () => [
      { ...tom, id: '2' },
      { ...tom, id: '1' },
    ],
    'GET /recording/user/list': () => ({ recordings: [{ id: 'r', name: 'Throwing a bowl' }] }),
    '*': () => ({}),
  })
  const user = { id: 'u', email: 'me@example.com' }
  const account = { id: 'a', owner_email: 'owner@example.com' }
  const access = describeAccess({ user, account, membership })
  vi.mocked(useWorkspace).mockReturnValue({ user, account, access } as ReturnType<typeof useWorkspace>)
  openOverlay('palette')
  render(
    <WithQueries>
      <MemoryRouter>
        <ConsoleCommandPalette />
        <Address />
      </MemoryRouter>
    </WithQueries>,
  )
}
const type = (value: string) => fireEvent.change(screen.getByRole('combobox'), { target: { value } })

// A webinar opens with "manage" and a meeting with "edit". "attendees" is not in the label it
// finds, only in its alias.
test.each([
  ['without fear', 'Glazing without fear', '/?tab=schedule&manage=w'],
  ['rota', 'Glazing rota', '/?tab=schedule&edit=m'],
  ['tom@', 'Tom Baker', '/?tab=leads&search=tom%40example.com'],
  ['bowl', 'Throwing a bowl', '/Dashboard/recordings/r'],
  ['attendees', 'Go to My Events', '/UserEvents'],
  ['new event', 'New Event', '/NewEvent'],
])('"%s" finds %s and opens it', async (words, name, address) => {
  openPalette({ role: 'owner', all_rooms: true, room_ids: [] })
  type(words)
  // Records arrive after the first render, hence the waiting find.
  fireEvent.click(await screen.findByText(name))
  expect(screen.getByRole('status').textContent).toBe(address)
})

test('a co-host finds no records of sections that are closed to them', async () => {
  openPalette({ role: 'cohost', all_rooms: false, room_ids: ['r1'], room_scoped: true })
  type('glazing')
  // Gives the requests time to answer. Without the pause, zero matches could just mean that
  // nothing had loaded yet.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(screen.getByText('0 matches')).toBeTruthy()
})
