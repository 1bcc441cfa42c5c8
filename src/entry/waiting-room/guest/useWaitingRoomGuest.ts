/*
 * Ties a waiting guest to a React component: effects enter and leave, and the guest's store drives
 * the rendering. The denial is flattened into reason and code for the screen.
 */
import { useEffect, useSyncExternalStore } from 'react'
import { useKeyed } from '../useKeyed'
import type { GuestPerson, GuestTarget, GuestState } from './GuestConnection'
import { WaitingRoomGuest } from './WaitingRoomGuest'

export interface WaitingRoomGuestInputs extends GuestTarget, GuestPerson {
  enabled?: boolean
}

export interface WaitingRoomGuestValue extends Omit<GuestState, 'denial'> {
  deniedReason: string | null
  deniedCode: string | null
  canRequestAgain: boolean
  /** Returns whether the message reached the host. */
  sendMessage: (message: string) => Promise<boolean>
  requestAgain: () => void
  disconnect: () => void
}

/** Keeps a place before the room while the screen is mounted. */
export function useWaitingRoomGuest({
  enabled = true,
  meetingId,
  odId,
  webinarId,
  registrationToken,
  ...person
}: WaitingRoomGuestInputs): WaitingRoomGuestValue {
  const isOn = enabled && meetingId !== '' && odId !== ''
  const target = { meetingId, odId, webinarId, registrationToken }
  // The key is the target's content, so a new object with the same values keeps the guest, while
  // another meeting or id calls for a new one.
  const guest = useKeyed(JSON.stringify(target), () => new WaitingRoomGuest(target, person))

  // Without a dependency list it runs after each render, so the next join has the latest details
  // without causing one.
  useEffect(() => guest.describe(person))
  // The cleanup is the function that enter returns, so unmounting, switching off or a new guest
  // gives the place up.
  useEffect(() => (isOn ? guest.enter() : undefined), [guest, isOn])

  const { denial, ...state } = useSyncExternalStore(guest.store.subscribe, guest.store.get)
  const { sendMessage, requestAgain, disconnect } = guest
  return {
    ...state,
    deniedReason: denial?.reason ?? null,
    deniedCode: denial?.code ?? null,
    canRequestAgain: guest.canRequestAgain(),
    sendMessage,
    requestAgain,
    disconnect,
  }
}
