/*
 * Turns the content of a create or update request into the changes to store for a session; nothing
 * is saved here. The sent names are brought into one spelling first, then privacy and visibility
 * are matched, and only after that do the readers for settings, people, series, times and
 * streaming each return a partial object. These are spread over one another, so their order
 * decides which value wins. The stored record supplies what a request leaves out and is empty for
 * a new session. Input that breaks a limit ends the whole request with a bad-request refusal.
 */
import { MINUTE_MS } from '@protocol/durations'
import { isEmailAddress } from '@protocol/emailAddress'
import { type AnyRecord, choiceOf, cutText, listOf, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { toCamelCase } from '@protocol/recordKeys'
import { normalizeSessionTypeKey } from '@protocol/roles'
import { isRecurrenceFrequency } from '@/lib/time/recurrence'
import { isoToZonedLocal, normalizeZoneName } from '@/lib/time/wallClock'
import { toInstant } from '@/public/model/eventFields'
import {
  readNamedSettings,
  readWebinarSetting,
  writeWebinarSettings,
} from '@/public/model/webinar/settingCopies'
import { readDay } from '@/public/model/webinar/settingReaders'
import { badRequest } from '../../ground/refusal'
import { readField, mergeSpellings } from '../../ground/storage/spellings'
import { withoutPlatformFields } from '../../workspace/entities/platformFields'
import { readFirstText, readFirst } from '../eventRecords'

/**
 * The address is trimmed and in lower case, and the status is 'accepted', 'declined' or 'pending'.
 */
export interface Invitee {
  email: string
  name: string
  status: string
}

/**
 * The limit is checked twice: for a length that is sent, and in readTimes for one that follows
 * from start and end.
 */
const LONGEST_MINUTES = 24 * 60
const MAX_PEOPLE = 500
const MAX_QUESTIONS = 50
/**
 * All three names get the same value when times are written. Their order matters when reading, as
 * the first name that has a value is taken.
 */
const START_FIELDS = ['scheduledStart', 'scheduledStartTime', 'startTime']
const END_FIELDS = ['scheduledEnd', 'scheduledEndTime', 'endTime']

/** The type of a session, by whichever name the record has it. */
export const typeOf = (session: AnyRecord): string =>
  normalizeSessionTypeKey(readFirstText(session, 'session_type', 'roomType')) || 'meeting'

/**
 * Texts are cut to their limit, while too many questions or addresses are refused. A text that was
 * not sent stays out of the result, so that a partial update doesn't touch the stored one.
 */
function readSettings(sent: AnyRecord) {
  const named = readNamedSettings(sent)
  const {
    title,
    description,
    host_name,
    room_id,
    duration_minutes = 0,
    co_host_emails = [],
    presenter_emails = [],
  } = named
  // The default of 0 lets a request without a length pass. 1440 minutes are still accepted, 1441
  // are not.
  if (duration_minutes > LONGEST_MINUTES) throw badRequest('A session cannot last longer than a day.')
  if ((named.registration_fields?.length ?? 0) > MAX_QUESTIONS)
    throw badRequest('The form has too many questions.')
  // Co-hosts and presenters share one limit: 300 of the one and 201 of the other are refused.
  needAddresses([...co_host_emails, ...presenter_emails])
  return {
    ...named,
    ...(title !== undefined && { title: cutText(title, 200) }),
    // The id is part of the links in all mails and calendar files.
    ...(room_id !== undefined && { room_id: cutText(room_id, 200) }),
    ...(host_name !== undefined && { host_name: cutText(host_name, 200) }),
    ...(description !== undefined && { description: cutText(description, 5000) }),
  }
}

function needAddresses(addresses: readonly string[]) {
  if (addresses.length > MAX_PEOPLE) throw badRequest('Too many people are invited.')
  if (!addresses.every(isEmailAddress)) throw badRequest('Enter a valid email address.')
}

/**
 * Without a list the result is empty and the stored guests stay. An empty list, in contrast,
 * removes them all. Both stored lists come from one map, so they have the same addresses in the
 * same order.
 */
function readInvitees(sent: AnyRecord): AnyRecord {
  const listed = sent.invitees ?? sent.emails
  if (listed === undefined) return {}
  const byEmail = new Map<string, Invitee>()
  for (const entry of listOf(listed)) {
    // An entry may be a plain address instead of a record; then the entry itself is taken as the
    // email.
    const { email = entry, name, status } = recordOf(entry)
    const address = trimmedTextOf(email).toLowerCase()
    const answer = choiceOf(status, ['accepted', 'declined'], 'pending')
    byEmail.set(address, { email: address, name: cutText(trimmedTextOf(name), 200), status: answer })
  }
  needAddresses([...byEmail.keys()])
  return { invitees: [...byEmail.values()], emails: [...byEmail.keys()] }
}

/** Start, end and length under all their names. A start that comes without an end moves the end along. */
function readTimes(sent: AnyRecord, stored: AnyRecord): AnyRecord {
  const merged = { ...stored, ...sent }
  const timezone = normalizeZoneName(readFirstText(merged, 'timezone'))
  // If the request names a start, the stored one is left aside. Otherwise a sent startTime would
  // lose to the stored scheduledStart, which is looked up first.
  const namesStart = START_FIELDS.some((field) => readField(sent, field) !== undefined)
  const startText = readFirst(namesStart ? sent : stored, ...START_FIELDS)
  const start = toInstant(textOf(startText))
  if (startText !== undefined && start === null) throw badRequest('Start date and time is invalid.')
  if (start === null)
    return { timezone, ...Object.fromEntries([...START_FIELDS, ...END_FIELDS].map((field) => [field, null])) }

  // Only an end from the request counts. The stored end belongs to the old start and would stretch
  // or shrink the session.
  const sentEnd = toInstant(textOf(readFirst(sent, ...END_FIELDS)))
  const sentMinutes = readNamedSettings(sent).duration_minutes
  const spanMinutes = sentEnd === null ? undefined : Math.round((sentEnd - start) / MINUTE_MS)
  // A sent length wins over a sent end, and the stored length comes last. From 14:00 to 15:30
  // gives 90 minutes; a stored length of 30 and a start moved to 13:00 give an end at 13:30.
  const minutes = sentMinutes ?? spanMinutes ?? readWebinarSetting(stored, 'duration_minutes')
  if (minutes <= 0 || minutes > LONGEST_MINUTES) throw badRequest('End time must be after the start time.')
  const [startIso, endIso] = [start, start + minutes * MINUTE_MS].map((instant) => new Date(instant).toJSON())
  return {
    ...writeWebinarSettings({}, { duration_minutes: minutes }),
    ...Object.fromEntries(START_FIELDS.map((field) => [field, startIso])),
    ...Object.fromEntries(END_FIELDS.map((field) => [field, endIso])),
    timezone,
    scheduledTime: isoToZonedLocal(start, timezone).slice(11),
    seriesStart: readField(merged, 'recurringEvent') === true ? startIso : null,
  }
}

function readSeries(sent: AnyRecord): AnyRecord {
  const { recurringEvent, frequency, recurrenceEndDate, excludedDates } = sent
  // Days that cannot be read are dropped instead of refusing the request.
  const days = listOf(excludedDates).flatMap((day) => readDay(day) ?? [])
  return {
    ...(recurringEvent !== undefined && { recurringEvent: recurringEvent === true }),
    ...(frequency !== undefined && { frequency: isRecurrenceFrequency(frequency) ? frequency : 'weekly' }),
    ...(recurrenceEndDate !== undefined && { recurrenceEndDate: readDay(recurrenceEndDate) ?? '' }),
    ...(excludedDates !== undefined && { excludedDates: [...new Set(days)].toSorted().slice(-1000) }),
  }
}

const privacyOf = (session: AnyRecord) => textOf(recordOf(session.streamingSettings).privacy) || 'public'

/**
 * The schedule's form sets a live stream's privacy, and the form of My Events its visibility.
 * Whichever is changed takes the other one along.
 */
function withOnePrivacy(sent: AnyRecord, stored: AnyRecord): AnyRecord {
  if (typeOf({ ...stored, ...sent }) !== 'live_stream') return sent
  // The merge is shallow: sent streaming settings replace the stored ones as a whole, so leaving
  // out their privacy means 'public' here.
  const privacy = privacyOf({ ...stored, ...sent })
  // A form may send its visibility along unchanged. That doesn't count as a change, so the privacy
  // decides.
  if (sent.visibility === undefined || sent.visibility === stored.visibility)
    return privacy === privacyOf(stored)
      ? sent
      : { ...sent, visibility: privacy === 'public' ? 'public' : 'private' }
  const isHidden = sent.visibility === 'private'
  // Hidden covers 'private' as well as 'unlisted', so a stream that is already private is not
  // loosened to unlisted.
  if (isHidden === (privacy !== 'public')) return sent
  // The stored settings are the fallback because the returned object replaces them whole; chat and
  // destinations would be lost.
  const settings = recordOf(sent.streamingSettings ?? stored.streamingSettings)
  return { ...sent, streamingSettings: { ...settings, privacy: isHidden ? 'unlisted' : 'public' } }
}

/** Who wants to watch a private live stream registers, and waits until the host approves. */
function readPrivacy(sent: AnyRecord, stored: AnyRecord) {
  if (!('streamingSettings' in sent) || typeOf({ ...stored, ...sent }) !== 'live_stream') return {}
  if (privacyOf(sent) === 'private') return { require_registration: true, approval_mode: 'manual' as const }
  // On leaving 'private', only the approval is lifted. Whether people must register stays as it
  // was.
  return privacyOf(stored) === 'private' ? { approval_mode: 'auto' as const } : {}
}

/** Stream keys belong to streaming destinations: co-hosts load this record. */
function withoutStreamKeys(value: unknown): unknown {
  // Goes through lists and nested records, so a key at any depth is dropped, also when it is
  // spelled stream_key.
  if (Array.isArray(value)) return value.map(withoutStreamKeys)
  if (typeof value !== 'object' || value === null) return value
  const members = Object.entries(value).filter(([name]) => toCamelCase(name) !== 'streamKey')
  return Object.fromEntries(members.map(([name, member]) => [name, withoutStreamKeys(member)]))
}

/**
 * The changes that a request makes to a session, except its status: checked, and with the same
 * value in all copies of a field.
 */
export function readSessionChanges(content: AnyRecord, stored: AnyRecord = {}): AnyRecord {
  const fields = Object.entries(withoutPlatformFields('scheduled-meeting', content))
  const named = Object.fromEntries(fields.map(([name, value]) => [toCamelCase(name), value]))
  // Must come before the settings are read, because a changed visibility can add the streaming
  // settings that readPrivacy looks for.
  const sent = withOnePrivacy(named, stored)
  const sessionType = typeOf({ ...stored, ...sent })
  const blocks = sessionType === 'webinar' ? 'all' : 'stale'
  // The privacy comes last, so a private stream requires registration even if the request says it
  // doesn't.
  const settings = { ...readSettings(sent), ...readPrivacy(sent, stored) }
  // The checked parts follow the general settings and replace raw values of the same name, such as
  // unchecked guests or streaming settings with their keys.
  const changes = {
    ...writeWebinarSettings({ ...sent }, settings, stored, { blocks }),
    // Programs may send none, or write it in another way than the forms.
    sessionType,
    ...readInvitees(sent),
    ...readSeries(sent),
    ...readTimes(sent, stored),
    ...('streamingSettings' in sent && {
      streamingSettings: withoutStreamKeys(recordOf(sent.streamingSettings)),
    }),
  }
  return mergeSpellings(changes, stored)
}
