import { differenceInCalendarDays } from 'date-fns/differenceInCalendarDays'
import { type AnyRecord, firstText, recordOf, textOf } from '@protocol/fields'
import type { Room } from '@/dashboard/rooms/room'
import { getUnifiedRoomId } from '@/dashboard/rooms/unifiedRooms'
import {
  isLiveSessionStatus,
  scheduledSessionStart,
  scheduledSessionStatus,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { text } from '@/lib/language/translate'
import { isOfOwnWorkspace } from '@/lib/rooms/isOfOwnWorkspace'
import type { User } from '@/lib/session/user'
import { formatDay, formatZonedDayTime } from '@/lib/time/formats'
import { serverNow } from '@/lib/time/serverNow'
import { isoToZonedLocal, normalizeZoneName, shiftDaysInZone } from '@/lib/time/wallClock'
import { readWebinarSetting } from '@/public/model/webinar/settingCopies'

/** Whether a webinar is the host's own, but kept by the older scheduler only. */
export const isClassicWebinar = (session: SessionRecord): boolean =>
  session.hostedOnly === true && !session.presenterOnly

/** Why another date can't reopen a session; empty if the session can still take place. */
export function describeClosed(session: SessionRecord): string {
  const status = scheduledSessionStatus(session)
  const isClosed = status === 'cancelled' || (status === 'completed' && !session.recurringEvent)
  return isClosed
    ? text('Changing the date keeps this event ended or cancelled. Schedule a new event to run it again.')
    : ''
}

/** Why a draft can't be published, if a colleague has cancelled or held its event meanwhile; else empty. */
export const describeLostDraft = (session: SessionRecord): string =>
  describeClosed(session) &&
  text('This event has ended or was cancelled, so it cannot be published. Schedule a new event to run it.')

/**
 * The rooms that a session may take place in: none of another workspace, and none that was made for another session.
 */
export function roomsFor(
  session: SessionRecord | null,
  user: User | null,
  { sessions, rooms }: { sessions: readonly SessionRecord[]; rooms: readonly Room[] },
): Room[] {
  const reserved = new Set(sessions.map(({ ownRoomId }) => ownRoomId).filter((id) => id !== session?.room_id))
  return rooms.filter((room) => isOfOwnWorkspace(room, user) && !reserved.has(getUnifiedRoomId(room)))
}

/** Running sessions first, then by start; one without a start comes last. */
export function compareScheduledSessions(one: SessionRecord, other: SessionRecord): number {
  const isRunning = (session: SessionRecord) => Number(isLiveSessionStatus(scheduledSessionStatus(session)))
  const startOf = (session: SessionRecord) =>
    scheduledSessionStart(session)?.getTime() ?? Number.MAX_SAFE_INTEGER
  return isRunning(other) - isRunning(one) || startOf(one) - startOf(other)
}

const SAVED = {
  created: {
    draft: text('Draft saved. Find it under Drafts.'),
    keptBack: text('Session scheduled. Calendar invitations are queued for staging.'),
    mailed: text('Session scheduled. Calendar invitations will arrive shortly.'),
    plain: text('Session scheduled.'),
  },
  updated: {
    draft: text('Draft saved.'),
    keptBack: text('Session updated. Calendar invitations are queued for staging.'),
    mailed: text('Session updated. Calendar invitations will update shortly.'),
    plain: text('Session updated.'),
  },
}

/** What the host is told after a save. */
export function describeSave(kind: keyof typeof SAVED, payload: AnyRecord, answer: AnyRecord): string {
  const { delivery, queued } = recordOf(answer.inviteEmailResults ?? recordOf(answer.data).inviteEmailResults)
  if (payload.status === 'draft') return SAVED[kind].draft
  if (delivery === 'staging' || delivery === 'capture') return SAVED[kind].keptBack
  return queued === true ? SAVED[kind].mailed : SAVED[kind].plain
}

/**
 * When registration still closes after a save that has moved the event; empty if it has no deadline, or
 * a new one, too.
 */
export function describeKeptDeadline(before: SessionRecord, after: SessionRecord): string {
  const startOf = (session: SessionRecord) => scheduledSessionStart(session)?.getTime()
  const deadline = firstText(after, 'registration_closes_at')
  const isKept = deadline === firstText(before, 'registration_closes_at')
  if (!isKept || startOf(before) === startOf(after)) return ''
  return formatZonedDayTime(deadline, { timeZone: normalizeZoneName(textOf(after.timezone)) })
}

/** The replay's last day if it is over before the event begins; else empty. */
function replayEndBeforeStart(session: SessionRecord): string {
  const start = scheduledSessionStart(session)
  const lastDay = readWebinarSetting(session, 'replayExpirationDate')
  if (!start || !lastDay || session.recurringEvent) return ''
  return lastDay < isoToZonedLocal(start, normalizeZoneName(textOf(session.timezone))).slice(0, 10)
    ? lastDay
    : ''
}

/** The same day if a save has brought that about, such as a new date for the event. */
export function describeLostReplay(before: SessionRecord, after: SessionRecord): string {
  const lastDay = replayEndBeforeStart(after)
  return lastDay && !replayEndBeforeStart(before) ? formatDay(`${lastDay}T12:00`) : ''
}

export type Move = { changes: AnyRecord } | { refusal: string; tone: 'info' | 'error' } | null

/**
 * Plans the change when a session is dropped on a day of the viewer's calendar. The session keeps
 * its time of day in its own zone.
 */
export function planMove(session: SessionRecord, day: string, now = serverNow()): Move {
  if (isClassicWebinar(session))
    return { tone: 'info', refusal: text('Classic-scheduler webinars can’t be rescheduled by drag yet.') }
  const start = scheduledSessionStart(session)
  const zone = normalizeZoneName(textOf(session.timezone))
  const daysToTarget = (instant: Date | string) => differenceInCalendarDays(new Date(`${day}T12:00`), instant)
  if (!start || daysToTarget(start) === 0) return null
  const refusal = describeClosed(session)
  if (refusal) return { tone: 'info', refusal }

  // A clock change in the session's zone can carry the time over the viewer's midnight.
  const firstTry = shiftDaysInZone(start, daysToTarget(start), zone)
  const moved = firstTry && shiftDaysInZone(start, daysToTarget(start) + daysToTarget(firstTry), zone)
  if (!moved) return null
  if (daysToTarget(moved) !== 0) {
    const refusal = text(
      'Its usual time doesn’t fall on that day in your time zone, so it stayed put. Open it to pick a new time.',
    )
    return { tone: 'info', refusal }
  }
  if (Date.parse(moved) < now) return { tone: 'error', refusal: text('Cannot move session to a past date') }
  return {
    changes: {
      scheduled_start: moved,
      scheduledStartTime: moved,
      scheduled_time: isoToZonedLocal(start, zone).slice(11),
    },
  }
}
