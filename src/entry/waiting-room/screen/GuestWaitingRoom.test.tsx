import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { INITIAL_GUEST_STATE } from '../guest/GuestStay'
import { GuestWaitingRoom } from './GuestWaitingRoom'

vi.mock('../guest/useWaitingRoomGuest', () => ({
  useWaitingRoomGuest: () => ({ ...INITIAL_GUEST_STATE, status: 'waiting-for-session' }),
}))

afterEach(cleanup)

const page = (status: string, { clinicVisit = false, isSignedOut = false } = {}) => (
  <GuestWaitingRoom
    {...{
      meetingId: 'm1',
      odId: 'g1',
      odName: 'Gus',
      cameraOn: false,
      micOn: false,
      onAdmitted: vi.fn<() => void>(),
    }}
    {...{ clinicVisit, isSignedOut }}
    event={{ status, scheduled_start: '2099-01-05T15:00:00Z' }}
  />
)

it('tells patients when their visit begins', () => {
  render(page('scheduled', { clinicVisit: true }))
  expect(screen.getByText(/^Scheduled start: January 5/)).toBeDefined()
})

it('tells whoever waits for an event that its host has ended it', () => {
  const { rerender } = render(page('scheduled'))
  expect(screen.getByText("You'll continue automatically")).toBeDefined()
  rerender(page('ended'))
  expect(screen.queryByText("You'll continue automatically")).toBeNull()
  expect(screen.getByText('The host has ended this session. You can close this page.')).toBeDefined()
})

it('lets a host who is signed out sign in, who would wait for herself', () => {
  const { rerender } = render(page('scheduled', { isSignedOut: true }))
  expect(screen.getByRole('button', { name: 'Sign in' })).toBeDefined()
  rerender(page('scheduled'))
  expect(screen.queryByRole('button', { name: 'Sign in' })).toBeNull()
})
