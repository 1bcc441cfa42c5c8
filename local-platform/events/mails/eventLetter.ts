import { isRecurrenceFrequency, type RecurrenceFrequency } from '@/lib/time/recurrence'
import { hasLeftSince } from '../../accounts/users/colleagues'
import { senderName } from '../../accounts/users/senderName'
import { USERS } from '../../accounts/users/users'
import { normalizeEmail } from '../../ground/http/fields'
import { type Letter, letter } from '../../ground/letters'
import type { Message } from '../../ground/outbox'
import { passwordMarkOf } from '../../live/doors/roomPassword'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import { brandNameOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { type EventRecord, readFirstText } from '../eventRecords'
import { nextStartOf, readMailSettings, readSchedule, shownStartOf, titleOf } from '../eventSettings'
import { keepLastAnswer } from './keepLastAnswer'

const START_WORDS: Intl.DateTimeFormatOptions = {
  weekday: 'long',
  year: 'numeric',
  month: 'long',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
  timeZoneName: 'short',
}

/** "Tuesday, March 4, 2025 at 9:30 AM EST", on the clocks of the event's own zone. */
export const describeMoment = keepLastAnswer((startMs: number, timeZone: string) =>
  new Date(startMs).toLocaleString('en-US', { ...START_WORDS, timeZone }),
)

const REPEATS: Record<RecurrenceFrequency, string> = {
  daily: 'Every day',
  weekly: 'Every week',
  biweekly: 'Every two weeks',
  monthly: 'Every month',
  monthly_last_day: 'On the last day of every month',
}

/**
 * Whether a mail leads to a room that asks guests for a password. The mail can't contain it,
 * because the platform only stores its hash.
 */
function needsPassword(platform: Platform, session: EventRecord, { links = [] }: Letter): boolean {
  const room = findRoomRecord(platform, readFirstText(session, 'room_id'))
  return (
    !!room &&
    passwordMarkOf(platform, room) !== '' &&
    links.some(({ address }) => /\/(?:Studio|Viewer)\?/.test(address))
  )
}

/**
 * In whose name a mail goes out, and who gets the answers. An event that is over keeps its host's name
 * and address, also after they have left the team. The owner then takes their place.
 */
function senderOf(platform: Platform, session: EventRecord): Pick<Letter, 'fromName' | 'replyTo'> {
  const { fromName, replyTo } = readMailSettings(session)
  const owner = platform.records.of(USERS).get(session.ownerId ?? '')
  const hasLeft = [readFirstText(session, 'host_email'), replyTo].some((address) =>
    hasLeftSince(platform, session.ownerId ?? '', normalizeEmail(address), session.createdAt),
  )
  const brand = brandNameOf(platform, session.ownerId)
  return hasLeft
    ? { fromName: senderName(owner), replyTo: owner?.email }
    : { fromName: senderName(owner, fromName, brand), replyTo }
}

/** The host as the event names them; empty for none. Hosts type it themselves, and must not pose as the platform. */
export function hostNameOf({ records }: Platform, session: EventRecord): string {
  const name = readFirstText(session, 'host_name', 'yourName')
  return name && senderName(records.of(USERS).get(session.ownerId ?? ''), name)
}

/** A mail in the host's name, with the event's title, time and host in a box under its text. */
export function eventLetter(platform: Platform, session: EventRecord, content: Letter): Message {
  const brand = brandNameOf(platform, session.ownerId)
  const now = platform.clock.now()
  const startMs = shownStartOf(session, now)
  const { zone, durationMs, series } = readSchedule(session)
  const { recurringEvent, frequency } = series
  const next = recurringEvent ? nextStartOf(session, now) : null
  const isLast = next === null || nextStartOf(session, next + durationMs) === null
  const repeats = !isLast && isRecurrenceFrequency(frequency) ? REPEATS[frequency] : ''
  const facts = [
    ['Event', titleOf(session)],
    ['When', startMs === null ? '' : describeMoment(startMs, zone)],
    ['Repeats', repeats],
    ['Host', hostNameOf(platform, session)],
    [
      'Password',
      needsPassword(platform, session, content)
        ? "Guests need the room's password. If you don't have it, ask the host."
        : '',
    ],
  ] as const
  return letter({
    ...senderOf(platform, session),
    facts: facts.filter(([, value]) => value),
    ...content,
    smallPrint: [content.smallPrint, `Sent with ${brand}.`].filter(Boolean).join(' '),
  })
}
