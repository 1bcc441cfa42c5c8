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

/** Keeps an attendee on the host's list. Needs a socket, so it loads only if the host lets in. */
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
