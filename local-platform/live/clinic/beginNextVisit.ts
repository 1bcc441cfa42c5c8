import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { tellSession } from '../session/tellSession'
import { clearForNextGuest } from '../stage/clearForNextGuest'
import { findPatientAfter, goOnWithout, shutOutFormerPatients } from './currentVisit'

/** A session is called after the appointment by whose link the doctor came: other patients don't read whose it is. */
export function callAfterRoom({ rooms }: LivePlatform, room: LiveRoom) {
  const record = rooms.find(room.id)?.record
  if (!room.state || !record) return
  room.state.sessionName = record.name
  tellSession(room, room.state)
}

/** The doctor sees the next patient: nothing that everybody in the room is shown names the one before. */
export function beginNextVisit(live: LivePlatform, room: LiveRoom, patient: Participant) {
  const { platform } = live
  if (!room.state) return
  live.nextPatientCame.emit(room, patient)
  shutOutFormerPatients(platform, room, room.state)
  callAfterRoom(live, room)
  clearForNextGuest(live, room)
}

/** One of a couple may have locked the phone for a minute, and finds what was drawn for them. */
const OUT_FOR_A_MOMENT_MS = 2 * 60_000

/** A patient has gone. The visit goes on with those who came along, and ends before those who came after. */
export function endVisitOf(live: LivePlatform, room: LiveRoom, gone: Participant, isLost: boolean) {
  const { platform } = live
  const { state } = room
  const end = () => {
    const next = state && room.state === state && findPatientAfter(platform, room, gone)
    if (!next) return
    goOnWithout(platform, room, state, gone, next)
    beginNextVisit(live, room, next)
  }
  const next = isLost && findPatientAfter(platform, room, gone)
  if (!next) return end()
  // What is recorded from now on may be the next patient's.
  live.nextPatientCame.emit(room, next)
  platform.clock.after(OUT_FOR_A_MOMENT_MS, end)
}
