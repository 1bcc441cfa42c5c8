/*
 * Writes and sends the mails that registered people get about an event, from the confirmation to
 * the replay. One person's mail starts from the wording of its kind, gets a link and a calendar
 * file where that kind has them, and goes out as a letter; the list of registrations keeps the
 * result for confirmations. News for everybody is only queued as due work at first. The handler
 * that sendRounds sets up then goes through the registrations in small portions, and each portion
 * leaves a mark where the next one continues. Sessions and registrations are read again in each
 * round, so a mailing can stop halfway when the event's status changes.
 */
import { toInstant } from '@/public/model/eventFields'
import { buildPostEventReplayPath } from '@/public/model/replay/replayPaths'
import { readWebinarSetting } from '@/public/model/webinar/settingCopies'
import { isOwnerProved, mayTellOf } from '../../accounts/invites/mailLimits'
import { dueKind } from '../../ground/dueWork'
import { handleInRounds } from '../../ground/inRounds'
import { noneOf, within } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { type EventRecord, readFirstText, sessionsIn } from '../eventRecords'
import {
  lastReplayDayOf,
  nextStartOf,
  readMailSettings,
  readRegistrationSettings,
  readSchedule,
  replayEndOf,
  sessionWordOf,
  titleOf,
} from '../eventSettings'
import { personalLinkOf } from '../registrations/personalLinks'
import {
  hasSeat,
  registrationsIn,
  type StoredRegistration,
  TURNED_AWAY_STATUSES,
} from '../registrations/registration'
import { raiseVersion } from '../registrations/seats'
import { calendarFileOf } from './calendarFile'
import { deliver, type Delivery } from './deliver'
import { describeDates, describeDay, zoneNameOn } from './describeDates'
import { describeMoment, eventLetter } from './eventLetter'

/**
 * The optional parts decide what mailRegistrant adds: without a button the mail has no link, and
 * without a calendar value it has no file.
 */
interface Wording {
  subject: string
  heading: string
  /**
   * May contain empty strings, such as a note the host left blank. They are dropped before the
   * letter is written.
   */
  lines: string[]
  /**
   * "join" creates the personal link, which then also goes into the calendar file. "replay" leads
   * to the replay page instead.
   */
  button?: 'join' | 'replay'
  /**
   * "add" also serves for updates, because the file describes the session as it is now and
   * replaces the earlier entry. So the end of a series uses "add": "cancel" would mark the whole
   * entry as cancelled.
   */
  calendar?: 'add' | 'cancel'
}

/**
 * How soon an event starts. It may be sooner than the reminder's usual time, if the event was just
 * moved or the platform was down.
 */
function describeWait(session: EventRecord, now: number): string {
  // Without a next start the difference is zero, so the text becomes "now".
  const minutes = Math.round(((nextStartOf(session, now) ?? now) - now) / 60_000)
  if (minutes < 5) return 'now'
  if (minutes < 55) return `in ${minutes} minutes`
  // From 55 to 89 minutes it is "in one hour". At 90 minutes, 1.5 rounds up to "in 2 hours", so
  // "in 1 hours" can't appear.
  return minutes < 90 ? 'in one hour' : `in ${Math.round(minutes / 60)} hours`
}

/** Until when people can watch the replay: an open one is watched by its recording's link, which may end first. */
function describeReplayEnd({ records }: Platform, session: EventRecord): string {
  const { zone } = readSchedule(session)
  const lastDay = lastReplayDayOf(session)
  const isOpen = !readWebinarSetting(session, 'require_registration_for_replay')
  // If the replay requires registration, this is false, and only the last day of the replay
  // counts.
  const recording = isOpen && records.of(RECORDINGS).get(readFirstText(session, 'replay_recording_id'))
  const linkEnd = toInstant(recording ? recording.share.expiresAt : null)
  // A replay without an end counts as endless, so an expiry of the link is then the earlier one.
  const lastDayEnd = toInstant(replayEndOf(session)) ?? Infinity
  // If the link ends on Tuesday at noon and the replay on Friday, the mail names Tuesday with its
  // time. If the link ends on Saturday, the mail names Friday as a whole day.
  if (linkEnd !== null && linkEnd <= lastDayEnd)
    return `You can watch it until ${describeMoment(linkEnd, zone)}.`
  return lastDay
    ? `You can watch it until the end of ${describeDay(lastDay)} (${zoneNameOn(lastDay, zone)}).`
    : 'Watch it whenever it suits you.'
}

