import { HOUR_MS } from '@protocol/durations'
import { type AnyRecord, firstText } from '@protocol/fields'
import { serverNow } from '@/lib/time/serverNow'
import { getViewerTimeZone } from '@/lib/time/timeZones'
import { isoToZonedLocal, normalizeZoneName, zonedLocalToIsoLenient } from '@/lib/time/wallClock'
import { resolveUserTimezone, type ZoneUser } from '@/lib/time/zonePreference'
import { fieldsOf } from '../eventFields'
import { hasWebinarSetting, readWebinarSettings } from './settingCopies'
import type { WebinarSettings } from './webinarSettings'

/** Everything that the webinar wizard edits. */
export interface WebinarWizardState extends WebinarSettings {
  session_type: string
  /** The day of the start in the webinar's zone, "YYYY-MM-DD". */
  scheduled_start: string
  scheduled_time: string
  timezone: string
  host_id: string
}

export interface DayAndTime {
  dateValue: string
  timeValue: string
}

const splitLocal = (local: string): DayAndTime => ({
  dateValue: local.slice(0, 10),
  timeValue: local.slice(11),
})

/** A stored start as day and time on the clocks of a zone. One that names no time gets the fallback. */
function splitStartInZone(start: string, fallbackTime: string, zone: string): DayAndTime {
  const local = /^\d{4}-\d{2}-\d{2}$/.test(start) ? '' : isoToZonedLocal(start, zone)
  return local ? splitLocal(local) : { dateValue: start.slice(0, 10), timeValue: fallbackTime }
}

/** The instant of a day and a time in a zone; null while either is missing. */
const zonedWallTimeToIso = (date: string, time: string, zone: string): string | null =>
  date && time ? zonedLocalToIsoLenient(`${date}T${time}`, zone) : null

/** The next full hour on the clocks of a zone. */
export function nextFullHourInZone(zone: string, now = serverNow()): DayAndTime {
  const thisHour = Date.parse(`${isoToZonedLocal(now, zone).slice(0, 13)}:00Z`)
  // A clock change may skip the next hour, or repeat it.
  for (let hours = 1; ; hours += 1) {
    const next = splitLocal(new Date(thisHour + hours * HOUR_MS).toISOString().slice(0, 16))
    if (hours === 6 || Date.parse(zonedWallTimeToIso(next.dateValue, next.timeValue, zone) ?? '') > now)
      return next
  }
}

/** When a new session starts unless its host says otherwise: at the next full hour, or at that time of a later day. */
export function firstStartInZone(zone: string, day?: string | null): DayAndTime {
  const next = nextFullHourInZone(zone)
  return day && day > next.dateValue ? { ...next, dateValue: day } : next
}

/** The zone in which a person plans: the one that was chosen for them, else that of their device. */
export const planningZoneOf = (user: object | null | undefined): string =>
  resolveUserTimezone(user as ZoneUser) ?? normalizeZoneName(getViewerTimeZone())

export interface WizardStart {
  webinar?: AnyRecord | null
  defaultSessionType?: string
  prefilledDate?: string | null
  currentUser?: object | null
}

/** The wizard's values for a stored webinar, or for a new one of this user at the next full hour. */
export function initialWebinarWizardState({
  webinar = null,
  defaultSessionType = 'webinar',
  prefilledDate,
  currentUser,
}: WizardStart): WebinarWizardState {
  const [record, user] = [fieldsOf(webinar), fieldsOf(currentUser)]
  const settings = readWebinarSettings(record)
  const storedZone = firstText(record, 'timezone')
  const timezone = storedZone ? normalizeZoneName(storedZone) : planningZoneOf(currentUser)
  const start = webinar
    ? splitStartInZone(
        firstText(record, 'scheduled_start', 'scheduledStartTime'),
        firstText(record, 'scheduled_time', 'scheduledTime'),
        timezone,
      )
    : firstStartInZone(timezone, prefilledDate)
  const host_name = settings.host_name || firstText(user, 'full_name', 'name')
  const host_email = settings.host_email || firstText(user, 'email')
  return {
    ...settings,
    session_type: firstText(record, 'session_type') || defaultSessionType,
    scheduled_start: start.dateValue || (prefilledDate ?? ''),
    scheduled_time: start.timeValue,
    timezone,
    require_registration: settings.require_registration || !hasWebinarSetting(record, 'require_registration'),
    host_id: firstText(record, 'host_id') || firstText(user, 'id', '_id'),
    host_name,
    host_email,
    emailFromName: settings.emailFromName || host_name,
    emailReplyTo: settings.emailReplyTo || host_email,
  }
}
