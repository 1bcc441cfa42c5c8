/*
 * Works out what a card says about a room: its badge, its activity line, its figures and its guest
 * link. Room records may carry a value under several names, in camel or snake case, so the readers
 * take lists of names in order of preference. A folder-backed room gets a studio link for guests,
 * any other a path made from its slug.
 */
import {
  Briefcase,
  CalendarDays,
  Clock,
  Gavel,
  GraduationCap,
  Mic,
  MessagesSquare,
  Presentation,
  Radio,
  Users,
  Video,
  Wrench,
  type LucideIcon,
} from 'lucide-react'
import { firstField, firstText, numberOf, recordOf } from '@protocol/fields'
import { text, type Translate } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import type { RoomType } from '@/lib/rooms/roomTypes'
import { formatRecentDay } from '@/lib/time/formats'
import {
  getRoomAttendeeCount,
  getRoomName,
  getRoomSlug,
  isFolderBackedRoom,
  isRoomActive,
  type Room,
} from '../room'

/** The icon and the cover's color of each type of room. */
export const ROOM_TYPE_COVERS: Readonly<Record<RoomType, readonly [icon: LucideIcon, color: string]>> = {
  meeting: [Video, '#7c3aed'],
  podcast: [Mic, '#d97706'],
  webinar: [Presentation, '#2563eb'],
  workshop: [Wrench, '#0d9488'],
  event: [CalendarDays, '#c026d3'],
  sales_room: [Briefcase, '#059669'],
  interview: [MessagesSquare, '#4f46e5'],
  auction: [Gavel, '#ca8a04'],
  office_hours: [Clock, '#0284c7'],
  conference: [Users, '#e11d48'],
  live_stream: [Radio, '#0891b2'],
  training: [GraduationCap, '#ea580c'],
}

/** The badge on a room's cover; its label is to be translated. */
export function getRoomStatusBadge(
  room: Room,
  active = isRoomActive(room),
): { label: string; isLive?: boolean } {
  // Lowercased so that "LIVE" and "live" match the same lists below.
  const status = firstText(room, 'currentStatus', 'status', 'meetingStatus').toLowerCase()
  // The order decides: a room whose status is live while a handoff is in progress shows the
  // handoff. The active flag counts only when no earlier case applies, so a draft room reads
  // "Setup needed" even when it is switched on.
  if (room.warmHandoffInUse === true) return { label: text('In use - handoff in progress'), isLive: true }
  if (['live', 'in_progress', 'broadcasting'].includes(status)) return { label: text('Live'), isLive: true }
  if (['draft', 'setup', 'setup_needed'].includes(status)) return { label: text('Setup needed') }
  return { label: active ? text('Ready{#room}') : text('Inactive{#room}') }
}

/**
 * Each row is a sentence followed by the fields that may hold its date. The rows are in order of
 * preference.
 */
const ACTIVITIES = [
  [text('Last launched {date}'), 'lastLaunchedAt', 'last_launched_at', 'lastStartedAt', 'last_started_at'],
  [text('Updated {date}'), 'updatedAt', 'updated_date', 'updated'],
  [text('Created {date}'), 'createdAt', 'created_date', 'created'],
] as const

/** The last thing that happened to a room, with its day. */
export function getRoomActivityLabel(room: Room, t: Translate): string {
  // The first row with a usable date wins, not the latest date. A room launched in March and
  // updated in May still shows the launch.
  for (const [sentence, ...fields] of ACTIVITIES) {
    const date = formatRecentDay(firstText(room, ...fields))
    if (date) return t(sentence, { date })
  }
  return t('No launches yet')
}

/** Sessions held, people who took part in them, people in the room now, and guests who wait. */
export function getRoomFigures(room: Room) {
  const stats = recordOf(room.stats)
  // The fallback applies only to null or undefined, so a 0 returned from stats stands, even if
  // participantCount says 12.
  const participants =
    firstField(stats, 'total_participants', 'totalParticipants') ??
    firstField(room, 'participantCount', 'participant_count')
  return {
    sessions: numberOf(
      firstField(stats, 'total_sessions', 'totalSessions') ?? firstField(room, 'launchCount', 'launch_count'),
    ),
    attendees: numberOf(participants),
    inRoom: getRoomAttendeeCount(room),
    waiting: numberOf(recordOf(firstField(room, 'liveStats', 'live_stats')).waiting),
  }
}

/** The link by which guests come in. */
export const getRoomGuestLink = (room: Room): string =>
  toPublicAppUrl(
    isFolderBackedRoom(room)
      ? buildStudioUrl({ roomId: firstText(room, 'id', '_id'), guest: true, eventName: getRoomName(room) })
      : `/${getRoomSlug(room)}`,
  )
