import { textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import type { Caller } from '../../accounts/users/callers'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import type { LiveRoom } from '../rooms/liveRoom'
import { standingOf } from '../rooms/roomRecords'
import { currentHandoffOf, findClaimedHandoff, HANDOFFS } from './handoffs'

const INVITE_PURPOSE = 'visit invite'
const INVITE_VERSION = 'v1.'

/** A patient's way into the visit that runs now, and into no later one. Pages read the room from it. */
export const issueVisitInvite = ({ seals }: Platform, { key, id, sittingId }: LiveRoom): string =>
  INVITE_VERSION + seals.seal(INVITE_PURPOSE, { roomId: key, documentId: id, sittingId })

export function checkVisitInvite(
  { seals }: Platform,
  room: LiveRoom,
  invite: unknown,
): 'valid' | 'over' | 'none' {
  const sealed = textOf(invite).slice(INVITE_VERSION.length)
  const content = seals.open<{ documentId: string; sittingId: string }>(INVITE_PURPOSE, sealed)
  if (content?.documentId !== room.id) return 'none'
  return content.sittingId === room.sittingId ? 'valid' : 'over'
}

export const isDoctorPresent = ({ places }: LiveRoom): boolean =>
  [...places.values()].some(({ standing }) => standing !== null)

/** Whether the doctor has left the patient with a specialist. */
export const isWithSpecialist = (platform: Platform, room: LiveRoom): boolean =>
  currentHandoffOf(platform, room)?.status === 'hosting' && !isDoctorPresent(room)

interface VisitVisitor {
  participantId: string
  caller: Caller | null
  invite: unknown
  /** A specialist's `handoffId` and `claimSecret`. */
  claim: unknown
}

function refusalCodeOf(
  platform: Platform,
  room: LiveRoom,
  record: Stored<Room>,
  visitor: VisitVisitor,
): string | null {
  const { participantId, caller, invite, claim } = visitor
  if (standingOf(caller, record)) {
    // A doctor who only reloads the page has not left.
    const hasLeft = !room.state?.admittedIds.includes(participantId)
    return hasLeft && isWithSpecialist(platform, room) ? 'warm_handoff_room_in_use' : null
  }
  const inviteState = checkVisitInvite(platform, room, invite)
  if (inviteState !== 'none') return inviteState === 'valid' ? null : 'visit_ended'
  if (claim) return 'telehealth_offer_not_live'
  const member = caller?.accountId === record.ownerId ? caller?.member : null
  if (!member || member.telehealthRole === 'clinician') return 'telehealth_join_denied'
  return member.telehealthRole === 'sales' ? 'telehealth_sales_visit_denied' : 'telehealth_role_required'
}

/**
 * A clinic's visit is open to its doctors, to the holders of this visit's invite, and to the specialist who has claimed
 * its request, whom it knows by this participant id from now on. Other rooms are not its business.
 */
export function passVisitDoor(
  platform: Platform,
  room: LiveRoom,
  record: Stored<Room>,
  visitor: VisitVisitor,
) {
  if (record.kind !== 'visit') return { isSpecialist: false, refusal: null }
  const handoff = findClaimedHandoff(platform, visitor.claim)
  const { participantId } = visitor
  const isFree =
    handoff?.claim?.participantId === participantId || !(participantId in (room.state?.identities ?? {}))
  if (handoff?.claim && handoff.sittingId === room.sittingId && isFree) {
    platform.records.of(HANDOFFS).update(handoff.id, { claim: { ...handoff.claim, participantId } })
    return { isSpecialist: true, refusal: null }
  }
  const code = refusalCodeOf(platform, room, record, visitor)
  return {
    isSpecialist: false,
    refusal: code ? { code, message: text('You do not have access to this room.') } : null,
  }
}

/** The specialist's credentials as a request's header carries them. */
export function claimInHeader(header: unknown) {
  const [handoffId, claimSecret] = textOf(header).split('.')
  return handoffId ? { handoffId, claimSecret } : null
}
