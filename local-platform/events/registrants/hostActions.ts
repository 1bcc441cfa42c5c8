/*
 * Carries out what a host does with people on an event's list: deciding about them, mailing a join
 * link again, importing rows and sending a message. The changes themselves happen in the
 * registration functions; the code here looks people up, asks the mail limits where it sends or
 * imports on its own, and turns results into outcomes that a host can read. Expected obstacles
 * come back as an outcome or `false`, so that one person doesn't stop a long list. Errors thrown
 * further down, such as those for an event that is still a draft, pass through to the caller.
 */
import { type AnyRecord, cutText, numberOf, trimmedTextOf } from '@protocol/fields'
import type { RegistrantAction, RegistrantOutcome } from '@protocol/registrants'
import { text } from '@/lib/language/text'
import { delayMail, whyNoMail } from '../../accounts/invites/mailLimits'
import { normalizeEmail } from '../../ground/http/fields'
import { cleanPersonName } from '../../ground/personName'
import type { Platform } from '../../platform'
import { type EventRecord, sessionsIn } from '../eventRecords'
import { deliver, type Delivery } from '../mails/deliver'
import { eventLetter } from '../mails/eventLetter'
import { approveRegistration, mailWayIn, needWorkingLinks, registerByHost } from '../registrations/approve'
import { type Decision, removeRegistration, turnAwayRegistration } from '../registrations/decisions'
import { personalLinkOf } from '../registrations/personalLinks'
import {
  findRegistration,
  hasSeat,
  type RegistrantDetails,
  type StoredRegistration,
  TURNED_AWAY_STATUSES,
} from '../registrations/registration'

export const NO_SEAT = text('No free seat. Cancel or remove a registration to make room.')
/**
 * This text and the two below serve both the outcomes of a bulk resend and the routes for one
 * person, so both give the same words.
 */
export const MAIL_CAPTURED = text('Join link email saved for staging tests.')
export const MAIL_FAILED = text("The email didn't go. Try again.")
export const NOT_APPROVED = text('Has no seat, so there is no join link to send.')

/** A decision with the link that it made, if it made one. */
export function describeDecision(
  platform: Platform,
  { outcome, registration, mail }: Omit<Decision, 'outcome'> & { outcome: string },
): RegistrantOutcome {
  const { email, name, registrationVersion } = registration
  // A resend has the outcome 'resent', so its answer tells whether the mail went but doesn't
  // contain the link.
  const joinUrl = outcome === 'approved' ? personalLinkOf(platform, registration) : undefined
  // `emailed` has three values: 'retrying' stays a word, 'sent' becomes true, and everything else,
  // also no mail at all, becomes false.
  return {
    email,
    name,
    outcome,
    emailed: mail === 'retrying' ? mail : mail === 'sent',
    joinUrl,
    registrationVersion,
  }
}

/**
 * Mails somebody on the list their join link once more. The event is checked before the mail
 * limit, so a refusal because of the event comes first. Any delay above 0 counts as 'failed' at
 * once, and nothing is queued for later.
 */
export function mailLinkAgain(platform: Platform, registration: StoredRegistration): Delivery | null {
  needWorkingLinks(sessionsIn(platform).need(registration.webinarId))
  return delayMail(platform, registration.ownerId, registration.email, { isNew: false }) > 0
    ? 'failed'
    : mailWayIn(platform, registration, 'link')
}

function resend(platform: Platform, registration: StoredRegistration): RegistrantOutcome {
  const { email, name } = registration
  if (!hasSeat(registration)) return { email, name, outcome: 'skipped', message: NOT_APPROVED }
  const mail = mailLinkAgain(platform, registration)
  if (mail === 'captured') return { email, name, outcome: 'skipped', message: MAIL_CAPTURED }
  if (mail === 'failed') return { email, name, outcome: 'failed', message: MAIL_FAILED }
  return describeDecision(platform, { outcome: 'resent', registration, mail })
}

/**
 * Holds the actions that change a registration. 'resend' changes none, so `actOn` has to handle it
 * before it reads this table.
 */
const DECISIONS = {
  approve: approveRegistration,
  turn_away: turnAwayRegistration,
  remove: removeRegistration,
}

/**
 * Carries out one action for one address. Nobody is approved who was turned away, or has cancelled,
 * since the host saw them in `seenVersion`.
 */
export function actOn(
  platform: Platform,
  session: EventRecord,
  action: RegistrantAction,
  email: string,
  seenVersion?: number,
): RegistrantOutcome {
  // Read afresh for each person, because an earlier step of the same bulk action may have changed
  // them: turning one person away can give the seat to the next in line.
  const registration = findRegistration(platform, session.id, email)
  if (!registration) return { email, outcome: 'not_found' }
  const { name, status, registrationVersion } = registration
  // Without a `seenVersion` nothing counts as changed. Somebody cancelled at version 2 is skipped
  // for a host who saw version 1, but approved for one who saw version 2 and so knew of the
  // cancellation.
  const hasChanged = seenVersion !== undefined && seenVersion !== registrationVersion
  if (action === 'approve' && hasChanged && TURNED_AWAY_STATUSES.includes(status))
    return { email, name, outcome: 'skipped' }
  if (action === 'resend') return resend(platform, registration)
  return describeDecision(platform, DECISIONS[action](platform, registration))
}

