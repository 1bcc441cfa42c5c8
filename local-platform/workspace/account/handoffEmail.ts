import type { FastifyInstance } from 'fastify'
import { HANDOFF_EMAIL_PATTERN } from '@protocol/emailAddress'
import { textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import type { Caller } from '../../accounts/users/callers'
import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { type User, USERS } from '../../accounts/users/users'
import { bodyOf, normalizeEmail } from '../../ground/http/fields'
import { badRequest, forbidden, Refusal } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'

/** An agency's address for the requests of all its clinics. The record belongs to the agency. */
export const HANDOFF_DEFAULTS = recordKind<{ email: string; isLocked: boolean }>('handoff-default')

/** A clinic's own address, in place of its agency's. */
const HANDOFF_EMAILS = recordKind<{ email: string }>('handoff-email')

/** Where a clinic's requests for a specialist are mailed to, and who decides it. */
export function handoffEmailOf({ records }: Pick<Platform, 'records'>, accountId: string) {
  const owner = records.of(USERS).need(accountId)
  const isOwnAgency = owner.whitelabelEnabled === true
  const agencyId = isOwnAgency ? accountId : textOf(owner.clientId)
  // The mails give access to visits, so a disabled agency's address isn't used.
  const isTrusted = records.of(USERS).get(agencyId)?.staffBlock !== 'disabled'
  const agency = isTrusted ? records.of(HANDOFF_DEFAULTS).find({ ownerId: agencyId }) : null
  const locked = !isOwnAgency && agency?.isLocked === true
  const own = isOwnAgency || locked ? null : records.of(HANDOFF_EMAILS).find({ ownerId: accountId })
  return {
    applicable: isClinicTelehealthAccount(owner),
    email: own?.email ?? agency?.email ?? '',
    defaultEmail: agency?.email ?? '',
    source: own ? 'custom' : 'agency',
    isOwnAgency,
    locked,
  }
}

/**
 * Tells the owner, because the mailbox gives access to visits, and somebody else may have used an
 * open session to change it.
 */
export function tellHandoffEmail(platform: Platform, ownerId: string, email: string) {
  sendSecurityNotice(platform, platform.records.of(USERS).need(ownerId), {
    subject: 'Your handoff email has changed',
    lines: [`Requests for a specialist now go to ${email || 'nobody'}.`],
  })
}

/** If the mails went to a colleague who has left or is no doctor any more, the owner gets them from now on. */
export function takeHandoffEmail(platform: Platform, { id: ownerId, email }: Stored<User>, former: string) {
  for (const kind of [HANDOFF_EMAILS, HANDOFF_DEFAULTS]) {
    const emails = platform.records.of<{ email: string }>(kind)
    const known = emails.find({ ownerId })
    if (known?.email !== former) continue
    emails.update(known.id, { email })
    tellHandoffEmail(platform, ownerId, email)
  }
}

const refuse = (code: string, message: string) => new Refusal(403, message, { code })

export function handoffEmailRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, records } = platform
  const answer = ({ accountId, role }: Caller) => ({
    success: true,
    settings: { ...handoffEmailOf(platform, accountId), canEdit: role === 'owner' },
  })

  api.get('/telehealth/handoff-email', (request) => {
    const caller = callers.need(request)
    if (caller.role !== 'owner' && caller.role !== 'admin') throw forbidden()
    return answer(caller)
  })

  api.put('/telehealth/handoff-email', (request) => {
    const caller = callers.need(request)
    const ownerId = caller.accountId
    if (caller.role !== 'owner')
      throw refuse('account_owner_required', 'Only the account owner can change this address.')
    const { applicable, isOwnAgency, locked, email: before } = handoffEmailOf(platform, ownerId)
    if (!applicable) throw forbidden('Only clinics have a handoff email.')
    if (isOwnAgency) throw refuse('use_agency_default', text('This account uses the agency default.'))
    if (locked) throw refuse('handoff_email_locked', 'Your agency manages this address.')
    const body = bodyOf(request)
    const email = body.all.customEmail === null ? null : normalizeEmail(body.text('customEmail'))
    if (email !== null && (email.length > 254 || !HANDOFF_EMAIL_PATTERN.test(email)))
      throw badRequest('Enter one valid email address.', { code: 'invalid_email' })
    records.transaction(() => {
      records.of(HANDOFF_EMAILS).removeWhere({ ownerId })
      if (email) records.of(HANDOFF_EMAILS).create({ ownerId, email })
      const now = handoffEmailOf(platform, ownerId).email
      if (now !== before) tellHandoffEmail(platform, ownerId, now)
    })
    return answer(caller)
  })
}
