import { TZDate } from '@date-fns/tz'
import ical, {
  ICalAlarmType,
  ICalCalendarMethod,
  ICalEventRepeatingFreq,
  ICalEventStatus,
  type ICalRepeatingOptions,
} from 'ical-generator'
import { MINUTE_MS } from '@protocol/durations'
import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { createRecurrence, isRecurrenceFrequency, type RecurrenceFrequency } from '@/lib/time/recurrence'
import { isoToZonedLocal, readZonedInstant } from '@/lib/time/wallClock'
import { calendarIdOf } from '@/public/model/eventFields'
import { namesPlatform } from '../../accounts/users/senderName'
import type { Attachment } from '../../ground/outbox'
import { type EventRecord, readFirstText } from '../eventRecords'
import { readMailSettings, readSchedule, type Schedule, titleOf } from '../eventSettings'
import { describeZone } from './describeZone'

const { DAILY, WEEKLY, MONTHLY } = ICalEventRepeatingFreq

const RULES: Record<RecurrenceFrequency, ICalRepeatingOptions> = {
  daily: { freq: DAILY },
  weekly: { freq: WEEKLY },
  biweekly: { freq: WEEKLY, interval: 2 },
  monthly: { freq: MONTHLY },
  monthly_last_day: { freq: MONTHLY, byMonthDay: [-1] },
}

const REMINDER_SECONDS = 15 * 60

/** First start and rule of a series; null for a single session. A series is written on the clocks of its zone. */
function readSeries({ zone, series }: Schedule, startMs: number) {
  const { recurringEvent, frequency, recurrenceEndDate, excludedDates } = series
  if (!recurringEvent || !isRecurrenceFrequency(frequency)) return null
  // The excluded dates get the time of day in whole minutes, and calendars only match equal times.
  const start = Math.floor(startMs / MINUTE_MS) * MINUTE_MS
  const timeOfDay = isoToZonedLocal(start, zone).slice(10)
  const onDay = (day: string) => readZonedInstant(day + timeOfDay, zone)
  const excluded = excludedDates.map(onDay).filter(Number.isFinite)
  const until = onDay(recurrenceEndDate)
  return {
    // Calendars count the start as an occurrence even where it does not fit the rule.
    start: createRecurrence({ start, timeZone: zone, frequency }).atOrAfter(start) ?? start,
    repeating: {
      ...RULES[frequency],
      ...(Number.isFinite(until) && { until: new Date(until) }),
      ...(excluded.length > 0 && { exclude: excluded.map((instant) => new TZDate(instant, zone)) }),
    },
  }
}

interface Receiver {
  link?: string
  /** What the link is for, as "Register" for somebody who has no seat yet. */
  linkLabel?: string
  isCancelled?: boolean
  /** How many decisions about the person there were: calendars ignore a change with the number of the last one. */
  decisions?: number
}

/**
 * The session as a calendar file; a series is one entry with its rule. A later file of the same session replaces the
 * entry in people's calendars. Null for a session without a time.
 */
export function calendarFileOf(
  session: EventRecord,
  { link, linkLabel = 'Join', isCancelled = false, decisions = 0 }: Receiver,
): Attachment | null {
  const schedule = readSchedule(session)
  const { startMs, durationMs, zone } = schedule
  if (startMs === null) return null
  const series = readSeries(schedule, startMs)
  const start = series?.start ?? startMs
  const { fromName, replyTo } = readMailSettings(session)
  const calendar = ical({
    prodId: { company: PRODUCT_NAME, product: 'Events' },
    method: isCancelled ? ICalCalendarMethod.CANCEL : ICalCalendarMethod.PUBLISH,
    timezone: { name: null, generator: (name) => describeZone(name, start) },
  })
  calendar.createEvent({
    id: calendarIdOf(session.id),
    sequence: Math.floor((Date.parse(session.updatedAt) - Date.parse(session.createdAt)) / 1000) + decisions,
    status: isCancelled ? ICalEventStatus.CANCELLED : ICalEventStatus.CONFIRMED,
    start: new TZDate(start, zone),
    end: new TZDate(start + durationMs, zone),
    ...(series && { timezone: zone, repeating: series.repeating }),
    summary: titleOf(session),
    ...(!isCancelled && { alarms: [{ type: ICalAlarmType.display, trigger: REMINDER_SECONDS }] }),
    description:
      [readFirstText(session, 'description'), link && `${linkLabel}: ${link}`].filter(Boolean).join('\n\n') ||
      null,
    ...(link && { location: link, url: link }),
    // Hosts type the name themselves, and must not pose as the platform.
    ...(replyTo && {
      organizer: { name: fromName && !namesPlatform(fromName) ? fromName : replyTo, email: replyTo },
    }),
  })
  return { name: 'event.ics', type: 'text/calendar', content: calendar.toString() }
}
