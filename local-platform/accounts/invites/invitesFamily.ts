/*
 * Serves the invite links: showing an invitation, accepting it with a new or an existing account,
 * and asking the inviter for another link. Each route first turns the token from the address into
 * an invitation, and showing or accepting also needs that it is still open and that the link is
 * the newest one. Accepting then checks the person and hands over to `letIn`, except for staff,
 * who join the team directly and are sent away to sign in. Two rate limits are shared by the
 * requests of one platform and emptied when it is reset.
 */
import type { FastifyRequest } from 'fastify'
import { MINUTE_MS } from '@protocol/durations'
import { text } from '@/lib/language/text'
import { bodyOf, type Fields } from '../../ground/http/fields'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { letter } from '../../ground/letters'
import { badRequest, notFound, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { homeOf } from '../../partners/agency/agencies'
import type { Family, Platform } from '../../platform'
import { letIn } from '../second-factor/letIn'
import { needOpenSignUp } from '../sign-up/signUpFamily'
import { provePassword } from '../users/accountPassword'
import { refuseClosedAccount } from '../users/closedAccounts'
import { createAccount, needConsent, needName, needNewPassword } from '../users/newAccounts'
import { hashPassword } from '../users/passwords'
import { type TeamMember, type User, USERS, TEAM_MEMBERS } from '../users/users'
import {
  describeInvitation,
  findInvitation,
  findNewerInvitation,
  needsConsent,
  sendInvitation,
} from './invitations'
import { type Invitation, joinTeam, refuseSecondWorkspace } from './joinTeam'

type TokenRequest = FastifyRequest<{ Params: { token: string } }>

/** Lets invited people into the team that wants them. */
export const invitesFamily: Family = {
  routes(api, platform) {
    const { clock, events, outbox, records } = platform
    const tries = new RateLimit(clock.now, { allowed: 10, windowMs: 15 * MINUTE_MS })
    const reminders = new RateLimit(clock.now, { allowed: 1, windowMs: 60 * MINUTE_MS })
    events.on('platform.reset', () => [tries, reminders].forEach((limit) => limit.clear()))

    const need = ({ params: { token } }: TokenRequest) => {
      // The second lookup lets a replaced link still lead to an invitation, so that its holder can
      // be told about the newer mail or ask for another one.
      const invitation = findInvitation(platform, token) ?? findNewerInvitation(platform, token)
      if (!invitation) throw notFound('This invite link is no longer valid.')
      return invitation
    }
    const needOpen = (request: TokenRequest) => {
      const invitation = need(request)
      refuseClosed(platform, invitation)
      // `need` has found an invitation, so a miss here means that the token itself was replaced.
      // This comes after `refuseClosed`: if the invitation was accepted meanwhile, an old link
      // answers 409 instead of pointing to the latest email.
      if (!findInvitation(platform, request.params.token))
        throw new Refusal(410, text('A newer invite was sent to you. Use the link in the latest email.'))
      return invitation
    }

    api.get('/invite/:token', (request: TokenRequest) => ({
      success: true,
      data: describeInvitation(platform, needOpen(request)),
    }))

    api.post('/invite/:token/accept', async (request: TokenRequest, reply) => {
      const invitation = needOpen(request)
      const member = records.of(TEAM_MEMBERS).need(invitation.memberId)
      const body = bodyOf(request)
      const invitationId = invitation.id
      const entry = { method: 'invite', isRemembered: true, invitationId, redirectTo: '/Dashboard' }
      if (body.text('mode') === 'create') {
        const newcomer = await readNewcomer(platform, member, body)
        // Hashing the password took a while, and another request may have accepted the invitation
        // in the meantime. So it is checked again right before the account is created.
        needOpen(request)
        // Both or neither, so that nobody gets an account without a team.
        return records.transaction(() =>
          letIn(platform, request, reply, { user: createAccount(platform, newcomer), ...entry }),
        )
      }
      const user = await needKnownPerson(platform, member.email, body, tries)
      // Comes after the password, so that only the account's owner learns about its other
      // workspace. `joinTeam` asks again, but here the refusal comes before any sign-in starts.
      refuseSecondWorkspace(platform, user.id)
      if (user.adminRole) {
        // Staff only sign in at the sign-in page.
        joinTeam(platform, invitationId, user)
        // Thrown after `joinTeam` has returned, so the person keeps the place in the team although
        // the answer is a 403.
        throw new Refusal(403, 'Your account is ready. Sign in to continue.', {
          code: 'MFA_STAFF_BINDING_REQUIRED',
        })
      }
      return letIn(platform, request, reply, { user, ...entry })
    })

    api.post('/invite/:token/request-new', (request: TokenRequest) => {
      // Uses `need` and not `needOpen`, because people with an expired or replaced link are the
      // ones who ask.
      const { id, memberId, inviterId } = need(request)
      const inviter = records.of(USERS).get(inviterId)
      const member = records.of(TEAM_MEMBERS).get(memberId)
      if (!inviter || !member) throw notFound('This invite link is no longer valid.')
      // Counted per invitation: a second request within the hour sends no letter, but gets the
      // same answer.
      if (reminders.allow(id)) outbox.send(reminderLetter(platform, inviter.email, member))
      return { success: true, message: 'The inviter has been notified.' }
    })
  },
  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) seedInvitations(platform, hostId)
  },
}

