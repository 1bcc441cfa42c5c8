/*
 * Lets staff decide who can use an account: they can end sessions, block or enable the account,
 * give staff roles, send a password mail and delete it. Each change first finds the user and
 * checks that the caller has the right over them; the riskier ones also refuse the caller's own
 * account. Only then does it check the input and write. The returned audit part tells the guarded
 * routes what to log, so a refusal, which is thrown, never gets that far.
 */
import { choiceOf, cutText } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { needNoPayout } from '../../accounts/deletion/deletionRoutes'
import { openDeletions } from '../../accounts/deletion/deletions'
import { closeChallenges } from '../../accounts/second-factor/challenges'
import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { tellOfNewAccess } from '../../accounts/users/tellOfNewAccess'
import { TEAM_MEMBERS, type User, USERS } from '../../accounts/users/users'
import { normalizeEmail } from '../../ground/http/fields'
import { badRequest, notFound } from '../../ground/refusal'
import { noteReturn } from '../../partners/agency/followAgencies'
import type { Platform } from '../../platform'
import { tellOfRestingConnections } from '../../services/connections/restingConnections'
import { CLIENT_MEMBERS, setMemberStatus } from '../../workspace/members/clientMembers'
import { listStaffWith, needOthers, STAFF_ROLES } from '../guard/staffRights'
import type { StaffCall, StaffRoutes } from '../guard/staffRoutes'
import { aboutUser, listValidSessions, needConfirmedAddress, needRightOver, needUser } from './staffUsers'
import { sendPasswordReset } from './userRoutes'

/**
 * An undefined block clears the stored one. The access route also uses this value to tell closing
 * from enabling.
 */
const ACCESS_MODES = {
  disable: { staffBlock: 'disabled', done: text('Disabled the account') },
  pause: { staffBlock: 'paused', done: text('Paused the account') },
  enable: { staffBlock: undefined, done: text('Enabled the account') },
} as const
const LONGEST_REASON = 500
const ACCESS_UPDATE = 'platform.user.access.update'
const FORCE_LOGOUT = 'platform.user.force_logout'

/**
 * Nobody can close their own account or remove their own role here, so there is always one super
 * admin.
 */
function needOtherUser(platform: Platform, call: StaffCall) {
  const user = needRightOver(call, needUser(platform, call))
  needOthers(call.staff, user.id)
  return user
}

/**
 * All super admins are told, because somebody else may have used an open session to get access to
 * all customers.
 */
function tellSuperAdmins(platform: Platform, giver: User, { email, adminRole }: User) {
  // Leaves out the person who got the role, not the one who gave it: the giver must hear of it if
  // their session was misused.
  for (const one of listStaffWith(platform, 'super').filter((each) => each.email !== email))
    sendSecurityNotice(platform, one, {
      subject: 'Somebody has a new staff role',
      lines: [`${giver.name} has given ${email} the staff role "${adminRole}".`],
      question: 'Do you know of it?',
    })
}

/**
 * Also closes second-factor challenges, so that a sign-in that is halfway through isn't left over.
 */
function signOutEverywhere(platform: Platform, userId: string) {
  platform.signIns.endAllOf(userId, 'revoked')
  closeChallenges(platform, { userId })
}

function sessionRoutes(routes: StaffRoutes, platform: Platform) {
  routes.read('/users/:userId/sessions', (call) => ({
    sessions: listValidSessions(platform, needUser(platform, call).id),
  }))

  routes.change('DELETE', '/users/:userId/sessions/:sessionId', { action: FORCE_LOGOUT }, (call) => {
    const user = needRightOver(call, needUser(platform, call))
    // Searches only this user's sessions. The id of somebody else's session is therefore not
    // found, and nothing ends.
    const session = platform.signIns.listOf(user.id).find(({ id }) => id === call.param('sessionId'))
    if (!session) throw notFound('This session has already ended.')
    platform.signIns.end(session.id, 'revoked')
    return { audit: aboutUser(user, 'Revoked one session') }
  })

  routes.change('POST', '/users/:userId/force-logout', { action: FORCE_LOGOUT }, (call) => {
    const user = needRightOver(call, needUser(platform, call))
    signOutEverywhere(platform, user.id)
    return { audit: aboutUser(user, 'Ended all sessions') }
  })
}