/** All that the platform writes to registered people by itself. */
function wordingsOf(platform: Platform, session: EventRecord) {
  // Every text is built for each mail, though only one is used. So all that is read here must also
  // work for sessions that the chosen kind doesn't fit, for example those without a next start or
  // a replay.
  const { clock } = platform
  const [title, noun, settings] = [titleOf(session), sessionWordOf(session), readMailSettings(session)]
  const joinLine = `Your personal link below takes you into the ${noun}.`
  const newLinkLine =
    'Your registration stays as it is, but your earlier link no longer works. Please use the one below.'
  const minutes = Math.round(readSchedule(session).durationMs / 60_000)
  const dates = describeDates(session, clock.now())
  // For a series, this also says that the other dates take place, which a first confirmation
  // doesn't need. For a single session both lists are empty.
  const changedDates = describeDates(session, clock.now(), { isChange: true })
  const wait = describeWait(session, clock.now())
  // The mail never quotes the passcode, it only says that one may be asked for.
  const askedLine = readRegistrationSettings(session).passcode
    ? "If the page asks who you are, use this email address and the passcode of the event. If you don't have it, ask the host."
    : 'If the page asks who you are, use this email address.'
  const isSeries = readSchedule(session).series.recurringEvent
  const tooLateLine = `The ${noun} is over. If there is a replay, you can watch it on the page where you registered, with this email address.`
  // One text serves both reminders, because the wait is worked out when the mail is written and
  // not taken from the reminder's name.
  const reminder: Wording = {
    subject: `Starting ${wait}: ${title}`,
    heading: `We start ${wait}`,
    lines: [joinLine, settings.reminderNote],
    button: 'join',
  }
  // A host's own subject or body replaces the standard one. Their body then also replaces the
  // sentence about the personal link, but the button still carries it.
  return {
    confirmation: {
      subject: settings.confirmationSubject || `You're registered: ${title}`,
      heading: "You're registered",
      lines: [
        settings.confirmationBody || `Your seat is saved. ${joinLine}`,
        ...dates,
        settings.confirmationNote,
      ],
      button: 'join',
      calendar: 'add',
    },
    approved: {
      subject: `You're in: ${title}`,
      heading: 'You have a seat',
      lines: [`The host has confirmed your registration. ${joinLine}`, ...dates, settings.confirmationNote],
      button: 'join',
      calendar: 'add',
    },
    approvedTooLate: {
      subject: `Your registration for ${title}`,
      heading: 'Your registration is approved',
      lines: [tooLateLine],
    },
    movedUp: {
      subject: `You're in: ${title}`,
      heading: 'You have a seat',
      lines: [
        `You were on the waitlist, and there is a seat for you now. ${joinLine}`,
        ...dates,
        settings.confirmationNote,
      ],
      button: 'join',
      calendar: 'add',
    },
    link: {
      subject: `Your link to ${title}`,
      heading: 'Here is your link',
      lines: [joinLine],
      button: 'join',
    },
    linkTooLate: {
      subject: `Your registration for ${title}`,
      heading: 'You are registered',
      lines: [tooLateLine],
    },
    invitationEnded: {
      subject: `You're still registered: ${title}`,
      heading: 'Your registration stays',
      lines: [
        `The host has taken back your invitation to run the ${noun} with them. You are still registered, and come as a guest.`,
        joinLine,
      ],
      button: 'join',
      calendar: 'add',
    },
    pending: {
      subject: `We have your registration for ${title}`,
      heading: 'Waiting for the host',
      lines: [
        'The host approves each registration. Once yours is approved, we will email your personal link.',
      ],
    },
    waitlisted: {
      subject: `You're on the waitlist for ${title}`,
      heading: "You're on the waitlist",
      lines: [
        'All seats are taken right now. As soon as there is one for you, we will email your personal link.',
      ],
    },
    declined: {
      subject: `Your registration for ${title}`,
      heading: 'Your registration was not approved',
      lines: ['The host could not give you a seat this time. Please contact the host if you have questions.'],
    },
    cancelled: {
      subject: `Your registration for ${title} was cancelled`,
      heading: 'Your registration was cancelled',
      lines: ['The host has cancelled your registration, and your personal link no longer works.'],
      calendar: 'cancel',
    },
    onHold: {
      subject: `Your seat at ${title}`,
      heading: 'You have no seat at the moment',
      lines: [
        'The host has put your registration on hold, so your personal link does not work now. If you get a seat again, we will email you.',
      ],
      calendar: 'cancel',
    },
    eventChanged: {
      subject: `New time: ${title}`,
      heading: `The ${noun} has a new time`,
      lines: ['Your registration stays as it is, and so does your personal link.', ...changedDates],
      button: 'join',
      calendar: 'add',
    },
    lengthChanged: {
      subject: `New length: ${title}`,
      heading: `The ${noun} has a new length`,
      lines: [`It now takes ${minutes} minutes, and starts as planned.`, ...changedDates],
      button: 'join',
      calendar: 'add',
    },
    datesChanged: {
      subject: `Changed dates: ${title}`,
      heading: `The dates of the ${noun} have changed`,
      lines: [...changedDates, 'Your registration stays as it is, and so does your personal link.'],
      button: 'join',
      calendar: 'add',
    },
    seriesEnded: {
      subject: `No more dates: ${title}`,
      heading: 'The series has ended',
      lines: [
        'The host has ended the series that you registered for. No more dates will follow, and there is nothing you need to do.',
      ],
      calendar: 'add',
    },
    eventMoved: {
      subject: `New link: ${title}`,
      heading: `The ${noun} has a new link`,
      lines: [newLinkLine, ...changedDates],
      button: 'join',
      calendar: 'add',
    },
    eventChangedAndMoved: {
      subject: `New time and link: ${title}`,
      heading: `The ${noun} has a new time and a new link`,
      lines: [newLinkLine, ...changedDates],
      button: 'join',
      calendar: 'add',
    },
    eventCancelled: {
      subject: `Cancelled: ${title}`,
      heading: `This ${noun} is cancelled`,
      lines: [
        `The host has cancelled ${isSeries ? 'all coming dates of ' : ''}the ${noun} that you registered for. There is nothing you need to do.`,
      ],
      calendar: 'cancel',
    },
    dayBefore: reminder,
    hourBefore: reminder,
    replay: {
      subject: `Watch the replay: ${title}`,
      heading: 'The replay is ready',
      lines: [`${describeReplayEnd(platform, session)} ${askedLine}`],
      button: 'replay',
    },
  } satisfies Record<string, Wording>
}

