import type { LiveRoom } from '../rooms/liveRoom'
import { hasSameSeat, isSameBrowser } from './guestProofs'
import type { GuestProofs, WaitingEntry } from './waitingRoom'
import { waitingRoomOf } from './waitingRoomOf'

interface Admission {
  isAdmitted: boolean
  /** Call it when the door opens: from then on the admission lets nobody else in. */
  spend: () => void
}

/** Whether somebody at the door was let in from the waiting room, or has been inside before. */
export function findAdmission(room: LiveRoom, participantId: string, shown: GuestProofs): Admission {
  const { state } = room
  const admitted = [...waitingRoomOf(room).entries.values()].filter(({ decision }) => decision?.admitted)
  const own = admitted.find(({ guest, enteredAs }) => (enteredAs ?? guest.odId) === participantId)
  const entry = own
    ? isSamePerson(own.proofs, shown) && own
    : admitted.find((one) => !one.enteredAs && isKnownByProofs(one, shown))
  if (!state || !entry)
    return { isAdmitted: !own && !!state?.admittedIds.includes(participantId), spend: () => {} }
  const spend = () => {
    entry.enteredAs = participantId
    const others = state.admittedIds.filter((id) => id !== entry.guest.odId && id !== participantId)
    state.admittedIds = [...others, participantId]
  }
  return { isAdmitted: true, spend }
}

/** The id that somebody waited under may be an e-mail address, which anybody can name. */
const isSamePerson = (proofs: GuestProofs, shown: GuestProofs) =>
  proofs.registrationDevice === '' || isSameBrowser(proofs, shown) || hasSameSeat(proofs, shown)

/**
 * Webinar attendees come to the door under another id than they waited under: it knows them by their registration or
 * account, or by their e-mail address together with their browser.
 */
const isKnownByProofs = ({ proofs }: WaitingEntry, shown: GuestProofs) =>
  hasSameSeat(proofs, shown) ||
  (proofs.email !== '' &&
    proofs.email === shown.email &&
    proofs.registrationDevice !== '' &&
    isSameBrowser(proofs, shown))