/** The person that a form or a row of a file names; null without a usable address. */
export function readPerson(fields: AnyRecord): RegistrantDetails | null {
  const read = (name: string, longest: number) => cutText(trimmedTextOf(fields[name]), longest)
  // Cut at 255, one more than allowed, so that an address that is too long still fails the check
  // below. Cut at 254, it could pass as a different address.
  const email = normalizeEmail(read('email', 255))
  if (email.length > 254 || !/^[^\s@,;<>]+@[^\s@,;<>]+\.[^\s@,;<>]+$/.test(email)) return null
  return {
    email,
    firstName: read('firstName', 100),
    lastName: read('lastName', 100),
    phone: read('phone', 40),
  }
}

const IMPORT_TOMORROW = text('Too many people for one day. Import the rest tomorrow.')
const TURNED_AWAY = text('Their registration was cancelled or rejected')
const OTHER_NAME = text('This address is on your list already, under another name')

/** Whether two people share an address, by their first names: couples have the same last name. */
const isOtherPerson = (listed: RegistrantDetails, { firstName }: RegistrantDetails) =>
  listed.firstName !== '' &&
  firstName !== '' &&
  cleanPersonName(firstName).toLowerCase() !== listed.firstName.toLowerCase()

interface ImportedRow {
  outcome: 'registered' | 'waitlisted' | 'duplicate' | 'rejected' | 'invalid'
  row: number
  /** Why somebody was left out. */
  reason?: string
}

/** Registers the person whom a row of a file names. */
export function importRow(
  platform: Platform,
  session: EventRecord,
  fields: AnyRecord,
  position: number,
): ImportedRow {
  const row = numberOf(fields.rowNumber, position + 1)
  const person = readPerson(fields)
  if (!person) return { row, outcome: 'invalid', reason: text('No valid email address') }
  // The file may be the list of another event with a column for the status. Case doesn't matter:
  // 'Cancelled' keeps somebody out as 'cancelled' does.
  if (TURNED_AWAY_STATUSES.includes(trimmedTextOf(fields.status).toLowerCase()))
    return { row, outcome: 'rejected', reason: TURNED_AWAY }
  // Has to be asked before `registerByHost`, since afterwards the person would be found. People
  // already on the list skip the limit.
  const isNew = !findRegistration(platform, session.id, person.email)
  if (isNew && delayMail(platform, session.ownerId, person.email, { isListed: true }) > 0) {
    return { row, outcome: 'rejected', reason: whyNoMail(platform, session.ownerId) ?? IMPORT_TOMORROW }
  }
  const admission = registerByHost(platform, session, person)
  if (admission.result === 'full') return { row, outcome: 'rejected', reason: text('No seat left') }
  if (admission.result === 'duplicate') {
    // With 'Otto' on the list, 'OTTO' is a plain duplicate, while 'Petra' gets a reason and is
    // therefore named to the host.
    const isSomebodyElse = isOtherPerson(admission.registration, person)
    return { row, outcome: 'duplicate', ...(isSomebodyElse && { reason: OTHER_NAME }) }
  }
  return { row, outcome: hasSeat(admission.registration) ? 'registered' : 'waitlisted' }
}

/** An import as the host reads it. */
export function describeImport(rows: readonly ImportedRow[]) {
  const summary = { registered: 0, waitlisted: 0, duplicate: 0, rejected: 0, invalid: 0 }
  for (const { outcome } of rows) summary[outcome] += 1
  // Goes by the reason and not by the outcome, so a duplicate under another name is listed too,
  // and a plain duplicate isn't.
  const invalidRows = rows.flatMap(({ row, reason }) => (reason ? [{ row, reason }] : []))
  return { success: true, summary, invalidRows }
}

const ON_ITS_WAY: readonly Delivery[] = ['sent', 'retrying']

/**
 * Mails the host's words to somebody on the list, and returns whether they are on their way. Other addresses get nothing:
 * this is no open mail relay.
 */
export function messageRegistrant(
  platform: Platform,
  session: EventRecord,
  letter: { to: string; subject: string; body: string },
): boolean {
  const { to, subject, body } = letter
  if (!findRegistration(platform, session.id, to)) return false
  // The limit is that of the event's owner, whoever of the team writes the message.
  if (delayMail(platform, session.ownerId, to, { isNew: false }) > 0) return false
  return ON_ITS_WAY.includes(
    deliver(platform, eventLetter(platform, session, { to, subject, lines: [body] })),
  )
}