/**
 * The kinds are the keys of the texts above, so a new text is a new kind. This works because
 * "satisfies" checks the texts and still keeps their exact keys.
 */
export type RegistrantMail = keyof ReturnType<typeof wordingsOf>

/** The host's list shows whether these mails were delivered. */
const CONFIRMATIONS: readonly RegistrantMail[] = ['confirmation', 'approved', 'movedUp', 'link']

/**
 * Mails one person, even if such mails are switched off for the event. Null if they have no
 * address.
 */
export function mailRegistrant(
  platform: Platform,
  registration: StoredRegistration,
  kind: RegistrantMail,
): Delivery | null {
  if (!registration.email) return null
  const session = sessionsIn(platform).need(registration.webinarId)
  // This result is returned but not stored, so the host's list keeps the status it had.
  if (registration.awaitsHostProof && !isOwnerProved(platform, session.ownerId)) return 'failed'
  // The type is written out because some texts have no button or calendar, and reading these from
  // the exact types would not compile.
  const { subject, heading, lines, button, calendar }: Wording = wordingsOf(platform, session)[kind]
  const link = button === 'join' ? personalLinkOf(platform, registration) : undefined
  const replayPath = buildPostEventReplayPath(
    session.id,
    readFirstText(session, 'replay_access'),
    readFirstText(session, 'replay_share_token'),
  )
  // All three must hold: the kind has a file, the person has an entry to update, and the event
  // attaches calendars. Somebody on the waitlist gets the mail about a cancelled event without a
  // file.
  const hasFile =
    calendar !== undefined &&
    hasCalendarEntry(kind, registration) &&
    readMailSettings(session).attachesCalendar
  const isCancelled = calendar === 'cancel'
  const { registrationVersion: decisions } = registration
  // The version is added to the seconds between the session's creation and its last change. With
  // 120 seconds and version 3 the file has number 123, so a decision about the person counts as
  // newer even if the session stayed the same. A session without a time gives no file.
  const file = hasFile ? calendarFileOf(session, { link, isCancelled, decisions }) : null
  const message = eventLetter(platform, session, {
    to: registration.email,
    subject,
    heading,
    lines: [`Hello ${registration.firstName || 'there'},`, ...lines.filter(Boolean)],
    ...(button === 'replay' && {
      links: [{ label: 'Watch the replay', address: platform.origin + replayPath }],
    }),
    ...(link && {
      links: [{ label: `Join the ${sessionWordOf(session)}`, address: link }],
      smallPrint: 'The link holds your seat, so please keep it to yourself.',
    }),
    ...(file && { attachments: [file] }),
  })
  // The limit is asked for this address at this event. If it refuses, nothing is sent or queued
  // for later, and the result looks like a failed delivery.
  const delivery = mayTellOf(platform, `${session.id} ${registration.email}`)
    ? deliver(platform, message)
    : 'failed'
  // Other kinds, such as reminders, leave the status alone. An unchanged status isn't written
  // again.
  if (CONFIRMATIONS.includes(kind) && delivery !== registration.confirmationEmailStatus) {
    registrationsIn(platform).update(registration.id, { confirmationEmailStatus: delivery })
    // A first mail that is sent normally doesn't raise the version. A first one that fails does,
    // and so does a later change, for example from "failed" to "sent".
    if (delivery !== 'sent' || registration.confirmationEmailStatus) raiseVersion(platform, registration)
  }
  return delivery
}

