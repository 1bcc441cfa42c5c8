import type { Platform } from '../../platform'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { isRehearsal } from './kinds'

/** Tells everybody in a room how its session is called, and whether it is on air. */
export function tellSession(room: LiveRoom, state: RoomState) {
  const { sessionName, sessionType, isLaunchedStream, talkSince } = state
  const { webinarLaunchedAt, webinarEndedAt, lastWebinarEndedAt } = state
  const progress = { webinarLaunchedAt, webinarEndedAt, lastWebinarEndedAt }
  room.tell('meeting-state:session-changed', {
    sessionName,
    sessionType,
    isLaunchedStream,
    talkSince,
    ...progress,
  })
}

/** Notes whether the room's picture goes out, and tells everybody. A planned live stream begins with that. */
export function setLiveStreaming(
  { events, clock }: Platform,
  room: LiveRoom,
  state: RoomState,
  isLiveStreaming: boolean,
) {
  const wasRehearsal = isRehearsal(state)
  state.isLiveStreaming = isLiveStreaming
  if (wasRehearsal !== isRehearsal(state))
    state.onAirSince = wasRehearsal ? Math.max(clock.now(), (state.messages.at(-1)?.serverTs ?? 0) + 1) : null
  if (!wasRehearsal && isRehearsal(state)) state.offAirSince = clock.now()
  if (wasRehearsal && !isRehearsal(state))
    events.announce('room.event-changed', room.ownerId, { roomId: room.id })
  room.tell('meeting-state:livestream-changed', { isLiveStreaming })
}
