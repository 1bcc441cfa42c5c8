import { nameRunningRecording } from '../../workspace/recordings/capture/recordingLife'
import type { LivePlatform } from '../live'
import { changeCompany, nameFor } from '../people/companies'
import { isOfOtherAppointment, personAt, type PersonId } from '../people/recognise'
import { beginNextTalk } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'
import { callNewCompany } from '../session/sessionName'
import type { RoomCaller } from '../socket/roomCaller'
import { clearForNextGuest } from '../stage/clearForNextGuest'
import {
  goOnWithout,
  haveComeTogether,
  joinsCompanyOf,
  noteVisit,
  shutOutFormerPatients,
} from './currentVisit'
import { followAppointment } from './followAppointment'
import { listPatients } from './handoffs'

/** Begins the next patient's visit, and removes from the room what names the patient before. */
export function beginNextVisit(live: LivePlatform, room: LiveRoom, patient: Participant) {
  const { platform } = live
  if (!room.state) return
  live.nextPatientCame.emit(room, patient)
  beginNextTalk(live, room, room.state)
  shutOutFormerPatients(platform, room, room.state, room.state.currentVisit?.people)
  followAppointment(live, room, patient)
  clearForNextGuest(live, room)
  room.tell('telehealth:handoff-changed', undefined)
}

/**
 * A patient who has lost the connection, for example by locking the phone, finds the drawings for
 * them again if they are back by then.
 */
const OUT_FOR_A_MOMENT_MS = 2 * 60_000

/**
 * Finds the people who stay after a patient has gone, if one of them came later. That may be the next
 * patient, who was let in while the one before said goodbye, and comes first here. If it is a relative,
 * they only lose what was shown and drawn.
 */
function findPatientsAfter({ platform }: LivePlatform, room: LiveRoom, gone: PersonId): Participant[] {
  const { state } = room
  const known = state?.currentVisit?.people ?? []
  if (!state || !known.includes(gone)) return []
  const personOf = ({ person }: Participant) => personAt(state, person.participantId)
  const cameAt = (person: PersonId) => state.attendance[person]?.stays[0]?.from.id ?? ''
  const staying = listPatients(platform, room)
  // The patient has only closed one of their pages.
  if (staying.some((one) => personOf(one) === gone)) return []
  const isLater = (person: PersonId) =>
    person !== known[0] &&
    cameAt(person) > cameAt(gone) &&
    !haveComeTogether(state, person, gone) &&
    !joinsCompanyOf(state, person, { gone, staying: staying.map(personOf) })
  const next = staying.find((one) => isLater(personOf(one)))
  return next ? [next, ...staying.filter((one) => one !== next)] : []
}

/**
 * Whether somebody who has gone was there for the visit before, and had only stayed until the present
 * patient came. They may have said goodbye for long.
 */
function isOfFormerVisit({ platform }: LivePlatform, room: LiveRoom, gone: PersonId): boolean {
  const { state } = room
  const { since = 0, people = [] } = state?.currentVisit ?? {}
  const [patient = ''] = people
  const present = listPatients(platform, room).map(
    ({ person }) => state && personAt(state, person.participantId),
  )
  if (!state || !people.includes(gone) || present.includes(gone) || !present.includes(patient)) return false
  const cameAt = (person: PersonId) => state.attendance[person]?.stays.at(-1)?.from.at ?? 0
  const hasStayed = cameAt(gone) < Math.min(since, cameAt(patient))
  return hasStayed && !haveComeTogether(state, patient, gone)
}

/**
 * The next patient was let in too early, and has left the one before with the doctor. Whether that one is
 * recorded is up to their own appointment again.
 */
function returnToFormer({ live, room, state }: Pick<RoomCaller, 'live' | 'room' | 'state'>, gone: PersonId) {
  const { attendance, currentVisit = {} } = state
  const staying = listPatients(live.platform, room)
  const isOfVisit = (person: PersonId) => !isOfOtherAppointment(attendance[person] ?? {}, currentVisit)
  const goesOn = staying.some(({ person }) => isOfVisit(personAt(state, person.participantId)))
  const [patient] = staying
  if (patient && isOfVisit(gone) && !goesOn) followAppointment(live, room, patient)
}

/** How a visit was called when somebody went. What a doctor has called it since is meant for those who stay. */
function nameUntil(state: RoomState, gone: PersonId): string {
  const { [gone]: known } = state.attendance
  return known?.calledThen ?? nameFor(state)
}

/** A recording that shows the patient who has gone is called after their visit. */
function nameRecordingOf({ platform }: LivePlatform, room: LiveRoom, state: RoomState, gone: PersonId) {
  const { startedAt } = state.recording
  const leftAt = state.attendance[gone]?.stays.at(-1)?.to?.at ?? 0
  const name = nameUntil(state, gone)
  if (startedAt && startedAt < leftAt && name !== nameFor(state)) nameRunningRecording(platform, room, name)
}

/** Ends the visit of a patient who has gone, unless they are back by now. */
function endVisit(live: LivePlatform, room: LiveRoom, gone: PersonId) {
  const { state } = room
  if (state?.currentVisit && isOfFormerVisit(live, room, gone)) {
    const people = state.currentVisit.people.filter((one) => one !== gone)
    noteVisit(live.platform, room, state, { ...state.currentVisit, people })
    shutOutFormerPatients(live.platform, room, state, people)
    return room.changed()
  }
  const staying = findPatientsAfter(live, room, gone)
  const [next] = staying
  if (!state) return
  if (!next) return returnToFormer({ live, room, state }, gone)
  const [name, nameBefore] = [nameFor(state), nameUntil(state, gone)]
  changeCompany(state, { name: nameBefore })
  goOnWithout(live, room, state, gone, staying)
  beginNextVisit(live, room, next)
  callNewCompany(live, room, state, state.nextName ?? (name === nameBefore ? undefined : name))
}

function endVisitLater(live: LivePlatform, room: LiveRoom, gone: PersonId) {
  const { state } = room
  live.platform.clock.after(OUT_FOR_A_MOMENT_MS, () => room.state === state && endVisit(live, room, gone))
}

/**
 * A patient has gone. The visit ends if somebody is still there who came after them: it may be the
 * next patient.
 */
export function endVisitOf(
  live: LivePlatform,
  room: LiveRoom,
  { person, standing }: Participant,
  isLost: boolean,
) {
  const { state } = room
  if (standing || !state?.currentVisit || !room.isForPatients()) return undefined
  const gone = personAt(state, person.participantId)
  const isOfFormer = isOfFormerVisit(live, room, gone)
  const next = isLost && !isOfFormer ? findPatientsAfter(live, room, gone)[0] : undefined
  if (!next && !isOfFormer) return endVisit(live, room, gone)
  // Tells the recording at once: from now on it may show the next patient.
  if (next) {
    nameRecordingOf(live, room, state, gone)
    live.nextPatientCame.emit(room, next)
  }
  const { lost = [] } = state.currentVisit
  state.currentVisit = { ...state.currentVisit, lost: [...lost, gone] }
  endVisitLater(live, room, gone)
}

/** After a restart. Otherwise the next patient would stay in the visit of the one before. */
export function endLostVisits(live: LivePlatform, room: LiveRoom) {
  for (const gone of room.state?.currentVisit?.lost ?? []) endVisitLater(live, room, gone)
}
