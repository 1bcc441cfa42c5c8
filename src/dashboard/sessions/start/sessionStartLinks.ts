import { MINUTE_MS } from '@protocol/durations'
import { firstText } from '@protocol/fields'
import { normalizeSessionTypeKey } from '@protocol/roles'
import type { Room } from '@/dashboard/rooms/room'
import { text } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'
import { getPublicAppOrigin } from '@/lib/links/publicAppUrl'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import type { User } from '@/lib/session/user'
import { serverNow } from '@/lib/time/serverNow'
import { sessionDurationMs } from '../series/seriesRule'
import {
  getScheduledSessionId,
  parseSessionDate,
  registrationPathOf,
  scheduledSessionType,
  studioSessionType,
  type SessionRecord,
} from '../sessionRecord'
import { findSessionRoom, LINK_BASE, primarySessionRoomId, roomLinkParts } from '../sessionRooms'
import { sessionStartAccess, type StartAccess } from './sessionStartAccess'

/** A room that opened earlier than this before an occurrence doesn't hold it. */
const EARLIEST_START_MS = 120 * MINUTE_MS
const CANCELLED = ['cancelled', 'canceled']
const OVER = ['completed', 'ended', 'missed', ...CANCELLED]
const ABSOLUTE = /^https?:\/\//i

const SCHEDULE_FIELDS = [
  ['scheduled_start', 'scheduledStartTime', 'scheduled_start_time'],
  ['scheduled_end', 'scheduledEndTime', 'scheduled_end_time'],
  ['meeting_link', 'meetingLink', 'registration_link', 'registrationLink'],
  ['room_id', 'associatedRoomId', 'associated_room_id'],
].flat()

/** Whether the entry is a scheduled session; one without any such field is a room. */
const hasScheduleFields = (entry: SessionRecord): boolean => SCHEDULE_FIELDS.some((field) => entry[field])

const sessionDisplayTitle = (entry: SessionRecord): string =>
  firstText(entry, 'title', 'roomName', 'name') || text('Untitled session')

/**
 * The id of the scheduled session that starts if the room is opened now; empty for none. Links to
 * webinars have `webinarId` instead.
 */
function activeScheduledMeetingId(entry: SessionRecord, now = new Date(serverNow())): string {
  const [type, id] = [scheduledSessionType(entry), getScheduledSessionId(entry)]
  if (!hasScheduleFields(entry) || type === 'webinar') return ''
  const status = normalizeSessionTypeKey(firstText(entry, 'status'))
  const current = normalizeSessionTypeKey(firstText(entry, 'current_status', 'currentStatus'))
  if (!entry.recurringEvent || type !== 'meeting')
    return status === 'draft' || OVER.includes(status) || OVER.includes(current) ? '' : id

  if ([status, current].some((word) => word === 'draft' || CANCELLED.includes(word))) return ''
  if (entry.series_live_start) return id
  const msAhead = (parseSessionDate(entry.series_next_start)?.getTime() ?? NaN) - now.getTime()
  return msAhead <= EARLIEST_START_MS && msAhead + sessionDurationMs(entry) > 0 ? id : ''
}

function applyScheduledMeetingId(url: URL, entry: SessionRecord, now: Date): void {
  const id = activeScheduledMeetingId(entry, now)
  if (id) url.searchParams.set('scheduledMeetingId', id)
  else url.searchParams.delete('scheduledMeetingId')
}

/** A stored link with the session's type and id, on this app's origin; empty if it is invalid. */
function sessionMeetingLinkUrl(link: string, entry: SessionRecord, now = new Date(serverNow())): string {
  const url = link ? parseUrl(link, LINK_BASE) : null
  if (!url || !ABSOLUTE.test(url.href)) return ''
  const [type, id] = [scheduledSessionType(entry), getScheduledSessionId(entry)]
  url.searchParams.set('type', studioSessionType(type))
  if (type === 'webinar' && id) url.searchParams.set('webinarId', id)
  if (type !== 'webinar' && url.pathname === '/Studio') applyScheduledMeetingId(url, entry, now)
  const origin = ABSOLUTE.test(link) ? getPublicAppOrigin() || url.origin : ''
  return origin + url.pathname + url.search + url.hash
}

/** The Studio link that opens a session or a room; empty when it has no room. */
export function sessionStartUrl(
  entry: SessionRecord,
  rooms: readonly Room[] = [],
  now = new Date(serverNow()),
): string {
  const type = studioSessionType(scheduledSessionType(entry))
  const session = {
    type,
    eventName: sessionDisplayTitle(entry),
    webinarId: type === 'webinar' ? getScheduledSessionId(entry) : '',
    scheduledMeetingId: activeScheduledMeetingId(entry, now),
  }
  const parts = roomLinkParts(findSessionRoom(entry, rooms) ?? (hasScheduleFields(entry) ? {} : entry))
  if (Object.values(parts).some(Boolean)) return buildStudioUrl({ ...parts, ...session })
  const stored = firstText(entry, 'meeting_link', 'meetingLink')
  if (stored || type !== 'webinar') return sessionMeetingLinkUrl(stored, entry, now)
  const roomId = primarySessionRoomId(entry)
  return roomId && buildStudioUrl({ roomId, roomKey: roomId, ...session })
}

/** The link that was stored with a meeting contains only its title, which others in the room may have, too. */
function guestLinkOf(entry: SessionRecord): string {
  const link = firstText(entry, 'meeting_link', 'meetingLink')
  if (link.includes('scheduledMeetingId=')) return link
  return link.replace(/\beventName=[^&#]*/, `$&&eventId=${getScheduledSessionId(entry)}`)
}

function shareUrlOf(entry: SessionRecord, startUrl: string): string {
  const registration = firstText(entry, 'registration_link', 'registrationLink') || registrationPathOf(entry)
  if (scheduledSessionType(entry) === 'webinar') return registration
  const needsRegistration = (entry.require_registration ?? entry.requireRegistration) === true
  const registrationLink = needsRegistration ? firstText(entry, 'start_link') || registration : ''
  return registrationLink || guestLinkOf(entry) || startUrl
}

export interface StartLinks extends StartAccess {
  /** Both links are empty for somebody who may not open the session. */
  startUrl: string
  shareUrl: string
  canCopy: boolean
  hasStartLink: boolean
  /** The console tab that holds the entry's details. */
  detailTab: 'schedule' | 'rooms'
}

interface StartQuestion {
  viewer?: User | null
  /** Replaces the entry's stored status. */
  status?: string
  roomAllowed?: boolean
}

/** Everything that a start button needs: the links, and what the viewer may do with them. */
export function sessionStartLinks(
  entry: SessionRecord,
  rooms: readonly Room[] = [],
  now = new Date(serverNow()),
  { viewer = null, status = '', roomAllowed = true }: StartQuestion = {},
): StartLinks {
  const link = sessionStartUrl(entry, rooms, now)
  const hasStartLink = link !== ''
  const access = sessionStartAccess(status ? { ...entry, status } : entry, viewer, {
    roomAllowed,
    hasStartLink,
  })
  const shareUrl = access.canOpen ? shareUrlOf(entry, link) : ''
  return {
    ...access,
    startUrl: access.canOpen ? link : '',
    shareUrl,
    canCopy: shareUrl !== '',
    hasStartLink,
    detailTab: hasScheduleFields(entry) ? 'schedule' : 'rooms',
  }
}
