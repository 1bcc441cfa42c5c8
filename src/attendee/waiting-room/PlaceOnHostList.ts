import { useEffect } from 'react'
import {
  useWaitingRoomGuest,
  type WaitingRoomGuestInputs,
  type WaitingRoomGuestValue,
} from '@/entry/waiting-room/guest/useWaitingRoomGuest'

/** What the host and the waiting room have said of this attendee. */
export type HostWord = Pick<
  WaitingRoomGuestValue,
  'status' | 'deniedCode' | 'deniedReason' | 'registrationEmailsEnabled' | 'roomServiceUnavailable'
>

/** Keeps an attendee on the host's list. It brings a socket, so only those load it whom a host lets in one by one. */
export default function PlaceOnHostList({
  onWord,
  ...inputs
}: WaitingRoomGuestInputs & { onWord: (word: HostWord) => void }) {
  const { status, deniedCode, deniedReason, registrationEmailsEnabled, roomServiceUnavailable } =
    useWaitingRoomGuest(inputs)
  useEffect(
    () => onWord({ status, deniedCode, deniedReason, registrationEmailsEnabled, roomServiceUnavailable }),
    [onWord, status, deniedCode, deniedReason, registrationEmailsEnabled, roomServiceUnavailable],
  )
  return null
}
