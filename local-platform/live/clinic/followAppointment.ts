import type { HostControls } from '@protocol/room/records'
import { appointmentIdOf, type EventRecord, findAppointment, sessionsIn } from '../../events/eventRecords'
import type { Platform } from '../../platform'
import { recordsByItself } from '../../workspace/presets/presetRecord'
import type { LivePlatform } from '../live'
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
  const appointment = own ?? findUnseenAppointment(platform, state)
  const wasAsked = state.hostControls.recordsByItself === true
  const isRecordedByHand = state.recording.isRecording && !wasAsked
  const { recordsByItself: isAsked } = live.controlsOfEvent(appointment?.id ?? '')
  const hasChanged = wasAsked !== (isAsked === true)
  // The doctor may have stopped the recording of the patient before.
  const beginsAnew = own !== null && isAsked === true
  if (isRecordedByHand || !(hasChanged || beginsAnew)) return
  const recordsSince = nextMoment(live, state)
  changeRunning(live, (one) => one === room, { recordsByItself: isAsked, recordsSince })
  if (!recordsByItself(platform.records, record, { recordsByItself: isAsked }))
    live.unrecordedPatientCame.emit(room, patient)
}

/** Whether a patient is there, or has their place kept, who came for another appointment than the one that the room holds. */
const isSeenForOther = (platform: Platform, room: LiveRoom): boolean =>
  listPatients(platform, room).some(({ person }) => {
    const { appointmentId } = (room.state && attendanceOf(room.state, person.participantId)) ?? {}
    const appointment = findAppointment(platform, appointmentId)
    return appointment !== null && appointment.id !== room.state?.eventId
  })

/**
 * What the event that a room holds may switch there now. Whether a patient is recorded is up to their own appointment,
 * also when a doctor opens or changes the next one's.
 */
export function controlsForPresent(
  platform: Platform,
  room: LiveRoom,
  ofEvent: Partial<HostControls>,
): Partial<HostControls> {
  const { recordsByItself: _, ...others } = ofEvent
  return isSeenForOther(platform, room) ? others : ofEvent
}
