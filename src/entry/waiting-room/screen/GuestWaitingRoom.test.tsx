/*
 * Tests what the waiting room tells a guest as the event and the connection change. The guest
 * connection and the session are mocked, and both mocks read module variables that a test sets
 * before it renders. The tests then rerender the same screen with another event status or guest
 * flag and check the texts and buttons.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { INITIAL_GUEST_STATE } from '../guest/GuestConnection'
import type { WaitingRoomGuestStatus } from '../guest/judgeAdmission'
import { GuestWaitingRoom } from './GuestWaitingRoom'

vi.mock('../guest/useWaitingRoomGuest', () => ({
  // The variable is read on each call of the hook and not when the mock is set up, so a new value
  // takes effect at the next render.
  useWaitingRoomGuest: () => ({ ...INITIAL_GUEST_STATE, status: guestStatus }),
}))
let guestStatus: WaitingRoomGuestStatus = 'waiting-for-session'
let user: object | null = null
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user }) }))

afterEach(cleanup)

/**
 * The start lies far in the future, so a `scheduled` event counts as later than the one hour that
 * the screen allows. Only the status and the two flags vary.
 */
const page = (status: string, { clinicVisit = false, isGuest = false } = {}) => (
  <GuestWaitingRoom
    {...{
      meetingId: 'm1',
      odId: 'g1',
      odName: 'Gus',
      cameraOn: false,
      micOn: false,
      onAdmitted: vi.fn<() => void>(),
    }}
    {...{ clinicVisit, isGuest }}
    event={{ status, scheduled_start: '2099-01-05T15:00:00Z' }}
  />
)

it.each([true, false])(
  'tells people who are days early when they are expected (patients: %s)',
  (clinicVisit) => {
    const { rerender } = render(page('scheduled', { clinicVisit }))
    expect(screen.getByText(/January 5/)).toBeDefined()
    // The host sees others today.
    guestStatus = 'waiting'
    // The guest now stands in line, yet the event is still far off: the start must stay visible
    // and no text may promise a quick entry.
    rerender(page('scheduled', { clinicVisit }))
    expect(screen.getByText(/^Scheduled start: January 5/)).toBeDefined()
    expect(screen.queryByText(/let (you )?in .*soon/)).toBeNull()
    // A live event is no longer treated as later, whatever its planned start, so the promise
    // appears.
    rerender(page('live', { clinicVisit }))
    expect(screen.getByText(/let (you )?in .*soon/)).toBeDefined()
    // The variable outlives the test, and the next case expects to begin without a session.
    guestStatus = 'waiting-for-session'
  },
)

it('tells whoever waits for an event that its host has ended it', () => {
  const { rerender } = render(page('scheduled'))
  expect(screen.getByText("You'll continue automatically")).toBeDefined()
  rerender(page('ended'))
  expect(screen.queryByText("You'll continue automatically")).toBeNull()
  expect(screen.getByText('The host has ended this session. You can close this page.')).toBeDefined()
})

it.each([
  [null, 'Sign in', '/Login?returnTo=%2Fdemo'],
  [{ id: 'u1' }, 'Join with your account', '/demo'],
])('lets a host who came as a guest in as herself: she would wait for herself', (account, label, address) => {
  user = account
  const assign = vi.fn()
  // Navigation is replaced by a spy. The address carries `guest=true`, and the expected targets
  // lack it: the host must come back as herself.
  vi.stubGlobal('location', { origin: 'http://localhost', href: 'http://localhost/demo?guest=true', assign })
  const { rerender } = render(page('scheduled', { isGuest: true }))
  fireEvent.click(screen.getByRole('button', { name: label }))
  expect(assign).toHaveBeenCalledWith(address)
  rerender(page('scheduled'))
  expect(screen.queryByRole('button', { name: label })).toBeNull()
  vi.unstubAllGlobals()
})
