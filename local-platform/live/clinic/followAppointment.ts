import type { HostControls } from '@protocol/room/records'
import { appointmentIdOf, type EventRecord, findAppointment, sessionsIn } from '../../events/eventRecords'
import type { Platform } from '../../platform'
import { recordsByItself } from '../../workspace/presets/presetRecord'
import type { LivePlatform } from '../live'
import { changeCompany, companyIn, companySince } from '../people/companies'
import { changeRunning } from '../people/controlHandlers'
import { attendanceOf } from '../people/recognise'
import type { RoomAttendance } from '../people/stays'
import { nextMoment } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'
import { listPatients } from './handoffs'

/** The appointment by which the doctor has opened the room, unless its patient has been there. */
function findUnseenAppointment(platform: Platform, { eventId, attendance }: RoomState): EventRecord | null {
  const opened = sessionsIn(platform).get(eventId ?? '')
  const isOfOpened = ({ appointmentId }: RoomAttendance) =>
    opened !== null && appointmentId === appointmentIdOf(opened)
  return Object.values(attendance).some(isOfOpened) ? null : opened
}

/**
 * Whether a visit is recorded automatically is up to its patient's own appointment. The doctor may have opened the room
 * for another one. Somebody without an appointment isn't recorded because the patient before was. What a doctor records
 * by hand goes on from patient to patient.
 */
export function followAppointment(live: LivePlatform, room: LiveRoom, patient: Participant) {
  const { platform, rooms } = live
  const { state } = room
  const record = rooms.find(room.id)?.record
  const { appointmentId } = (state && attendanceOf(state, patient.person.participantId)) ?? {}
  if (!state || !record) return
  const own = findAppointment(platform, appointmentId)
  const { id: eventId = null } = own ?? findUnseenAppointment(platform, state) ?? {}
  changeCompany(state, { eventId })
  const wasAsked = state.hostControls.recordsByItself === true
  const isRecordedByHand = state.recording.isRecording && !wasAsked
  const { recordsByItself: isAsked } = live.controlsOfEvent(eventId ?? '')
  const hasChanged = wasAsked !== (isAsked === true)
  // The doctor may have stopped the recording of the patient before. For the first one, it was this one's.
  const beginsAnew = own !== null && isAsked === true && companySince(room) > 0
  if (isRecordedByHand || !(hasChanged || beginsAnew)) return
  const recordsSince = nextMoment(live, state)
  changeRunning(live, (one) => one === room, { recordsByItself: isAsked, recordsSince })
  if (!recordsByItself(platform.records, record, { recordsByItself: isAsked }))
    live.visitIsUnrecorded.emit(room, patient)
}

/** Whether patients are here for an appointment. It may have been given to another one since. */
function areHereFor(platform: Platform, state: RoomState, patients: readonly Participant[], eventId: string) {
  const ids = patients.flatMap(({ person }) => attendanceOf(state, person.participantId)?.appointmentId ?? [])
  const isTheirs = ids.length === 0 || ids.some((id) => findAppointment(platform, id)?.id === eventId)
  return isTheirs && companyIn(state)?.eventId === eventId
}

/**
 * What an event may switch in a running room, which mostly holds it. Whether a patient is recorded is up to the
 * appointment for which they are here, whichever one a doctor has opened.
 */
export function controlsForPresent(
  platform: Platform,
  room: LiveRoom,
  eventId: string,
  ofEvent: Partial<HostControls>,
): Partial<HostControls> {
  const { state } = room
  if (!state) return {}
  const isVisit = state.currentVisit !== undefined && companyIn(state) === state.currentVisit
  const patients = isVisit ? listPatients(platform, room) : []
  const isHeld = eventId === (state.eventId ?? '')
  const mayRecord = patients.length > 0 ? areHereFor(platform, state, patients, eventId) : isHeld
  const { recordsByItself, ...others } = ofEvent
  return {
    ...(isHeld && others),
    ...(mayRecord && recordsByItself !== undefined && { recordsByItself }),
    ...(mayRecord && recordsByItself && { recordingOff: false }),
  }
}

/** Switches in a running room what a colleague has changed in an event. */
export function followChangedEvent(
  live: LivePlatform,
  room: LiveRoom,
  eventId: string,
  changed: Partial<HostControls>,
) {
  const { platform, rooms } = live
  const changes = controlsForPresent(platform, room, eventId, changed)
  if (Object.keys(changes).length === 0) return
  changeRunning(live, (one) => one === room, changes)
  const record = rooms.find(room.id)?.record
  const isSwitchedOff =
    changes.recordsByItself === false && !!record && !recordsByItself(platform.records, record, changes)
  // In other rooms, a host stops the recording.
  if (isSwitchedOff && room.isForPatients()) live.visitIsUnrecorded.emit(room)
}
