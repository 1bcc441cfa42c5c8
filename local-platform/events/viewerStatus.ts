import { liveOf } from '../live/live'
import type { Platform } from '../platform'
import { broadcastStatusOf } from './admission/findAskedEvent'
import { isSessionOf, sessionsIn } from './eventRecords'
import { findEventState } from './publicEvent'

/**
 * Whether there is anything to watch, for pages that wait outside. Another event than theirs may be
 * running.
 */
export function findViewerStatus(platform: Platform, roomName: string, webinarId: string) {
  const { room, record } = liveOf(platform).rooms.find(roomName) ?? {}
  // A patient's visit has no audience.
  if (!room || record?.kind === 'visit') return { status: 'unknown', webinarId: null }
  const asked = webinarId ? sessionsIn(platform).get(webinarId) : null
  const event = asked && isSessionOf(platform, asked, room.id) ? asked : null
  const status = broadcastStatusOf(platform, room, event)
  const isOver =
    status === 'waiting' && event !== null && findEventState(platform, event.id)?.status === 'ended'
  return { status: isOver ? 'ended' : status, webinarId: event?.id ?? room.state?.eventId ?? null }
}
