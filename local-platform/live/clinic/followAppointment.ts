import { findAppointment } from '../../events/eventRecords'
import type { Platform } from '../../platform'
import { recordsByItself } from '../../workspace/presets/presetRecord'
import type { LivePlatform } from '../live'
import { changeRunning } from '../people/controlHandlers'
import { attendanceOf } from '../people/recognise'
import { nextMoment } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'
import { listPatients } from './handoffs'

/**
 * Whether a visit is recorded automatically is up to its patient's own appointment. The doctor may have opened the room
 * for another one. What a doctor records by hand goes on from patient to patient.
 */
export function followAppointment(live: LivePlatform, room: LiveRoom, patient: Participant) {
  const { platform, rooms } = live
  const { state } = room
  const record = rooms.find(room.id)?.record
  const { appointmentId } = (state && attendanceOf(state, patient.person.participantId)) ?? {}
  const appointment = findAppointment(platform, appointmentId)
  if (!state || !record || !appointment) return
  const wasAsked = state.hostControls.recordsByItself === true
  const isRecordedByHand = state.recording.isRecording && !wasAsked
  const { recordsByItself: isAsked } = live.controlsOfEvent(appointment.id)
  if (isRecordedByHand || (!wasAsked && !isAsked)) return
  const recordsSince = nextMoment(live, state)
  changeRunning(live, (one) => one === room, { recordsByItself: isAsked, recordsSince })
  if (!recordsByItself(platform.records, record, { recordsByItself: isAsked }))
    live.unrecordedPatientCame.emit(room, patient)
}

/** Whether a patient is there, or has their place kept, who came for another appointment than the one that the room holds. */
export const isSeenForOther = (platform: Platform, room: LiveRoom, state: RoomState): boolean =>
  listPatients(platform, room).some(({ person }) => {
    const { appointmentId } = attendanceOf(state, person.participantId) ?? {}
    const appointment = findAppointment(platform, appointmentId)
    return appointment !== null && appointment.id !== state.eventId
  })
