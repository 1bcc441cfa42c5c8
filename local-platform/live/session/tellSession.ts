import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'

/** Tells everybody in a room how its session is called, and whether it is on air. */
export function tellSession(room: LiveRoom, state: RoomState) {
  const { sessionName, sessionType, webinarLaunchedAt, webinarEndedAt, lastWebinarEndedAt } = state
  const session = { sessionName, sessionType, webinarLaunchedAt, webinarEndedAt, lastWebinarEndedAt }
  room.tell('meeting-state:session-changed', session)
}