/** Only people with a seat got a calendar entry that has to be updated. */
const hasCalendarEntry = (kind: RegistrantMail, registration: StoredRegistration) =>
  kind === 'cancelled' || kind === 'onHold' || hasSeat(registration)

/**
 * One portion of a mailing as it waits in the due work. It names the session by its id and holds
 * no copy, so a round sees the latest title, time and status.
 */
interface Round {
  sessionId: string
  kind: RegistrantMail
  /**
   * People who registered from here on have already got this mail, or registered after the change.
   */
  before?: string
  /** People who already know the news, as they are invited, too. */
  told?: readonly string[]
}

/**
 * Adding, listing and handling must all use this same kind, or queued rounds would not be found.
 */
const ROUND = dueKind<Round>('registrant-mails')
/** How many people are mailed before other requests get their turn. */
const PEOPLE_IN_A_ROUND = 20

/**
 * Tells everybody with a seat of a new time or room; of a cancellation also those who wait for one. Nobody who has
 * only signed up for the replay of an earlier date.
 */
export function mailAllRegistrants(
  platform: Platform,
  { id: sessionId }: EventRecord,
  kind: RegistrantMail,
  invited: readonly string[],
) {
  // Invited people without a registration would not be mailed anyway, so they are left out of the
  // list that travels from round to round. Addresses are later compared exactly, so they must be
  // spelled as in the registration.
  const isRegistered = (email: string) =>
    registrationsIn(platform).find({ webinarId: sessionId, email }) !== null
  // Without "before", the first round begins with the newest registration.
  platform.due.add(ROUND, { sessionId, kind, told: invited.filter(isRegistered) })
}

/**
 * Whether some registrants of a host must still be mailed. Their registrations must stay until
 * then.
 */
export const isMailingRegistrants = (platform: Platform, ownerId: string): boolean =>
  platform.due
    .listUnderWay(ROUND)
    .some(({ sessionId }) => sessionsIn(platform).get(sessionId)?.ownerId === ownerId)

/**
 * Returns the next round, or null when the mailing is finished or no longer applies.
 */
function mailRound(platform: Platform, { sessionId, kind, before, told = [] }: Round): Round | null {
  // Works in both directions: news of a new time stops once the event is cancelled, and a
  // cancellation stops if the event is no longer cancelled.
  const isCancellation = kind === 'eventCancelled'
  // It may have been cancelled since the last round.
  if ((sessionsIn(platform).get(sessionId)?.status === 'cancelled') !== isCancellation) return null
  // The limit counts the people found here, before those without a seat or with earlier news are
  // skipped. A round may therefore mail fewer than 20 people, or nobody.
  const people = registrationsIn(platform).list(
    {
      webinarId: sessionId,
      type: noneOf(['replay']),
      status: noneOf(TURNED_AWAY_STATUSES),
      id: within({ before }),
    },
    { descending: true, limit: PEOPLE_IN_A_ROUND },
  )
  // The result isn't looked at, so a failed delivery to one person neither ends the round nor
  // repeats it.
  for (const one of people)
    if ((isCancellation || hasSeat(one)) && !told.includes(one.email)) mailRegistrant(platform, one, kind)
  // A full portion means that there may be more. With 45 people the rounds find 20, 20 and 5, and
  // the third one ends the mailing. With 40, a third round finds nobody and ends it.
  return people.length === PEOPLE_IN_A_ROUND ? { sessionId, kind, before: people.at(-1)?.id, told } : null
}

/** The first people are told at once, the others round by round. */
export const sendRounds = (platform: Platform) =>
  handleInRounds(platform.due, ROUND, (round) => mailRound(platform, round))
