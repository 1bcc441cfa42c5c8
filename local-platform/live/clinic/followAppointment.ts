import type { HostControls } from '@protocol/room/records'
import { appointmentIdOf, type EventRecord, findAppointment, sessionsIn } from '../../events/eventRecords'
import type { Platform } from '../../platform'
import { recordsByItself } from '../../workspace/presets/presetRecord'
import type { LivePlatform } from '../live'
import { changeCompany, companyIn } from '../people/companies'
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
  // The doctor may have stopped the recording of the patient before.
  const beginsAnew = own !== null && isAsked === true
  if (isRecordedByHand || !(hasChanged || beginsAnew)) return
  const recordsSince = nextMoment(live, state)
  changeRunning(live, (one) => one === room, { recordsByItself: isAsked, recordsSince })
  if (!recordsByItself(platform.records, record, { recordsByItself: isAsked }))
    live.unrecordedPatientCame.emit(room, patient)
}

/**
 * What the event that a room holds may switch there now. Whether a patient is recorded is up to the appointment for which they
 * are here, also when a doctor opens or changes another one.
 */
export function controlsForPresent(
  platform: Platform,
  room: LiveRoom,
  ofEvent: Partial<HostControls>,
): Partial<HostControls> {
  const { state } = room
  const company = state && companyIn(state)
  const isWithPatient = company === state?.currentVisit && listPatients(platform, room).length > 0
  const { recordsByItself: _, ...others } = ofEvent
  return company && isWithPatient && company.eventId !== state.eventId ? others : ofEvent
}
