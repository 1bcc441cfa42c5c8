import { listOf, textOf } from '@protocol/fields'
import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import { linksToAccount } from '../../accounts/invites/linksToAccount'
import { delayMail } from '../../accounts/invites/mailLimits'
import { noneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { type EventRecord, readFirstText, sessionsIn } from '../eventRecords'
import { needsRegistration, readSchedule, sessionWordOf, titleOf } from '../eventSettings'
import { calendarFileOf } from '../mails/calendarFile'
import { deliver, type Delivery } from '../mails/deliver'
import { describeDates } from '../mails/describeDates'
import { eventLetter, hostNameOf } from '../mails/eventLetter'
import { mailRegistrant } from '../mails/registrantMails'
import { publicityOf } from '../publicEvent'
import { sumEarlierAttendance } from '../registrations/attendance'
import { removeRegistration, setRegistrationStatus } from '../registrations/decisions'
import { personalLinkOf } from '../registrations/personalLinks'
import { putOutOfRoom } from '../registrations/putOutOfRoom'
import {
  findRegistration,
  registrationsIn,
  STATUSES_WITHOUT_SEAT,
  type StoredRegistration,
} from '../registrations/registration'
import { inviteSpeaker, speakerLinkOf, speakersIn } from '../speakers/speakers'
import { type Invitee, typeOf } from './readSessionChanges'
import { lifecycleOf, linksOf } from './showSession'

type Role = 'guest' | 'co-host' | 'presenter' | 'speaker'
type News = 'invited' | 'changed' | 'cancelled'

const MAX_SPEAKERS = 500

/**
 * The speakers who got their link from the host and not by mail. They need to know of changes like
 * everybody who is invited.
 */
function listLinkedSpeakers(platform: Platform, before: EventRecord): string[] {
  const { presenter_emails } = readWebinarSettings(before)
  return speakersIn(platform)
    .list({ webinarId: before.id, untilEndIn: null }, { descending: true, limit: MAX_SPEAKERS })
    .map(({ email }) => email)
    .filter((email) => !presenter_emails.includes(email))
}

/**
 * The people who have the session in their calendar, by address. Empty for drafts and cancelled
 * sessions.
 */
function invitedTo(session: EventRecord | null, speakers: readonly string[]): Map<string, Role> {
  if (!session || ['draft', 'cancelled'].includes(readFirstText(session, 'status'))) return new Map()
  const { co_host_emails, presenter_emails } = readWebinarSettings(session)
  return new Map<string, Role>([
    ...(listOf(session.invitees) as Invitee[]).map(({ email }) => [email, 'guest'] as const),
    ...speakers.map((email) => [email, 'speaker'] as const),
    ...presenter_emails.map((email) => [email, 'presenter'] as const),
    ...co_host_emails.map((email) => [email, 'co-host'] as const),
  ])
}

/** Whether a session takes place at other times than before. */
export const hasNewTimes = (before: EventRecord, after: EventRecord): boolean =>
  JSON.stringify(readSchedule(before)) !== JSON.stringify(readSchedule(after))

const changesCalendars = (before: EventRecord, after: EventRecord) =>
  hasNewTimes(before, after) ||
  ['title', 'description', 'room_id'].some(
    (field) => readFirstText(before, field) !== readFirstText(after, field),
  )

/** The registration of an invited person. With it they can still come when the invitation ends. */
const findSeat = (platform: Platform, { id: webinarId }: EventRecord, email: string) =>
  registrationsIn(platform).find({ webinarId, email, status: noneOf(STATUSES_WITHOUT_SEAT) })

/** Ends a guest's registration together with their invitation. */
function endSeat(platform: Platform, seat: StoredRegistration) {
  const hasHistory = seat.isNoShow !== undefined || sumEarlierAttendance(platform, [seat.id]).size > 0
  // The figures of a course still count who has left it.
  if (hasHistory) setRegistrationStatus(platform, seat.id, 'cancelled')
  else removeRegistration(platform, seat)
}

/** Somebody whose registration was cancelled can't register again, although they are invited now. */
function renewSeat(platform: Platform, session: EventRecord, email: string) {
  const registration = findRegistration(platform, session.id, email)
  if (registration?.status === 'cancelled') setRegistrationStatus(platform, registration.id, 'registered')
}

/**
 * The way in for an invited person. Presenters of a webinar get a personal link, because only that
 * brings them on stage.
 */
function wayIn(platform: Platform, session: EventRecord, email: string, role: Role) {
  const links = linksOf(platform, session, email)
  const join = (address: string) => ({ label: 'Join', address })
  if (role === 'guest' && needsRegistration(platform, session)) {
    const seat = findSeat(platform, session, email)
    return seat ? join(personalLinkOf(platform, seat)) : { label: 'Register', address: links.registration }
  }
  if (role === 'guest') return join(links.guest)
  if (role === 'co-host' || typeOf(session) !== 'webinar') return join(links.start)
  return join(speakerLinkOf(platform, session, inviteSpeaker(platform, session, { email })))
}

/** Their link ends with the invitation. */
export function withdrawSpeaker(platform: Platform, { id: webinarId }: EventRecord, email: string) {
  for (const speaker of speakersIn(platform).list({ webinarId, email })) {
    speakersIn(platform).remove(speaker.id)
    putOutOfRoom(platform, speaker)
  }
}

function mailInvitation(
  platform: Platform,
  session: EventRecord,
  to: string,
  role: Role,
  news: News,
  isNew: boolean,
): Delivery {
  if (delayMail(platform, session.ownerId, to, { isNew, isOwed: news === 'cancelled' }) > 0) return 'failed'
  const [title, host] = [titleOf(session), hostNameOf(platform, session) || 'The host']
  const way = news === 'cancelled' ? undefined : wayIn(platform, session, to, role)
  const link = way?.address
  const isSeries = readSchedule(session).series.recurringEvent
  // A change names nobody: a colleague may have made it.
  const [subject, heading, line] = {
    invited: [
      'Invitation',
      "You're invited",
      `${host} invites you to “${title}”${role === 'guest' ? '' : ` as ${role}`}.`,
    ],
    changed: [
      'Updated invitation',
      'Something has changed',
      `“${title}” has changed. This is how it stands now. It takes ${Math.round(readSchedule(session).durationMs / 60_000)} minutes.`,
    ],
    cancelled:
      readFirstText(session, 'status') === 'cancelled'
        ? [
            'Cancelled',
            `This ${sessionWordOf(session)} is cancelled`,
            isSeries ? `All coming dates of “${title}” are cancelled.` : `“${title}” will not take place.`,
          ]
        : ['Cancelled', 'This invitation is cancelled', `You are no longer invited to “${title}”.`],
  }[news]
  const decisions = findRegistration(platform, session.id, to)?.registrationVersion
  const file = calendarFileOf(session, {
    link,
    linkLabel: way?.label,
    isCancelled: news === 'cancelled',
    decisions,
  })
  const message = eventLetter(platform, session, {
    to,
    subject: `${subject}: ${title}`,
    heading,
    lines: [
      line ?? '',
      role === 'co-host' && link
        ? `Open your link while you are signed in as ${to}, and you can help to run it.`
        : '',
      ...(link ? describeDates(session, platform.clock.now(), { isChange: news === 'changed' }) : []),
      readFirstText(session, 'description'),
    ].filter(Boolean),
    links: way ? [...(role === 'co-host' ? linksToAccount(platform, to, way.address) : []), way] : [],
    attachments: file ? [file] : [],
  })
  return deliver(platform, message)
}

/**
 * Mails invited people what a saved change means for them, and stores in the session who couldn't
 * be reached. With `retries`, these people are mailed again. `told` are those who know now how the
 * event stands.
 */
export function sendInvitations(
  platform: Platform,
  before: EventRecord | null,
  after: EventRecord,
  { retries = false } = {},
) {
  const speakers = before ? listLinkedSpeakers(platform, before) : []
  const [were, are] = [invitedTo(before, speakers), invitedTo(after, speakers)]
  const missed = listOf(after.undeliveredTo).map(textOf)
  const isChanged = before !== null && changesCalendars(before, after)
  // Guests could not come in any more with the link that they have.
  const mustRegisterNow =
    before !== null && !needsRegistration(platform, before) && needsRegistration(platform, after)
  // Changes to a finished session must not invite anybody to it.
  const isOver = before !== null && [before, after].every((one) => lifecycleOf(platform, one) === 'ended')
  const newsFor = (email: string): News | null => {
    if (isOver && !retries) return null
    if (!are.has(email)) return 'cancelled'
    // Each role has its own link, and a former presenter's link has stopped working.
    if (were.get(email) !== are.get(email) || (retries && missed.includes(email))) return 'invited'
    const hasToRegister = mustRegisterNow && are.get(email) === 'guest' && !findSeat(platform, after, email)
    return isChanged || hasToRegister ? 'changed' : null
  }
  // Also of a draft or a cancelled event, which nobody has in their calendar.
  const listedBefore = new Set((listOf(before?.invitees) as Invitee[]).map(({ email }) => email))
  const deliveries = new Map<string, Delivery>()
  const told: string[] = []
  for (const [email, role] of new Map([...were, ...are])) {
    const news = newsFor(email)
    if (were.get(email) === 'presenter' && are.get(email) !== 'presenter')
      withdrawSpeaker(platform, after, email)
    // Uninvited people get the details that they knew. The session may be for somebody else now.
    const { status, updatedAt } = after
    const known = news === 'cancelled' && before ? { ...before, status, updatedAt } : after
    // A person who never got an invitation counts as new, whatever mail they get now.
    const isNew = !were.has(email) || role === 'speaker' || missed.includes(email)
    const isTakenOff = news === 'cancelled' && lifecycleOf(platform, after) === 'published'
    const seat = isTakenOff ? findSeat(platform, after, email) : null
    // Guests of an event that isn't public know the way to its registration from their invitation.
    const losesSeat = seat && role === 'guest' && publicityOf(platform, known) !== 'listed'
    if (seat && role !== 'guest') mailRegistrant(platform, seat, 'invitationEnded')
    if ((seat && !losesSeat) || !news) continue
    if (role === 'guest' && !listedBefore.has(email)) renewSeat(platform, after, email)
    const delivery = mailInvitation(platform, known, email, role, news, isNew)
    if (seat) endSeat(platform, seat)
    deliveries.set(email, delivery)
    const isOfEvent = news !== 'cancelled' || status === 'cancelled'
    if (isOfEvent && delivery !== 'failed') told.push(email)
  }
  if (deliveries.size === 0) return { session: after, told, inviteEmailResults: { queued: false } }

  const outcomes = new Set(deliveries.values())
  const undeliveredTo = [...are.keys()].filter((email) =>
    deliveries.has(email) ? deliveries.get(email) === 'failed' : missed.includes(email),
  )
  const state =
    undeliveredTo.length > 0 ? 'failed' : (['captured', 'retrying'] as const).find((one) => outcomes.has(one))
  const calendarDelivery = state && { state, failed: undeliveredTo.length }
  return {
    session: sessionsIn(platform).update(after.id, { undeliveredTo, calendarDelivery }),
    told,
    inviteEmailResults: outcomes.has('captured')
      ? { delivery: 'capture', queued: false }
      : { queued: outcomes.has('sent') || outcomes.has('retrying') },
  }
}
