/*
 * Serves the routes through which a staff member opens, reads and closes a time-limited, read-only
 * view of one customer's account. Opening stores a visit that ties staff member, customer and
 * expiry together, and the visit's id in the path is what later calls present. Each screen and the
 * recording link check that stored visit again before they do their work, then act with the
 * customer in the form of a caller. Closing sets a flag on the visit instead of deleting it.
 */
import { isFactorDue } from '../../accounts/second-factor/letIn'
import { USERS } from '../../accounts/users/users'
import { forbidden, notFound, Refusal } from '../../ground/refusal'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { showAccount } from '../../workspace/account/accountFamily'
import type { StaffCall, StaffRoutes } from '../guard/staffRoutes'
import { aboutUser, needUser } from '../users/staffUsers'
import { shareViewOnly } from './accountViewRecordings'
import { VISIT_SCREENS } from './accountViewScreens'

/**
 * Lets one staff member see one customer's screens. This isn't a sign-in: it only works for these
 * routes.
 */
interface AccountView {
  staffId: string
  customerId: string
  expiresAt: string
  hasEnded: boolean
}

const VISITS = recordKind<AccountView>('account-visit')
/**
 * Thirty minutes. A view opened at 10:00 is refused from exactly 10:30, because the expiry check
 * uses <=.
 */
const VISIT_MS = 30 * 60_000

/**
 * A visit that doesn't exist, one that a colleague opened and one whose customer is gone all give
 * the same 404. Expiry isn't checked here, so an expired view can still be closed.
 */
function needOwnVisit({ records }: Platform, { param, staff }: StaffCall) {
  const visit = records.of(VISITS).get(param('visitId'))
  const user = visit?.staffId === staff.user.id && records.of(USERS).get(visit.customerId)
  if (!visit || !user) throw notFound('This view does not exist.')
  return { visit, user }
}

/** The account view that the path names, and its customer in the form of a normal caller. */
function enterVisit(platform: Platform, call: StaffCall) {
  const { visit, user } = needOwnVisit(platform, call)
  // The role is checked again on each call: a customer who becomes staff during the visit can no
  // longer be viewed.
  if (visit.hasEnded || Date.parse(visit.expiresAt) <= platform.clock.now() || user.adminRole)
    throw new Refusal(403, 'This view has ended', { code: 'VIEW_AS_ENDED' })
  if (isFactorDue(platform, call.staff.user))
    throw new Refusal(403, 'Sign-in verification is required.', { code: 'VIEW_AS_MFA_REQUIRED' })
  return { visit, customer: platform.callers.describe(user, call.staff.signIn) }
}

/** The read-only view of a customer's account. */
export function accountViewRoutes(routes: StaffRoutes, platform: Platform) {
  const visits = platform.records.of(VISITS)

  routes.change('POST', '/view-as/users/:userId', { action: 'platform.user.impersonate.start' }, (call) => {
    const user = needUser(platform, call)
    if (user.adminRole) throw forbidden('Staff accounts cannot be viewed.')
    const expiresAt = platform.clock.isoIn(VISIT_MS)
    const { id } = visits.create({
      staffId: call.staff.user.id,
      customerId: user.id,
      expiresAt,
      hasEnded: false,
    })
    return { data: { visitId: id, expiresAt }, audit: aboutUser(user, 'Opened the read-only view') }
  })

  for (const [screen, readScreen] of Object.entries(VISIT_SCREENS)) {
    const show = async (call: StaffCall) => {
      const { visit, customer } = enterVisit(platform, call)
      const { id, name, email } = customer.user
      return {
        screen: await readScreen(platform, customer, call.query),
        customer: { id, name, email, role: customer.role ?? '' },
        account: showAccount(platform, customer),
        expiresAt: visit.expiresAt,
      }
    }
    routes.read(`/view-as/:visitId/${screen}`, show, 'write')
  }

  const linkPath = '/view-as/:visitId/recordings/:recordingId/view-only-link'
  routes.change('POST', linkPath, { action: 'platform.recording.share' }, (call) => {
    const { customer } = enterVisit(platform, call)
    const { shareToken, name } = shareViewOnly(platform, customer, call.param('recordingId'))
    return { data: { shareToken }, audit: aboutUser(customer.user, `Made a view-only link of “${name}”`) }
  })

  routes.change('DELETE', '/view-as/:visitId', { action: 'platform.user.impersonate.end' }, (call) => {
    const { visit, user } = needOwnVisit(platform, call)
    // Closing twice succeeds, but the second call changes nothing and returns no audit text.
    if (visit.hasEnded) return { audit: null }
    visits.update(visit.id, { hasEnded: true })
    return { audit: aboutUser(user, 'Closed the read-only view') }
  })
}
