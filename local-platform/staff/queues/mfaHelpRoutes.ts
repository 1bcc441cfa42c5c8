import { choiceOf } from '@protocol/fields'
import { MFA_HELP_STATUSES, type MfaHelpRequest } from '@protocol/staff'
import { closeChallenges } from '../../accounts/second-factor/challenges'
import { FACTORS, factorsOf } from '../../accounts/second-factor/factors'
import { readPhone } from '../../accounts/second-factor/phoneNumbers'
import { HELP_REQUESTS, type HelpRequest } from '../../accounts/second-factor/recovery/helpRequests'
import { decideRecovery } from '../../accounts/second-factor/recovery/recoveries'
import { forgetDevices } from '../../accounts/second-factor/rememberedDevices'
import { isClosed } from '../../accounts/users/closedAccounts'
import { type User, USERS } from '../../accounts/users/users'
import { letter } from '../../ground/letters'
import { notFound, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { homeOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { needColleague } from '../guard/staffRights'
import type { StaffCall, StaffRoutes } from '../guard/staffRoutes'
import { aboutUser, needRightOver } from '../users/staffUsers'

const MAX_LISTED = 200

const isHeld = ({ clock }: Platform, { heldUntil = 0 }: HelpRequest) => heldUntil > clock.now()

function showRequest(platform: Platform, request: Stored<HelpRequest>): MfaHelpRequest {
  const { id, email, phone, status, resolvedAt, createdAt, recoveryId } = request
  const user = platform.records.of(USERS).find({ email })
  const factors = user && factorsOf(platform, user.id)
  return {
    id,
    email,
    phones: phone ? [phone] : [],
    requestedAt: createdAt,
    hasAccount: user !== null,
    isClosed: user !== null && isClosed(user),
    methods: [...(factors?.phone ? ['sms'] : []), ...(factors?.appKey ? ['authenticator'] : [])],
    status,
    resolvedAt,
    isRecovery: recoveryId !== undefined,
    // Only for open requests, because afterwards the account has no phone or a new one. The phone
    // in the profile proves nothing: anybody at an open session could have entered it.
    isPhoneUnknown:
      status === 'open' && user !== null && phone !== '' && (readPhone(phone) ?? phone) !== factors?.phone,
  }
}

/** Closes the open request that the path names. */
function closeRequest(platform: Platform, { param }: StaffCall, status: 'resolved' | 'dismissed') {
  const requests = platform.records.of(HELP_REQUESTS)
  const request = requests.get(param('id'))
  if (!request || isHeld(platform, request)) throw notFound('This request does not exist.')
  if (request.status !== 'open') throw new Refusal(409, 'This request has been handled already.')
  return requests.update(request.id, { status, resolvedAt: platform.clock.isoNow() })
}

function clearFactors(platform: Platform, { id: userId, email }: Stored<User>) {
  const { records, clock, outbox } = platform
  records.of(FACTORS).removeWhere({ userId })
  records.of(USERS).update(userId, { secondFactorDueAt: clock.isoNow() })
  forgetDevices(platform, userId)
  closeChallenges(platform, { userId })
  outbox.send(
    letter({
      to: email,
      fromName: homeOf(platform, email).name,
      subject: 'Your two-factor sign-in was reset',
      lines: [
        'Our support team has removed your sign-in codes. You set them up again at your next sign-in.',
        'If you did not ask for this, reset your password and contact support at once.',
      ],
    }),
  )
}

/** The queue of people who cannot pass their second factor. */
export function mfaHelpRoutes(routes: StaffRoutes, platform: Platform) {
  const { records } = platform

  routes.read('/mfa-help', ({ query }) => {
    const status = choiceOf(query.text('status'), MFA_HELP_STATUSES, 'open')
    // Open requests are sorted by waiting time, the longest first. Finished ones start with the
    // latest.
    const requests = records
      .of(HELP_REQUESTS)
      .list({ status }, { descending: status !== 'open', limit: MAX_LISTED })
    return {
      items: requests.filter((one) => !isHeld(platform, one)).map((one) => showRequest(platform, one)),
    }
  })

  routes.change('POST', '/mfa-help/:id/clear', { action: 'platform.user.mfa.clear' }, (call) => {
    const { email, recoveryId } = closeRequest(platform, call, 'resolved')
    const user = records.of(USERS).find({ email })
    if (!user) throw notFound('No account with this email')
    needRightOver(call, user)
    // Somebody who has got into a staff member's session must not get their second factor as well.
    needColleague(platform, call.staff, user.id)
    if (recoveryId) {
      decideRecovery(platform, recoveryId, 'approved')
      return {
        audit: { ...aboutUser(user, 'Approved a new phone'), action: 'platform.user.mfa.recover' },
      }
    }
    clearFactors(platform, user)
    // Closes the person's other requests, too. Otherwise a colleague could handle the next one and
    // remove their new codes again.
    const requests = records.of(HELP_REQUESTS)
    for (const { id } of requests.list({ email, status: 'open', recoveryId: null }))
      requests.update(id, { status: 'resolved', resolvedAt: platform.clock.isoNow() })
    return { audit: aboutUser(user, 'Cleared two-factor sign-in') }
  })

  routes.change('POST', '/mfa-help/:id/dismiss', { action: 'platform.user.mfa.dismiss' }, (call) => {
    const request = closeRequest(platform, call, 'dismissed')
    if (request.recoveryId) decideRecovery(platform, request.recoveryId, 'denied')
    return { audit: aboutUser(request, 'Dismissed a two-factor help request') }
  })
}
