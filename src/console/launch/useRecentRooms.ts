/*
 * Derives a short list of recently launched rooms from all rooms, newest first, and gives each a
 * title, a host and a launch path for display. Nothing is stored here: the order rests on the
 * launch times in the room records.
 */
import { firstText } from '@protocol/fields'
import {
  buildRoomLaunchPath,
  getRoomKey,
  getRoomName,
  isClosedToViewer,
  isRoomActive,
  isRoomLive,
  type Room,
} from '@/dashboard/rooms/room'
import { invitingHostOf } from '@/dashboard/sessions/sessionRecord'
import { useTranslation } from '@/lib/language/translate'
import { roomTypeOfRecord } from '@/lib/rooms/roomTypes'
import { useConsoleAccess } from '../access/WorkspaceProvider'
import { useAllRooms } from '../data/rooms'

const MAX_RECENT_ROOMS = 6

export interface RecentRoom {
  id: string
  title: string
  slug: string
  /** Whose room it is, if somebody of another workspace has invited the user to it. */
  host: string
  type: string
  isLive: boolean
  path: string
}

/**
 * A missing or unreadable time becomes 0, which the hook treats as never launched.
 */
const launchedMs = (room: Room): number =>
  Date.parse(firstText(room, 'lastLaunchedAt', 'last_launched_at', 'lastStartedAt', 'last_started_at')) || 0

/** The rooms that were launched last, for somebody who may launch. */
export function useRecentRooms(): RecentRoom[] {
  const t = useTranslation()
  const { canLaunch, canAccessRoom } = useConsoleAccess()
  // All checks run before the cut, so a closed or inactive room does not use up one of the six
  // places. Without canLaunch the list is empty.
  return useAllRooms()
    .rooms.filter((room) => canLaunch && launchedMs(room) > 0 && isRoomActive(room))
    .filter((room) => canAccessRoom(room) && !isClosedToViewer(room))
    .toSorted((one, other) => launchedMs(other) - launchedMs(one))
    .slice(0, MAX_RECENT_ROOMS)
    .map((room) => ({
      id: getRoomKey(room),
      title: getRoomName(room, t('Untitled Room')),
      slug: firstText(room, 'slug'),
      host: invitingHostOf(room),
      type: roomTypeOfRecord(room),
      isLive: isRoomLive(room),
      path: buildRoomLaunchPath({ room, roomType: roomTypeOfRecord(room) }),
    }))
}