/** Who can use an account, and with which rights. */
export function accessRoutes(routes: StaffRoutes, platform: Platform) {
  const users = platform.records.of(USERS)
  const deletions = openDeletions(platform)
  sessionRoutes(routes, platform)

  routes.change('POST', '/users/:userId/access', { action: ACCESS_UPDATE }, (call) => {
    const user = needOtherUser(platform, call)
    // An unknown or missing mode becomes null and is refused before anything is written.
    const mode = choiceOf(call.body.text('mode'), ['disable', 'pause', 'enable'], null)
    if (!mode) throw badRequest('Choose to disable, pause or enable the account.')
    const { staffBlock, done } = ACCESS_MODES[mode]
    users.update(user.id, { staffBlock })
    // Enabling the account also ends a suspension by the client that manages it: they may have
    // locked the owner out in a quarrel.
    const member = staffBlock ? null : platform.records.of(CLIENT_MEMBERS).find({ userId: user.id })
    if (member?.status === 'suspended') {
      setMemberStatus(platform, member, 'active')
      noteReturn(platform, member)
    }
    if (staffBlock) {
      signOutEverywhere(platform, user.id)
      platform.events.announce('account.blocked', user.id)
    }
    // The user may have set up connections for teams they work in. The owners of those teams are
    // told when the account closes, but not when it is enabled.
    for (const { ownerId } of platform.records.of(TEAM_MEMBERS).list({ userId: user.id, status: 'active' }))
      if (staffBlock && ownerId) tellOfRestingConnections(platform, { ownerId, createdBy: user.id })
    // A long reason is cut, not refused. With the reason "Chargeback" the log says "Disabled the
    // account: Chargeback".
    const reason = cutText(call.body.text('reason').trim(), LONGEST_REASON)
    return { audit: aboutUser(user, reason ? `${done}: ${reason}` : done) }
  })

  routes.change('POST', '/users/:userId/admin-role', { action: ACCESS_UPDATE, right: 'super' }, (call) => {
    const user = needOtherUser(platform, call)
    const isAdmin = call.body.flag('isAdmin')
    // Without isAdmin the role is removed, whatever adminRole says. With it, an unknown role
    // becomes null and is refused on the next line.
    const adminRole = isAdmin ? choiceOf(call.body.text('adminRole'), STAFF_ROLES, null) : null
    if (isAdmin && !adminRole) throw badRequest('There is no such staff role.')
    if (isAdmin) needConfirmedAddress(user)
    const changed = users.update(user.id, { adminRole })
    tellOfNewAccess(platform, user.id)
    // Compares with the role from before the update, so saving the same role again, or removing
    // one, sends no notice.
    if (adminRole && adminRole !== user.adminRole) tellSuperAdmins(platform, call.staff.user, changed)
    return { audit: aboutUser(user, adminRole ? `Staff role: ${adminRole}` : 'Removed the staff role') }
  })

  routes.change(
    'POST',
    '/users/:userId/send-password-reset',
    { action: 'platform.user.password.reset' },
    (call) => {
      const user = needRightOver(call, needUser(platform, call))
      // A person who never had a password gets the mail about a new account, not the one about a
      // forgotten password.
      sendPasswordReset(platform, user.email, {
        isNewAccount: user.passwordHash === null && !user.lastActiveAt,
      })
      return { audit: aboutUser(user, 'Sent a password reset email') }
    },
  )

  routes.change('POST', '/users/:userId/delete-account', { action: 'platform.user.delete' }, (call) => {
    const user = needOtherUser(platform, call)
    if (normalizeEmail(call.body.text('confirmation')) !== user.email)
      throw badRequest('Type the account’s email address to confirm.')
    // Must come before the deletion starts, so that an open payout leaves the account untouched.
    needNoPayout(platform, user.id, text('This account has an open payout. Pay or reject it first.'))
    deletions.start(user.id, { isByStaff: true })
    return { audit: aboutUser(user, 'Deleted the account') }
  })
}
