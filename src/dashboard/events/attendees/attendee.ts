/*
 * Turns a raw registration, whose facts may sit under several spellings, into one flat attendee
 * that the filters, the CSV export and the campaign panel read. readAttendee settles status, type
 * and minutes first, because the flags for attendance and replay are derived from them, and
 * spreads in the names from readNames. The raw record stays on the result, so that readers can
 * still reach fields that get no name here. firstId and registeredAtOf also serve the loader,
 * which works on raw records.
 */
import { type AnyRecord, firstField, idText, numberOf, recordOf } from '@protocol/fields'
import { registrationStatus } from '@/dashboard/registrants/model/registrant'
import { textField } from '@/lib/api/answers'
import { text } from '@/lib/language/translate'
import { toInstant } from '@/public/model/eventFields'

/** One person's registration for one event, as the API answers it: a field may come in either spelling. */
export type WebinarRegistration = Readonly<AnyRecord>

export const UNNAMED_ATTENDEE = text('Unnamed attendee')

/**
 * Two names for one type have to become equal here, since the type filter compares exactly.
 */
const TYPE_ALIASES = new Map([
  ['post_event', 'post'],
  ['replay_viewer', 'replay'],
])

/** The first of these fields that holds an id; empty for none. */
export const firstId = (record: Readonly<AnyRecord>, ...names: string[]): string =>
  names.map((name) => idText(record[name]).trim()).find(Boolean) ?? ''

/** When somebody registered, in milliseconds; null when that is not known. */
export const registeredAtOf = (record: WebinarRegistration): number | null =>
  toInstant(firstField(record, 'registeredAt', 'registered_at', 'created_date', 'createdAt'))

function readNames(record: WebinarRegistration) {
  const first = textField(record, 'firstName', 'first_name')
  const last = textField(record, 'lastName', 'last_name')
  // A record with nothing but an email shows that email as its name, while ownName stays empty. So
  // a reader can tell a given name from a fallback.
  const ownName = textField(record, 'name', 'full_name') || `${first} ${last}`.trim()
  const name = ownName || textField(record, 'email') || UNNAMED_ATTENDEE
  // "Ada van Dam" without separate name fields gives the first name "Ada" and the last name "van
  // Dam".
  const [firstWord = '', ...otherWords] = name.trim().split(/\s+/)
  return { ownName, name, firstName: first || firstWord, lastName: last || otherWords.join(' ') }
}

/** A registration with each fact under one name. */
export function readAttendee(record: WebinarRegistration) {
  // Only the boolean true counts, so a missing field reads as no.
  const isSet = (...names: string[]) => firstField(record, ...names) === true
  // Later spreads win: a key in formData replaces the same key in customFields, and that one the
  // key in custom_fields.
  const answers = {
    ...recordOf(record.custom_fields),
    ...recordOf(record.customFields),
    ...recordOf(record.formData),
  }
  const status = registrationStatus(record)
  const type =
    textField(record, 'type', 'registration_type', 'registrationType').trim().toLowerCase() || 'pre'
  const registeredFor = TYPE_ALIASES.get(type) ?? type
  const seconds = numberOf(firstField(record, 'total_duration_seconds', 'totalDurationSeconds'))
  // 30 seconds round to 1 minute and 20 seconds to 0, and a negative duration is held at 0. One
  // whole minute is enough to count as attended below, whatever the status says.
  const minutes = Math.max(0, Math.round(seconds / 60))
  return {
    ...readNames(record),
    record,
    answers,
    status,
    minutes,
    id: firstId(record, 'id', '_id'),
    email: textField(record, 'email'),
    company: textField(record, 'company', 'company_name') || textField(answers, 'company', 'company_name'),
    phone: textField(record, 'phone') || textField(answers, 'phone', 'phone_number'),
    type: registeredFor,
    registeredAt: registeredAtOf(record),
    rejoins: numberOf(firstField(record, 'rejoin_count', 'rejoinCount')),
    hasAttended:
      ['attended', 'partial_attendance'].includes(status) ||
      isSet('attended_live', 'attendedLive') ||
      minutes > 0,
    isNoShow: status === 'no_show' || isSet('is_no_show', 'isNoShow'),
    hasAsked: isSet('asked_question', 'askedQuestion'),
    hasWatchedReplay: isSet('watched_replay', 'watchedReplay') || status === 'replay_viewer',
    isOverridden: isSet('manual_status_override', 'manualStatusOverride'),
    isCertificateEligible: isSet('certificate_eligible', 'certificateEligible'),
    isReplayEligible: isSet('replay_eligible', 'replayEligible'),
  }
}

export type EventAttendee = ReturnType<typeof readAttendee>

export const readAttendees = (records: readonly WebinarRegistration[]): EventAttendee[] =>
  records.map(readAttendee)
