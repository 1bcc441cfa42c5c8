import { randomBytes } from 'node:crypto'
import { letter } from '../../ground/letters'
import { digestOf } from '../../ground/oneTimeSecrets'
import { recordKind, type Stored } from '../../ground/storage/records'
import { brandNameOf, whiteLabelOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { companyOf } from '../../workspace/account/workspaces'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { type User, USERS, TEAM_MEMBERS } from '../users/users'
import { type Invitation, INVITATIONS } from './joinTeam'
import { countInvitation } from './mailLimits'

const LIFE_MS = 7 * 86_400_000

/**
 * Links that a newer one has replaced. They let nobody in, but people may still find them in an older
 * mail.
 */
const REPLACED_LINKS = recordKind<Pick<Invitation, 'memberId' | 'tokenDigest'>>('replaced-invitation-link', [
  'tokenDigest',
])

export const invitationsIn = ({ records }: Pick<Platform, 'records'>) => records.of(INVITATIONS)

/** Mails a link to somebody who has a pending place in a team. An earlier link for that place is dead. */
export function sendInvitation(
  platform: Platform,
  {
    memberId,
    inviterId,
    customMessage = '',
  }: { memberId: string; inviterId: string; customMessage?: string },
): string {
  const { clock, outbox, origin, records } = platform
  const member = records.of(TEAM_MEMBERS).need(memberId)
  countInvitation(platform, member.ownerId, member.email)
  const token = randomBytes(32).toString('hex')
  const invitations = invitationsIn(platform)
  for (const { id, tokenDigest } of invitations.list({ memberId })) {
    records.of(REPLACED_LINKS).create({ ownerId: member.ownerId, memberId, tokenDigest })
    invitations.remove(id)
  }
  invitations.create({
    ownerId: member.ownerId,
    memberId,
    inviterId,
    customMessage,
    tokenDigest: digestOf(token),
    expiresAt: clock.isoIn(LIFE_MS),
    acceptedAt: null,
  })
  const address = `${origin}/invite/${token}`
  const inviter = records.of(USERS).need(inviterId)
  const brand = brandNameOf(platform, member.ownerId)
  outbox.send(invitationLetter(member.email, brand, inviter.name, customMessage, address))
  return address
}

export const findInvitation = (platform: Platform, token: string) =>
  invitationsIn(platform).find({ tokenDigest: digestOf(token.toLowerCase()) })

/** The present invitation of somebody who comes by an earlier link. */
export function findNewerInvitation(platform: Platform, token: string) {
  const replaced = platform.records.of(REPLACED_LINKS).find({ tokenDigest: digestOf(token.toLowerCase()) })
  return replaced && invitationsIn(platform).find({ memberId: replaced.memberId })
}

/** What the invited person sees before they decide. */
export function describeInvitation(platform: Platform, invitation: Stored<Invitation>) {
  const { records, settings, faults } = platform
  const users = records.of(USERS)
  const member = records.of(TEAM_MEMBERS).need(invitation.memberId)
  const { email, role, allRooms, roomIds, ownerId } = member
  const user = users.find({ email })
  const rooms = records.of(ROOMS)
  return {
    acceptedAt: invitation.acceptedAt,
    // The place is only given after the second factor, so an unfinished sign-in can be repeated.
    reopen: true,
    orgName: whiteLabelOf(platform, ownerId ?? '')?.appName || companyOf(platform, ownerId ?? ''),
    inviterName: users.get(invitation.inviterId)?.name ?? '',
    role,
    allRooms,
    assignedRooms: (allRooms ? rooms.list({ ownerId }) : roomIds.map((id) => rooms.get(id)))
      .filter((room) => room !== null)
      .map(({ name }) => name),
    email,
    customMessage: invitation.customMessage,
    canCreateAccount: !user && settings.STUDIO_SIGNUP_DISABLED !== '1',
    needsConsent: needsConsent(user),
    resetDelivery: faults.switched('mail.captured') ? 'catcher' : 'email',
  }
}

/** An account that was created for an invited person hasn't agreed to the terms yet. */
export const needsConsent = (user: User | null) => !user || user.acceptedTermsAt === null

const invitationLetter = (
  to: string,
  brand: string,
  inviterName: string,
  customMessage: string,
  address: string,
) =>
  letter({
    to,
    fromName: brand,
    subject: `${inviterName} invites you to ${brand}`,
    lines: [
      `${inviterName} would like you to help run their rooms.`,
      ...(customMessage ? [`“${customMessage}”`] : []),
      'The link works for seven days.',
    ],
    links: [{ label: 'Accept the invite', address }],
  })
