/*
 * Lists the facts of a session as small icon rows: day and time, host, internal name, room and the
 * people expected. Day and time are both worked out in the session's zone, so they cannot disagree
 * about the date. Webinars add seats and waitlist from their registration record, while other
 * types show the number of invitees instead. Facts without a value are left out, except that a
 * missing date is stated.
 */
import {
  Armchair,
  CalendarDays,
  Clock,
  DoorOpen,
  Hourglass,
  Mail,
  Tag,
  User,
  Users,
  type LucideIcon,
} from 'lucide-react'
import type { ComponentProps } from 'react'
import { DAY_MS } from '@protocol/durations'
import { firstText, listOf, numberOf, recordOf } from '@protocol/fields'
import {
  hasSeatForWaitlist,
  LOWER_BOUND_HINT,
  type Count,
} from '@/dashboard/registrants/model/registrationCounts'
import { getRoomName, type Room } from '@/dashboard/rooms/room'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatDateInTimeZone, formatTimeInZone, formatTimeZoneAbbreviation } from '@/lib/time/formats'
import { getViewerTimeZone, normalizeTimeZone } from '@/lib/time/timeZones'
import { toWallTime } from '@/lib/time/wallClock'
import {
  invitingHostOf,
  scheduledSessionStart,
  scheduledSessionType,
  type SessionRecord,
} from '../sessionRecord'

/**
 * Remaining props land on the list item, so a title becomes the tooltip of the whole row. Long
 * text is cut off rather than widening the card.
 */
const Fact = ({ icon: Icon, className, children, ...props }: ComponentProps<'li'> & { icon: LucideIcon }) => (
  <li className={cn('flex min-w-0 items-center gap-1.5', className)} {...props}>
    <Icon aria-hidden className="size-3.5 shrink-0 opacity-70" />
    <span className="truncate">{children}</span>
  </li>
)

/**
 * Names the day relative to now where that is shorter. Past days have a negative distance and so
 * get a plain date, as do days beyond tomorrow.
 */
function dayText(t: Translate, start: Date, zone: string, now: Date): string {
  // Numbers the calendar days of the zone, since elapsed hours would mislead: from 23:00 to 01:00
  // is only two hours, yet the day numbers differ by 1 and the result is "Tomorrow".
  const dayOf = (date: Date) => Math.floor(toWallTime(date.getTime(), zone) / DAY_MS)
  const daysAhead = dayOf(start) - dayOf(now)
  if (daysAhead === 0) return t('Today')
  if (daysAhead === 1) return t('Tomorrow')
  return formatDateInTimeZone(start, zone, { weekday: 'short', month: 'short', day: 'numeric' })
}

interface SeatFactsProps {
  session: SessionRecord
  hasRegistrations: boolean
  isOver: boolean
}

/**
 * Shows seats taken and people waiting, each only when there is something to count. The seat line
 * also needs at least one registration, so an untouched webinar does not announce 0 of 100 seats.
 */
function SeatFacts({ session, hasRegistrations, isOver }: SeatFactsProps) {
  const t = useTranslation()
  const { seats, waitlisted } = recordOf(session.registration)
  // A free seat matters only while the webinar is still to come; afterwards the waitlist is shown
  // without the highlight.
  const isSeatFree = !isOver && hasSeatForWaitlist(recordOf(session.registration))
  const { limit, taken, full } = recordOf(seats)
  // A limit of 0 means that there is no seat line, even with registrations.
  const values = { taken: numberOf(taken), limit: numberOf(limit) }
  return (
    <>
      {hasRegistrations && values.limit > 0 && (
        <Fact icon={Armchair} className={full ? 'text-warning' : undefined}>
          {full
            ? t('Full: {taken} of {limit} seats taken', values)
            : t('{taken} of {limit} seats taken', values)}
        </Fact>
      )}
      {numberOf(waitlisted) > 0 && (
        <Fact icon={Hourglass} className={isSeatFree ? 'text-warning' : undefined}>
          {isSeatFree
            ? t('{count} waitlisted, and a seat is free', { count: numberOf(waitlisted) })
            : t('{count} waitlisted', { count: numberOf(waitlisted) })}
        </Fact>
      )}
    </>
  )
}

interface SessionFactsProps {
  session: SessionRecord
  room: Room | null
  registered: Count
  now: Date
}

/** When and where a session takes place, in its own time zone, and who comes. */
export function SessionFacts({ session, room, registered, now }: SessionFactsProps) {
  const t = useTranslation()
  // The viewer's own zone steps in when the session names no usable one.
  const zone = normalizeTimeZone(session.timezone, getViewerTimeZone())
  const start = scheduledSessionStart(session)
  const isWebinar = scheduledSessionType(session) === 'webinar'
  // Counts the invitees on the record; webinars never show this figure.
  const invited = listOf(session.invitees).length
  const count = registered.value
  const host = invitingHostOf(session)
  const internalName = firstText(session, 'internal_name', 'internalName')
  // An exact count of 1 takes the {#one} key, so that languages can inflect it. A lower bound
  // reads "At least" instead and explains itself in a tooltip. A webinar without a start is passed
  // on as over, so its waitlist never claims a free seat.
  return (
    <ul className="mt-2 flex flex-wrap gap-x-4 gap-y-1 text-xs text-muted-foreground tabular-nums">
      <Fact icon={CalendarDays}>{start ? dayText(t, start, zone, now) : t('No date set')}</Fact>
      {start && (
        <Fact icon={Clock}>
          {formatTimeInZone(start, zone)} {formatTimeZoneAbbreviation(start, zone)}
        </Fact>
      )}
      {host && <Fact icon={User}>{t('Hosted by {name}', { name: host })}</Fact>}
      {internalName && (
        <Fact icon={Tag} title={t('Internal name')}>
          {internalName}
        </Fact>
      )}
      {room && <Fact icon={DoorOpen}>{getRoomName(room, t('Untitled Room'))}</Fact>}
      {count > 0 && (
        <Fact icon={Users} title={registered.floor ? t(LOWER_BOUND_HINT) : undefined}>
          {registered.floor
            ? t('At least {count} registered', { count })
            : t(count === 1 ? '{count} registered{#one}' : '{count} registered', { count })}
        </Fact>
      )}
      {isWebinar && (
        <SeatFacts session={session} hasRegistrations={count > 0} isOver={!start || start < now} />
      )}
      {!isWebinar && invited > 0 && (
        <Fact icon={Mail}>
          {t(invited === 1 ? '{count} invited{#one}' : '{count} invited', { count: invited })}
        </Fact>
      )}
    </ul>
  )
}