function refuseClosed({ clock, records }: Platform, { acceptedAt, expiresAt, memberId }: Stored<Invitation>) {
  if (acceptedAt) {
    const code = 'invite_already_accepted'
    throw new Refusal(409, 'This invite was accepted already. Sign in to continue.', { code })
  }
  // Must follow the check of `acceptedAt`: joining makes the member active, so an accepted invite
  // would otherwise answer 404. A deleted member gives undefined, which isn't pending either.
  const isPending = records.of(TEAM_MEMBERS).get(memberId)?.status === 'pending'
  if (!isPending) throw notFound('This invite link is no longer valid.')
  // The moment of expiry itself is already too late.
  if (Date.parse(expiresAt) <= clock.now())
    throw new Refusal(410, 'Invites work for seven days. Whoever invited you can send a new one.')
}

/**
 * Refuses bad input before the slow hashing and stores nothing itself. The address comes from the
 * team member, not from the body, so the account always belongs to the invited address.
 */
async function readNewcomer(platform: Platform, { email }: TeamMember, body: Fields): Promise<User> {
  needOpenSignUp(platform)
  const name = needName(body.text('name'))
  const password = needNewPassword(body.text('password'))
  needConsent(body)
  const passwordHash = await hashPassword(password)
  return { name, email, passwordHash, ownsWorkspace: false, acceptedTermsAt: platform.clock.isoNow() }
}

async function needKnownPerson(platform: Platform, email: string, body: Fields, tries: RateLimit) {
  const users = platform.records.of(USERS)
  const known = users.find({ email })
  // The page sends people who have no password, or forgot it, to set one.
  const password = `${email} ${known?.passwordHash}`
  countTry(tries, password, 'Too many incorrect sign-in attempts.', 'SIGN_IN_RATE_LIMITED')
  const user = await provePassword(platform, known, body.text('password'))
  if (!user) throw badRequest('Incorrect password. Reset it if you have none yet.')
  // From here on the password was right, so a request that is repeated because consent was missing
  // doesn't use up the tries.
  tries.forget(password)
  refuseClosedAccount(platform, user)
  if (!needsConsent(user)) return user
  needConsent(body)
  return users.update(user.id, { acceptedTermsAt: platform.clock.isoNow() })
}

const reminderLetter = (platform: Platform, to: string, { name, email }: TeamMember) =>
  letter({
    to,
    fromName: homeOf(platform, to).name,
    subject: `${name || email} needs a new invite`,
    lines: [`The invite for ${email} no longer works. Send a new one from your team page.`],
  })

/** Links for checks by hand. They can be found in the outbox. */
function seedInvitations(platform: Platform, hostId: string) {
  const members = platform.records.of(TEAM_MEMBERS)
  const invite = (name: string, email: string) => {
    const place = { name, email, userId: null, role: 'cohost', status: 'pending', allRooms: true } as const
    // The member has to exist first, because the invitation refers to its id. It must be pending,
    // or `refuseClosed` would reject the link.
    const { id } = members.create({ ownerId: hostId, roomIds: [], ...place })
    sendInvitation(platform, { memberId: id, inviterId: hostId, customMessage: 'Come and help me on stage!' })
  }
  invite('Nora Norole', 'nora@example.com')
  invite('Ines Invited', 'ines@example.com')
  invite('Stella Staff', 'stella@example.com')
}
