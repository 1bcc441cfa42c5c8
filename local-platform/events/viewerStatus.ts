import type { Platform } from '../platform'
import { liveOf } from '../live/live'
import { isRehearsal, type RoomState } from '../live/rooms/roomState'
import { isSessionOf, sessionsIn } from './eventRecords'
import { findEventState } from './publicEvent'

type Status = 'live' | 'waiting' | 'ended' | 'unknown'

function statusOfSession(state: RoomState): Status {
  if (!isRehearsal(state)) return 'live'
  return state.webinarEndedAt ? 'ended' : 'waiting'
}

/** Whether there is anything to watch, for pages that wait outside. The event they wait for may not be the one that runs. */
export function findViewerStatus(platform: Platform, roomName: string, webinarId: string) {
  const { room, record } = liveOf(platform).rooms.find(roomName) ?? {}
  // A patient's visit has no audience.
  if (!room || record?.kind === 'visit') return { status: 'unknown', webinarId: null }
  const { state } = room
  const asked = webinarId ? sessionsIn(platform).get(webinarId) : null
  const event = asked && isSessionOf(platform, asked, room.id) ? asked : null
  const isOther = event !== null && !!state?.eventId && state.eventId !== event.id
  if (state && !isOther)
    return { status: statusOfSession(state), webinarId: state.eventId ?? event?.id ?? null }
  const isOver = event !== null && findEventState(platform, event.id)?.status === 'ended'
  return { status: isOver ? 'ended' : 'waiting', webinarId: event?.id ?? null }
}
