import { mayBeNamesOfOne } from '@protocol/oxa/spokenNames'
import { idTimeOf } from '../../ground/storage/ids'
import { isOfClinic } from '../clinic/isForPatients'
import { endedFor, hasMissedEntry } from '../doors/endedFor'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { hasSameSeat, isSameBrowser } from './guestProofs'
import { calledId, type GuestProofs, type WaitingEntry } from './waitingRoom'
import { waitingRoomOf } from './waitingRoomOf'

interface Admission {
  isAdmitted: boolean
  /** They were let in with everybody who waited. No host has decided about them. */
  isByRule: boolean
  /** Call it when the door opens: from then on the admission lets nobody else in. */
  spend: () => void
}

/**
 * Whether somebody has been inside under an id. If an account came in under it, only its owner has.
 * Without the account, even they are a guest whom no host has let in.
 */
export const wasInsideAs = (
  { admittedIds, identities }: Pick<RoomState, 'admittedIds' | 'identities'>,
  id: string,
  accountUserId: string | null,
): boolean => admittedIds.includes(id) && (identities[id] ?? accountUserId) === accountUserId

/** Whether somebody at the door was let in from the waiting room, or has been inside before. */
export function findAdmission(
  { platform }: LivePlatform,
  room: LiveRoom,
  participantId: string,
  shown: GuestProofs & { name?: string },
): Admission {
  const { state } = room
  // At a clinic's tablet, the next patient may come before the one whom the doctor has let in.
  const isTheirs = ({ guest }: WaitingEntry) =>
    !shown.name || !isOfClinic(platform, room) || mayBeNamesOfOne(guest.odName, shown.name)
  const isLate = endedFor(platform, room, participantId) !== null
  const admitted = [...waitingRoomOf(room).entries.values()].filter(
    (one) => isLetIn(one) && !(isLate && one.enteredAs) && !hasMissedEntry(platform, room, letInAtOf(one)),
  )
  // The id that somebody waited under may be an email address, which anybody can name.
  const namesakes = admitted.filter((one) => (one.enteredAs ?? calledId(one)) === participantId)
  const entry =
    namesakes.length > 0
      ? namesakes
          .filter(isTheirs)
          .find(({ proofs }) => isSameBrowser(proofs, shown) || hasSameSeat(proofs, shown))
      : admitted.filter(isTheirs).find((one) => !one.enteredAs && isKnownByProofs(one, shown))
  if (!state || !entry) {
    const isKnown = state !== null && wasInsideAs(state, participantId, shown.accountUserId)
    // Anybody can wait under the id of somebody who has been in, and must not keep them out by that.
    const hasBeenIn = state !== null && Object.hasOwn(state.identities, participantId)
    const isOfAnother = namesakes.some(({ enteredAs }) => enteredAs !== undefined || !hasBeenIn)
    return { isAdmitted: isKnown && !isLate && !isOfAnother, isByRule: false, spend: () => {} }
  }
  const spend = () => {
    entry.enteredAs = participantId
    state.letInAt = { ...state.letInAt, [participantId]: letInAtOf(entry) }
    if (!state.admittedIds.includes(participantId)) state.admittedIds = [...state.admittedIds, participantId]
  }
  return { isAdmitted: true, isByRule: entry.isLetInByRule === true, spend }
}

export const isLetIn = ({ decision }: WaitingEntry): boolean => decision?.admitted === true

export const letInAtOf = ({ decision }: WaitingEntry): number => idTimeOf(decision?.eventId ?? '')

/** Whether somebody was let in just now, and is on their way. */
export const isExpectedInside = ({ platform }: LivePlatform, room: LiveRoom, entry: WaitingEntry): boolean =>
  isLetIn(entry) && !entry.enteredAs && !hasMissedEntry(platform, room, letInAtOf(entry))

/**
 * Webinar attendees come to the door under another id than they waited under: it knows them by their registration or
 * account, or by their email address together with their browser.
 */
function isKnownByProofs({ proofs }: WaitingEntry, shown: GuestProofs): boolean {
  const hasSameEmail = proofs.email !== '' && proofs.email === shown.email
  const isInSameBrowser = proofs.registrationDevice !== '' && isSameBrowser(proofs, shown)
  return hasSameSeat(proofs, shown) || (hasSameEmail && isInSameBrowser)
}
