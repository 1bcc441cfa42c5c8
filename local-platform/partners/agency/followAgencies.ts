/*
 * Listens to platform events and turns those that concern an agency into entries in its activity
 * log. Tickets, white-label payments and crossed storage limits are also sent as notifications,
 * while members leaving or being reopened by staff are only logged. Events carry ids, so the
 * handlers load the records they need, except for deletions, where the event itself has the
 * member's details. When no agency belongs to the account, the ticket, storage and member handlers
 * stop without a trace.
 */
import { textOf } from '@protocol/fields'
import { FLAGGED_STORAGE_GB } from '@protocol/partners/agency'
import { text } from '@/lib/language/text'
import { formatInEnglish } from '@/lib/minorUnits'
import { USERS } from '../../accounts/users/users'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { type ClientMember, CLIENT_MEMBERS } from '../../workspace/members/clientMembers'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { SUPPORT_TICKETS } from '../../workspace/support/tickets'
import { CUSTOMER_PAYMENTS } from '../ledger/customerPayments'
import { logAgencyActivity } from './activity'
import { AGENCIES, agencyOf, findAgency, findAgencyAbove, notifyAgency } from './agencies'
import { storageOf } from './holdings'

/**
 * The agency is found from the account that opened the ticket, and the requester is named as the
 * actor because no portal visit is involved.
 */
function noteTicket(platform: Platform, ticketId: string) {
  const { userId, requesterName, reference, subject } = platform.records.of(SUPPORT_TICKETS).need(ticketId)
  const agency = findAgencyAbove(platform, userId)
  if (!agency) return
  logAgencyActivity(platform, agency, {
    type: 'support',
    actionLabel: text('Ticket opened'),
    actorName: requesterName,
    targetName: reference,
    summary: subject,
  })
  notifyAgency(platform, agency, 'support', `${requesterName} opened ticket ${reference}`, subject)
}

/** An account becomes an agency when it pays for the white-label plan. */
function notePayment(platform: Platform, paymentId: string) {
  const { customerId, tier, paidCents } = platform.records.of(CUSTOMER_PAYMENTS).need(paymentId)
  // Payments for any other tier leave the account and its agency untouched.
  if (tier !== 'Whitelabel') return
  const { name } = platform.records.of(USERS).update(customerId, { whitelabelEnabled: true })
  const agency = agencyOf(platform, customerId)
  // A later payment for the same plan passes through here too: it sets the same values again, and
  // is logged and notified like the first.
  platform.records.of(AGENCIES).update(agency.id, { status: 'active' })
  const summary = formatInEnglish(paidCents, 'USD')
  logAgencyActivity(platform, agency, {
    type: 'billing',
    actionLabel: text('Payment received'),
    actorName: name,
    targetName: agency.name,
    summary,
  })
  notifyAgency(platform, agency, 'billing', `We have your payment of ${summary}`, 'Thank you.')
}

/** Tells the agency once, when a recording takes a member above the storage limit. */
function noteStorage(platform: Platform, ownerId: string, recordingId: string) {
  const agency = findAgencyAbove(platform, ownerId)
  if (!agency) return
  const recordings = platform.records.of(RECORDINGS).list({ ownerId })
  const earlier = recordings.filter(({ id }) => id !== recordingId)
  // Compares the total with and without the new recording, so only the one that crosses the limit
  // is reported. If the limit were 50, going from 49 to 51 would be told and from 51 to 53 not.
  // Reaching it exactly counts as crossing. A member who drops below it and crosses again is
  // reported again.
  if (storageOf(recordings) < FLAGGED_STORAGE_GB || storageOf(earlier) >= FLAGGED_STORAGE_GB) return
  const { name } = platform.records.of(USERS).need(ownerId)
  const summary = `${name}, ${storageOf(recordings).toFixed(1)} GB`
  logAgencyActivity(platform, agency, {
    type: 'system',
    actionLabel: text('Storage flagged'),
    actorName: name,
    targetName: name,
    summary,
  })
  notifyAgency(
    platform,
    agency,
    'storage',
    `${name} uses ${FLAGGED_STORAGE_GB} GB of storage or more`,
    summary,
  )
}

/**
 * Logs that a member's account was deleted, or that an invited person has opened an account without
 * the agency. Otherwise they would just disappear from the list of members.
 */
function noteLeaving(platform: Platform, clientId: string, member: Record<string, unknown>) {
  // The record is already gone, so its values come from the event as unknown data. `textOf` and
  // the strict comparison with true keep a missing or odd value from being taken as a yes.
  const [name, email, isByStaff] = [textOf(member.name), textOf(member.email), member.isByStaff === true]
  const agency = findAgency(platform, clientId)
  if (!agency) return
  // This wording only applies when the member wasn't removed by staff. Someone who never joined is
  // logged as having opened another account, not as having left.
  const left = member.hadJoined === true ? text('Member left') : text('Opened another account')
  logAgencyActivity(platform, agency, {
    type: 'member',
    actionLabel: isByStaff ? text('Account deleted') : left,
    actorName: isByStaff ? 'Support' : name,
    targetName: name,
    summary: `${name}, ${email}`,
  })
}

/** Staff have reopened a member's account that the agency had suspended. */
export function noteReturn(platform: Platform, { ownerId, name, email }: Stored<ClientMember>) {
  const agency = findAgency(platform, ownerId ?? '')
  // `changeMember` logs the same label when the agency reactivates a member itself. Here the actor
  // is 'Support', which is how the two can be told apart in the log.
  if (!agency) return
  logAgencyActivity(platform, agency, {
    type: 'member',
    actionLabel: text('Member activated'),
    actorName: 'Support',
    targetName: name,
    summary: `${name}, ${email}`,
  })
}

/** Tells an agency, in its log and by mail, what concerns it outside its portal. */
export function followAgencies(platform: Platform) {
  // This event fires for other kinds of records too, so the kind is compared before a handler
  // loads anything by id.
  platform.events.on('record.created', ({ data: { kind, id } }) => {
    if (kind === SUPPORT_TICKETS.name) noteTicket(platform, textOf(id))
    if (kind === CUSTOMER_PAYMENTS.name) notePayment(platform, textOf(id))
  })
  // For a deleted member record, `ownerId` is the owner of the agency the member belonged to, not
  // the member's own account.
  platform.events.on('record.deleted', ({ ownerId, data }) => {
    if (data.kind === CLIENT_MEMBERS.name) noteLeaving(platform, ownerId, data)
  })
  // Here `ownerId` is the member who made the recording, so `noteStorage` has to look for the
  // agency above that account.
  platform.events.on('recording.completed', ({ ownerId, data }) =>
    noteStorage(platform, ownerId, textOf(data.recordingId)),
  )
}
