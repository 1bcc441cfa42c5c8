import type { HandoffHistoryEvent } from '@protocol/clinic'
import { SPECIALIST_ACTIVE_STATUSES } from '@/lib/studio/specialistRequest'
import { letter } from '../../ground/letters'
import { oneOf } from '../../ground/storage/conditions'
import { handoffSenderOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { handoffEmailOf } from '../../workspace/account/handoffEmail'
import { keepSession } from '../../workspace/history/savedSessions'
import type { LivePlatform } from '../live'
import { changeHost } from '../people/changeHost'
import { type PersonKey, personKeysOf } from '../people/personKey'
import { attendanceOf, fits, isPutOut } from '../people/recognise'
import type { LiveRoom } from '../rooms/liveRoom'
import { applyRole } from '../rooms/roles'
import { endMeeting } from '../session/endMeeting'
import { personOfGuest } from '../waiting-room/guestProofs'
import { admitGuest } from '../waiting-room/reviewWaitingRoom'
import type { WaitingEntry } from '../waiting-room/waitingRoom'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { visitStartOf } from './currentVisit'
import {
  type HandoffStep,
  nextHandoffStep,
  outcomeOf,
  STATUS_LIMITS_MS,
  type Whereabouts,
} from './handoffLife'
import {
  claimTokenOf,
  currentHandoffOf,
  type Handoff,
  HANDOFFS,
  isActive,
  isItsPatient,
  listPatients,
  type StoredHandoff,
} from './handoffs'
import { listWaitingSpecialists, unseatSpecialist } from './specialistSeat'
import { isDoctorPresent } from './visitDoor'

type EventDetails = Pick<HandoffHistoryEvent, 'type' | 'actorName' | 'reason'>

/** Events that name the specialist. */
const OF_SPECIALIST = /claim|admission|joined|connected|specialist|reopened$|^patient_choice$/

/** Writes an event into a request's history, with what it changes, and tells the room. */
function noteEvent(
  live: LivePlatform,
  { id }: StoredHandoff,
  event: EventDetails,
  changes: Partial<Handoff> = {},
): StoredHandoff {
  const { records, clock } = live.platform
  const before = { ...records.of(HANDOFFS).need(id), ...changes }
  const specialistName = OF_SPECIALIST.test(event.type) ? before.specialistName : undefined
  const events = [...before.events, { ...event, specialistName, at: clock.isoNow() }]
  const handoff = records
    .of(HANDOFFS)
    .update(id, { ...changes, events, outcome: outcomeOf(before.status, events) })
  keepSession(live.platform, handoff, { handoffOutcome: handoff.outcome })
  live.rooms.byId(handoff.roomId)?.tell('telehealth:handoff-changed', undefined)
  return handoff
}

/** Mails the link by which a specialist claims the call. It names no patient: many people read that mailbox. */
export function notifySpecialists(live: LivePlatform, handoff: StoredHandoff): StoredHandoff {
  const { platform } = live
  const ownerId = handoff.ownerId ?? ''
  platform.outbox.send(
    letter({
      to: handoffEmailOf(platform, ownerId).email,
      ...handoffSenderOf(platform, ownerId),
      subject: `${handoff.doctorName} is asking for a specialist`,
      lines: ['The first to claim the call joins it. The request is open for one minute.'],
      facts: [['Clinic Room', handoff.roomName]],
      links: [
        {
          label: 'Claim this call',
          address: `${platform.origin}/handoff/claim/${claimTokenOf(platform, handoff.id)}`,
        },
      ],
    }),
  )
  return noteEvent(live, handoff, {
    type: handoff.reopenCount > 0 ? 'reopened_notification_sent' : 'notification_sent',
  })
}

/** The specialist runs the visit beside the doctor, and alone once the doctor has left. */
function promote(room: LiveRoom, participantId = '') {
  const { state } = room
  const participant = room.participantOf(participantId)
  if (!state || !participant) return
  if (!state.cohostIds.includes(participantId)) state.cohostIds.push(participantId)
  if (!room.participantOf(state.hostId)) changeHost(room, participant)
  applyRole(state, participant)
  room.subscribe(participant)
  for (const everybody of room.participants.values()) room.sendRoster(everybody)
  room.changed()
}

/** Moves a request into a status, and does what belongs to that. */
export function takeStep(
  live: LivePlatform,
  before: StoredHandoff,
  [status, type]: HandoffStep,
  { details, changes }: { details?: Omit<EventDetails, 'type'>; changes?: Partial<Handoff> } = {},
): StoredHandoff {
  const limitMs = STATUS_LIMITS_MS[status]
  const isReopened = status === 'pending'
  const losesClaim = isReopened || !SPECIALIST_ACTIVE_STATUSES.includes(status)
  const handoff = noteEvent(
    live,
    before,
    { ...details, type },
    {
      status,
      dueAt: limitMs ? live.platform.clock.now() + limitMs : null,
      reopenCount: before.reopenCount + Number(isReopened),
      ...(losesClaim && { claim: null }),
      ...changes,
    },
  )
  reviewWhenDue(live, handoff)
  const room = live.rooms.byId(handoff.roomId)
  if (room?.state?.sittingId !== handoff.sittingId) return handoff
  if (losesClaim && before.claim) unseatSpecialist(live, room, before.claim)
  // The doctor may have taken the controls from them before their connection broke.
  const keepsRole = before.status === 'reconnecting' && isDoctorPresent(room)
  if (status === 'hosting' && !keepsRole) promote(room, handoff.claim?.participantId)
  // Nobody is left who looks after the patient.
  if (status === 'ended' && !isDoctorPresent(room)) endMeeting(live, room, { endedBy: null })
  return isReopened ? notifySpecialists(live, handoff) : handoff
}

function whereIs(room: LiveRoom, { claim, status }: Handoff): Whereabouts {
  const participantId = claim?.participantId ?? ''
  if (room.participantOf(participantId)?.socket) return 'inside'
  const entry = listWaitingSpecialists(room).at(-1)
  if (entry && !entry.decision) return 'lobby'
  if (entry?.decision) return entry.decision.admitted ? 'admitted' : 'denied'
  if (status === 'waiting') return 'outside'
  if (room.state?.removals.some((removal) => removal.participantId === participantId)) return 'removed'
  return room.state?.admittedIds.includes(participantId) ? 'away' : 'left'
}

/** Whether somebody is one of the visit’s people, whom the doctor has not put out, or has let in again since. */
function mayComeBack(
  { state }: LiveRoom,
  { guest: { odName: name }, appointmentId, invitee }: WaitingEntry,
  personKeys: readonly PersonKey[],
): boolean {
  const newcomer = { personKeys, name, appointmentId, invitee }
  const known = state?.currentVisit?.people.flatMap((person) => state.attendance[person] ?? []) ?? []
  return known.some((one) => state !== null && !isPutOut(state, one) && fits(one, newcomer, true))
}

/** Lets the patient back in on another page while no doctor is there to do it. */
function letPatientBackIn(live: LivePlatform, room: LiveRoom) {
  for (const entry of waitingRoomOf(room).entries.values()) {
    const { guest, decision, proofs } = entry
    const personKeys = personKeysOf(personOfGuest(live.platform, guest.odId, proofs))
    if (decision || !mayComeBack(room, entry, personKeys)) continue
    admitGuest(live, room, entry)
    waitingRoomOf(room).changed()
  }
}

const isPatientPresent = ({ platform }: LivePlatform, room: LiveRoom, handoff: StoredHandoff): boolean =>
  listPatients(platform, room).some(({ person }) => isItsPatient(handoff, room, person.participantId))

/**
 * Whether the doctor has begun to see another patient, and the specialist had lost their connection
 * by then.
 */
function wasLostBeforeNext(room: LiveRoom, { claim, createdAt }: StoredHandoff): boolean {
  const nextSince = visitStartOf(room)
  const specialist = room.state && attendanceOf(room.state, claim?.participantId ?? '')
  const lostAt = specialist?.stays.at(-1)?.to?.at ?? Infinity
  return nextSince > Date.parse(createdAt) && lostAt < nextSince
}

/** Moves a room's request on when people have come or gone, or its time has run out. */
function review(live: LivePlatform, room: LiveRoom) {
  const handoff = currentHandoffOf(live.platform, room)
  if (!handoff || !isActive(handoff)) return
  const { claim, dueAt, status, doctorName } = handoff
  const isPatientHere = isPatientPresent(live, room, handoff)
  const facts = {
    specialist: whereIs(room, handoff),
    isDoctorPresent: isDoctorPresent(room),
    isPatientPresent: isPatientHere,
    isVisitOver: !isPatientHere && wasLostBeforeNext(room, handoff),
    isDue: dueAt !== null && dueAt <= live.platform.clock.now(),
  }
  if (facts.isDoctorPresent !== handoff.wasDoctorPresent) {
    const changes = { wasDoctorPresent: facts.isDoctorPresent }
    if (facts.isDoctorPresent) live.platform.records.of(HANDOFFS).update(handoff.id, changes)
    else noteEvent(live, handoff, { type: 'doctor_left', actorName: doctorName }, changes)
  }
  const entry = listWaitingSpecialists(room).at(-1)
  if (entry && facts.specialist === 'lobby' && !facts.isDoctorPresent) {
    admitGuest(live, room, entry)
    waitingRoomOf(room).changed()
  }
  if (!facts.isDoctorPresent) letPatientBackIn(live, room)
  if (claim && !claim.isAdmitted && ['admitted', 'inside'].includes(facts.specialist)) {
    // They may have waited long for the doctor. From now on, they get the full time to come in.
    const changes = {
      claim: { ...claim, isAdmitted: true },
      dueAt: live.platform.clock.now() + (STATUS_LIMITS_MS[status] ?? 0),
    }
    reviewWhenDue(live, noteEvent(live, handoff, { type: 'admission_granted' }, changes))
    facts.isDue = false
  }
  const step = nextHandoffStep(status, facts)
  if (step) takeStep(live, handoff, step)
}

export function reviewWhenDue(live: LivePlatform, { roomId, dueAt }: Handoff) {
  const { clock } = live.platform
  if (dueAt === null) return
  clock.after(dueAt - clock.now(), () => {
    const room = live.rooms.byId(roomId)
    if (room) review(live, room)
  })
}

const listActive = ({ records }: Platform) =>
  records.of(HANDOFFS).list({ status: oneOf(SPECIALIST_ACTIVE_STATUSES) })

/** Lets requests follow their visits: people who come and go, time that runs out, and the end of the call. */
export function followVisits(live: LivePlatform) {
  const { platform } = live
  // Runs afterwards, because the code that moves the people is not done with them yet.
  live.peopleChanged.subscribe((room) => platform.clock.after(0, () => review(live, room)))
  platform.events.on('room.ended', ({ data }) => {
    for (const handoff of listActive(platform).filter(({ roomId }) => roomId === data.roomId))
      takeStep(live, handoff, ['ended', 'ended'])
  })
  for (const handoff of listActive(platform)) reviewWhenDue(live, handoff)
}
