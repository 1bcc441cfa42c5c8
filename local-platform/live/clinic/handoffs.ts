import type { HandoffHistoryEvent, HandoffOutcome, HandoffStatus, WarmHandoff } from '@protocol/clinic'
import { recordOf, textOf } from '@protocol/fields'
import { SPECIALIST_ACTIVE_STATUSES } from '@/lib/studio/specialistRequest'
import { digestOf } from '../../ground/oneTimeSecrets'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { PersonKey } from '../people/personKey'
import { personAt } from '../people/recognise'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'

/** One specialist's right to a request, and so to the visit. */
export interface SpecialistClaim {
  secretDigest: string
  /** By which the door tells the specialist from others who have the secret; empty until they are known. */
  personKeys: readonly PersonKey[]
  /** As whom the specialist was let in; unknown while they are outside. */
  participantId?: string
  isAdmitted?: boolean
}

/** A doctor's request for a specialist, with all that has happened to it. */
export interface Handoff {
  roomId: string
  roomName: string
  sittingId: string
  sessionId: string
  /** The page's own id for the request: a repeat is answered with the first. */
  requestId: string
  doctorId: string
  doctorName: string
  /** The participant id. */
  patientId: string
  patientName: string
  /** The last one who claimed it. */
  specialistName: string
  /** Null while it is open to everybody. */
  claim: SpecialistClaim | null
  status: HandoffStatus
  /** When the time of the status runs out. */
  dueAt: number | null
  reopenCount: number
  patientRequested: boolean
  wasDoctorPresent: boolean
  events: readonly HandoffHistoryEvent[]
  outcome: HandoffOutcome
}

export type StoredHandoff = Stored<Handoff>

export const HANDOFFS = recordKind<Handoff>('warm-handoff', ['sittingId', 'status'])

export const isActive = (handoff: Handoff | null): boolean =>
  SPECIALIST_ACTIVE_STATUSES.includes(handoff?.status ?? '')

/** The newest request of the visit that runs in a room. */
export const currentHandoffOf = ({ records }: Platform, { state }: LiveRoom): StoredHandoff | null =>
  state && records.of(HANDOFFS).find({ sittingId: state.sittingId }, { descending: true })

/** The patient and people who came along, but not the doctors and the specialist. */
export function listPatients(platform: Platform, room: LiveRoom): Participant[] {
  const specialistId = currentHandoffOf(platform, room)?.claim?.participantId
  return [...room.participants.values()].filter(
    ({ standing, person }) => !standing && person.participantId !== specialistId,
  )
}

/** Whether this participant is the request's patient, also on another page than the one the doctor has chosen. */
export function isItsPatient(
  { patientId }: StoredHandoff,
  { state }: LiveRoom,
  participantId: string,
): boolean {
  const person = state && personAt(state, participantId)
  return !!person && person === personAt(state, patientId)
}

/** The request on which this participant was called as a specialist. Null if they were not. */
export function requestFor(platform: Platform, room: LiveRoom, participantId: string): StoredHandoff | null {
  const handoff = currentHandoffOf(platform, room)
  return handoff?.claim?.participantId === participantId ? handoff : null
}

export const showHandoff = ({
  id,
  status,
  patientRequested,
  reopenCount,
  claim,
  wasDoctorPresent,
}: StoredHandoff): WarmHandoff => ({
  handoffId: id,
  status,
  notificationPending: false,
  patientRequested,
  reopenCount,
  admitted: claim?.isAdmitted === true,
  doctorLeft: !wasDoctorPresent,
})

/**
 * The token in the mail's link. The id alone is not enough: everybody in the call knows it, and
 * must not claim with it.
 */
export const claimTokenOf = ({ seals }: Platform, id: string): string =>
  `${id}-${seals.fingerprint('handoff', id)}`

export function findHandoffByToken(platform: Platform, token: string): StoredHandoff | null {
  const [id = ''] = token.split('-')
  return digestOf(token) === digestOf(claimTokenOf(platform, id))
    ? platform.records.of(HANDOFFS).get(id)
    : null
}

/** The running request that a specialist has claimed: their credentials open it to nobody else. */
export function findClaimedHandoff(
  platform: Platform,
  credentials: unknown,
  personKeys: readonly PersonKey[],
): (StoredHandoff & { claim: SpecialistClaim }) | null {
  const { handoffId, claimSecret } = recordOf(credentials)
  const handoff = findHandoffByToken(platform, textOf(handoffId))
  const claim = handoff?.claim
  if (!claim || !isActive(handoff) || claim.secretDigest !== digestOf(textOf(claimSecret))) return null
  const isTheirs = claim.personKeys.length === 0 || claim.personKeys.some((key) => personKeys.includes(key))
  return isTheirs ? { ...handoff, claim } : null
}
