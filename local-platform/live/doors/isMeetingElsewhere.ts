import { hasLeftRoom, sessionsIn } from '../../events/eventRecords'
import type { Stored } from '../../ground/storage/records'
import type { Room } from '../../workspace/rooms/roomRecord'
import type { LivePlatform } from '../live'

/**
 * Whether the event of a personal link was moved to another room. False while a call without an
 * event runs in the earlier one: its host may have opened that by mistake, and the guests find them
 * there.
 */
export function isMeetingElsewhere(
  { platform, rooms }: LivePlatform,
  record: Stored<Room>,
  eventId: string,
): boolean {
  const event = record.kind === 'visit' ? null : sessionsIn(platform).get(eventId)
  const state = rooms.find(record.id)?.room.state
  const isPlainCall = !!state && !state.eventId
  return event !== null && !isPlainCall && hasLeftRoom(platform, event, record.id)
}
