import { type AnyRecord, cutText, listOf, numberOf, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import type { HostControls } from '@protocol/room/records'
import { normalizeZoneName, readZonedInstant } from '@/lib/time/wallClock'
import { heldStartOf } from '@/public/model/event-state/heldStart'
import { nextRecurringOccurrence } from '@/public/model/event-state/nextRecurringOccurrence'
import { toInstant } from '@/public/model/eventFields'
import { isSetFlag } from '@/public/model/join/isOpenAccessWebinar'
import { registrationEmailsEnabled } from '@/public/model/page/registrationEmails'
import { readQuestions, type RegistrationQuestion } from '@/public/model/page/registrationQuestions'
import { isLiveStreamType } from '@/public/model/page/sessionNoun'
import {
  hasWebinarSetting,
  readWebinarSetting,
  readWebinarSettings,
} from '@/public/model/webinar/settingCopies'
import type { Platform } from '../platform'
import { readFirstText, isVisit, readFirst } from './eventRecords'

/**
 * The settings of a session that the platform uses. The hosts' forms store most of them in several
 * places.
 */

/** The first of the places with a value. A place is a field, or "block.field". */
export const readSetting = (session: AnyRecord, ...places: string[]): unknown =>
  places
    .map((place) =>
      place.split('.').reduce<unknown>((block, name) => readFirst(recordOf(block), name), session),
    )
    .find((value) => value !== undefined)

/** The last day of a session's replay, as "2027-01-10". Empty if it has none. */
export const lastReplayDayOf = (session: AnyRecord): string =>
  textOf(readSetting(session, 'replayExpirationDate', 'email_automation.replay_expiration_date')).slice(0, 10)

/** When that day is over on the clocks of the event. Null for a replay without an end. */
export function replayEndOf(session: AnyRecord): string | null {
  const end = readZonedInstant(`${lastReplayDayOf(session)}T23:59:59`, readSchedule(session).zone)
  return Number.isFinite(end) ? new Date(end).toISOString() : null
}

/** Registration is required as soon as one of the places where hosts set it says so. Patients are invited instead. */
export const needsRegistration = (platform: Pick<Platform, 'records'>, session: AnyRecord): boolean =>
  !isVisit(platform, session) &&
  ['require_registration', 'webinar_settings.require_registration'].some((place) =>
    isSetFlag(readSetting(session, place)),
  )

/** Whether a meeting is for certain people, and so may be called after them. */
export const isForInvited = (platform: Pick<Platform, 'records'>, session: AnyRecord): boolean =>
  listOf(session.invitees).length > 0 && !needsRegistration(platform, session)

/** A meeting with a single guest is often called after them. When they change, so does its title. */
export const isForOne = (platform: Pick<Platform, 'records'>, session: AnyRecord): boolean =>
  isForInvited(platform, session) && listOf(session.invitees).length === 1

export const hasWaitingRoom = (session: AnyRecord): boolean =>
  isSetFlag(
    readSetting(session, 'waiting_room_enabled', 'waitingRoom', 'webinar_settings.waiting_room_enabled'),
  )

/** Only webinars have this setting. If it is missing, the stage opens in the usual layout. */
const followsSpeaker = (session: AnyRecord) =>
  nounOf(session) === 'webinar' &&
  hasWebinarSetting(session, 'auto_spotlight') &&
  readWebinarSetting(session, 'auto_spotlight')

/**
 * The host controls with which a session's live room starts. They only add restrictions: a room's
 * own waiting room, for example, stays on.
 */
export function readStartingControls(session: AnyRecord): Partial<HostControls> {
  const settings = readWebinarSettings(session)
  const { chat_enabled, reactions_enabled } = settings
  const isOffInStream = (name: string) => readSetting(session, `streaming_settings.${name}`) === false
  return {
    ...(hasWaitingRoom(session) && { waitingRoomEnabled: true }),
    ...((!chat_enabled || isOffInStream('enable_chat')) && { chatDisabledForAll: true }),
    ...((!reactions_enabled || isOffInStream('enable_reactions')) && { allowGuestReactions: false }),
    ...(!settings.show_attendee_list && { peopleListHidden: true }),
    ...(!settings.show_attendee_count && { headCountHidden: true }),
    ...(!settings.allow_q_and_a && { questionsOff: true }),
    ...(!settings.allow_polls && { pollsOff: true }),
    ...(!settings.co_host_manage_stage && { cohostStageOff: true }),
    ...(!settings.allow_stage_access && { stageAccessOff: true, allowGuestRaiseHand: false }),
    ...(followsSpeaker(session) && { speakerLayout: true }),
    // `recordingOff` is set because the hosts may have opened the room before, with a preset that
    // switches recording off.
    ...(settings.auto_record && { recordsByItself: true, recordingOff: false }),
  }
}

/** What only an event's settings switch. The Studio has no switches for these. */
const SWITCHED_BY_EVENT = {
  chatDisabledForAll: false,
  allowGuestReactions: true,
  questionsOff: false,
  pollsOff: false,
  peopleListHidden: false,
  headCountHidden: false,
  cohostStageOff: false,
  stageAccessOff: false,
  recordsByItself: false,
}

type Switched = keyof typeof SWITCHED_BY_EVENT

/** What a saved change switches in the running session: its hosts may only be rehearsing. */
export function changedControls(before: AnyRecord, saved: AnyRecord): Partial<HostControls> {
  const had = { ...SWITCHED_BY_EVENT, ...readStartingControls(before) }
  const has = { ...SWITCHED_BY_EVENT, ...readStartingControls(saved) }
  const names = (Object.keys(SWITCHED_BY_EVENT) as Switched[]).filter((name) => had[name] !== has[name])
  const changes: Partial<HostControls> = Object.fromEntries(names.map((name) => [name, has[name]]))
  return changes.recordsByItself ? { ...changes, recordingOff: false } : changes
}

export const nounOf = (session: AnyRecord) =>
  readFirstText(session, 'session_type') === 'meeting' ? 'meeting' : 'webinar'

/**
 * Limits for names, addresses and subjects, and for the texts that hosts add to mails. Each is
 * written into hundreds of mails.
 */
const LONGEST_LINE = 254
const LONGEST_TEXT = 20_000

/** What mails call this session. */
export const sessionWordOf = (session: AnyRecord): string =>
  isLiveStreamType(readFirstText(session, 'session_type')) ? 'live stream' : nounOf(session)

export const titleOf = (session: AnyRecord): string =>
  cutText(readFirstText(session, 'title', 'name', 'roomName'), LONGEST_LINE) ||
  `Untitled ${sessionWordOf(session)}`

export interface RegistrationSettings {
  /** Null for no limit. */
  capacity: number | null
  hasWaitlist: boolean
  approvalMode: 'auto' | 'manual'
  /** Empty when none is asked for. */
  passcode: string
  questions: RegistrationQuestion[]
}

/** Who gets a seat, and what they are asked. */
export function readRegistrationSettings(session: AnyRecord): RegistrationSettings {
  const read = (...places: string[]) => readSetting(session, ...places)
  const capacity = Math.floor(numberOf(read('capacity_limit', 'webinar_settings.capacity_limit')))
  const asksPasscode = isSetFlag(read('require_passcode', 'webinar_settings.require_passcode'))
  return {
    capacity: capacity > 0 ? capacity : null,
    hasWaitlist: isSetFlag(read('enable_waitlist', 'waitlist_enabled', 'webinar_settings.enable_waitlist')),
    approvalMode: read('approval_mode', 'registrationApprovalMode') === 'manual' ? 'manual' : 'auto',
    passcode: asksPasscode ? trimmedTextOf(read('passcode', 'webinar_settings.passcode')) : '',
    questions: readQuestions(read('webinar_settings.custom_registration_fields', 'registration_fields')),
  }
}

/**
 * Whether an event's pages ask for its passcode. After the event it protects the replay. Before,
 * people only enter it when they register.
 */
export const asksPasscode = (
  platform: Pick<Platform, 'records'>,
  session: AnyRecord,
  isOver: boolean,
): boolean =>
  readRegistrationSettings(session).passcode !== '' && (isOver || needsRegistration(platform, session))

/** Which mails go out by themselves, and what the host adds to them. */
export function readMailSettings(session: AnyRecord) {
  const isOn = (...places: string[]) => readSetting(session, ...places) !== false
  const words = (...places: string[]) => cutText(trimmedTextOf(readSetting(session, ...places)), LONGEST_TEXT)
  const line = (...places: string[]) => cutText(words(...places), LONGEST_LINE)
  return {
    fromName: line('emailFromName', 'email_automation.from_name', 'host_name', 'yourName'),
    replyTo: line('emailReplyTo', 'email_automation.reply_to', 'host_email'),
    sendsConfirmation: registrationEmailsEnabled(session) !== false,
    confirmationSubject: line('confirmationEmailSubject', 'confirmation_email.subject'),
    confirmationBody: words('confirmationEmailBody', 'confirmation_email.body'),
    confirmationNote: words('confirmationEmailAdditionalCopy', 'confirmation_email.additional_copy'),
    attachesCalendar: isOn('includeCalendarFile', 'confirmation_email.include_calendar'),
    remindsDayBefore: isOn(
      'reminderEmail24h',
      'email_automation.reminderEmail24h',
      'email_automation.reminder_email_24h',
    ),
    remindsHourBefore: isOn(
      'reminderEmail1h',
      'email_automation.reminderEmail1h',
      'email_automation.reminder_email_1h',
    ),
    reminderNote: words('reminderEmailAdditionalCopy', 'email_automation.reminder_email_additional_copy'),
    sendsReplay: isOn('replayEmailEnabled', 'email_automation.replay_email_enabled'),
    offersTexts: readSetting(session, 'smsReminders') === true,
  }
}

export interface Schedule {
  /** Of a series, its first occurrence; null for a session without a time. */
  startMs: number | null
  durationMs: number
  zone: string
  /** What the rules of a series read; `recurringEvent` is false for a single session. */
  series: { recurringEvent: boolean; frequency: string; recurrenceEndDate: string; excludedDates: string[] }
}

/** When a session takes place. */
export function readSchedule(session: AnyRecord): Schedule {
  const startMs = toInstant(readFirst(session, 'scheduled_start', 'scheduledStartTime', 'date_time_start'))
  const endMs = toInstant(readFirst(session, 'scheduled_end', 'scheduledEndTime'))
  const minutes = numberOf(readFirst(session, 'duration_minutes', 'duration')) || 60
  return {
    startMs,
    durationMs: startMs && endMs && endMs > startMs ? endMs - startMs : minutes * 60_000,
    zone: normalizeZoneName(readFirstText(session, 'timezone')),
    series: {
      recurringEvent: readFirst(session, 'recurringEvent') === true,
      frequency: readFirstText(session, 'frequency').toLowerCase() || 'weekly',
      recurrenceEndDate: readFirstText(session, 'recurrenceEndDate', 'endDate').slice(0, 10),
      excludedDates: listOf(readFirst(session, 'excludedDates')).map(textOf),
    },
  }
}

/**
 * The next start of a session. In a series, this is the next meeting that hasn't been held. Null if
 * there is none.
 */
export function nextStartOf(session: AnyRecord, now: number): number | null {
  const { startMs, durationMs, zone, series } = readSchedule(session)
  const times = { scheduled_start: startMs, duration_minutes: durationMs / 60_000, timezone: zone }
  const [started_at, ended_at] = ['started_at', 'ended_at'].map((name) => readFirst(session, name))
  const next = nextRecurringOccurrence({ ...series, ...times, started_at, ended_at }, now)
  if (!next) return startMs
  return next.exhausted ? null : Number(next.start)
}

/**
 * The start that pages show. If the session was held at another time than planned, it is that time.
 */
export function shownStartOf(session: AnyRecord, now: number): number | null {
  const { startMs, series } = readSchedule(session)
  return heldStartOf({ ...session, ...series, scheduled_start: startMs }, now) ?? nextStartOf(session, now)
}

/**
 * Whether a session got a later date while it was held, or since: its people have been mailed that one. A series goes
 * on anyway.
 */
export function isPutOff(session: AnyRecord, now: number): boolean {
  const { startMs, series } = readSchedule(session)
  return !series.recurringEvent && startMs !== session.startedFor && Number(startMs) > now
}

/** Hosts arrive this long before the start. */
const SOON_MS = 30 * 60_000

/** Whether hosts or guests may come to a session now. */
export function isDue(session: AnyRecord, now: number): boolean {
  const startMs = nextStartOf(session, now)
  return startMs !== null && startMs - SOON_MS <= now && now < startMs + readSchedule(session).durationMs
}

/** How long after its planned end an appointment still lets its patient in: doctors run late. */
export const LATE_MS = 3 * 3_600_000

/** Whether the time of an appointment is up, however late its doctor runs. */
export function isPastAppointment(session: AnyRecord, now: number): boolean {
  const startMs = nextStartOf(session, now - LATE_MS)
  return startMs === null || now >= startMs + readSchedule(session).durationMs + LATE_MS
}

/** Hosts open their room long before the start. */
const EARLY_MS = 12 * 3_600_000

/** When the planned time ends of the running or latest meeting of an event, or of the one that began at a time. */
export function endOfRun(
  session: AnyRecord,
  startedAt = toInstant(readFirst(session, 'started_at')) ?? NaN,
): number {
  const plannedStart = nextStartOf(session, startedAt) ?? 0
  const isEarly = startedAt < plannedStart && plannedStart < startedAt + EARLY_MS
  return (isEarly ? plannedStart : startedAt) + readSchedule(session).durationMs
}
