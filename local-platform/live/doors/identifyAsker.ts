import { isManagerRole, type PermissionRole } from '@protocol/roles'
import type { Caller } from '../../accounts/users/callers'
import type { Stored } from '../../ground/storage/records'
import { isKeptOutside } from '../../workspace/rooms/pastMeetings'
import type { Room } from '../../workspace/rooms/roomRecord'
import type { LivePlatform } from '../live'
import { isOutOfSight } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import { isAccountDemoted } from '../rooms/rights'
import { roleOf } from '../rooms/roles'
import { type Standing, standingOf } from '../rooms/roomRecords'
import { type AdmissionGrant, readGrant } from './admissionGrants'
import { listRemovals, type PersonAtDoor } from './describeEntrant'
import { isGrantGood } from './isGrantGood'

interface FoundRoom {
  room: LiveRoom
  record: Stored<Room>
}

const personOf = ({ user, signIn }: Caller) => ({
  participantId: user.id,
  accountUserId: user.id,
  signInId: signIn.id,
  signInRenewals: signIn.renewals,
})

/** Whether a host has put somebody out of the running room, or taken the controls that their account gives them. */
const hasLostControls = (live: LivePlatform, room: LiveRoom, person: PersonAtDoor): boolean =>
  listRemovals(live, room, person).length > 0 ||
  (person.standing === 'admin' && !!room.state && isAccountDemoted(room.state, person.accountUserId ?? ''))

/** An account's standing in a running room. Null for an admin from whom the host has taken it. */
export function standingIn(live: LivePlatform, { room, record }: FoundRoom, caller: Caller | null): Standing {
  const standing = standingOf(caller, record)
  if (!caller || standing !== 'admin') return standing
  const person = { ...personOf(caller), standing }
  return hasLostControls(live, room, person) ? null : standing
}

/**
 * Whether an account leads a running meeting. Where a doctor may be with a patient, colleagues who may
 * not see patients do so only while everybody there sees them.
 */
function leadsByAccount(live: LivePlatform, room: LiveRoom, caller: Caller | null, standing: Standing) {
  if (!caller || !standing) return false
  const isInside = [...room.participants.values()].some(
    ({ person }) => person.accountUserId === caller.user.id,
  )
  return isInside || !isKeptOutside(live.platform, caller, room)
}

/** Who asks something about a room from outside its socket. */
interface Asker {
  caller: Caller | null
  standing: Standing
  /** Null if it no longer opens the room. */
  grant: AdmissionGrant | null
  /** The role of the grant's person in the running session. */
  role: PermissionRole | null
  runsRoom: boolean
  /** The same person as the door knows them. Null for a stranger. */
  person: PersonAtDoor | null
}

/**
 * Finds out who sends a request about a room, and whether they run it: by their account, or by
 * their place in it. All routes ask here.
 */
export function identifyAsker(
  live: LivePlatform,
  found: FoundRoom,
  caller: Caller | null,
  sealedGrant: unknown,
): Asker {
  const { room } = found
  const standing = standingIn(live, found, caller)
  const held = readGrant(live.platform, sealedGrant)
  const grant = held && isGrantGood(live, room, held, standing) ? held : null
  // Somebody without an account in the workspace runs the room only while they are in it.
  const place = grant && room.participantOf(grant.participantId)
  const isInside = place !== null && !isOutOfSight(room, place)
  const role = isInside && room.state ? roleOf(room.state, place.person.participantId) : null
  const known = grant ?? (caller && personOf(caller))
  const person = known && { ...known, standing }
  const runsRoom = leadsByAccount(live, room, caller, standing) || isManagerRole(role)
  return { caller, standing, grant, role, runsRoom, person }
}

/** Whether somebody who ran the room still may, also after they have left it or lost their sign-in. */
export function stillRunsRoom(live: LivePlatform, room: LiveRoom, person: PersonAtDoor): boolean {
  const runsRoom = !room.state || person.standing || isManagerRole(roleOf(room.state, person.participantId))
  return !!runsRoom && !hasLostControls(live, room, person)
}
