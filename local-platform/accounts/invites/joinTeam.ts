import { text } from '@/lib/language/text'
import { ORDERS } from '../../commerce/orders/orders'
import { COPIES } from '../../contracts/copies/copyRecord'
import { UPLOADED_CONTRACTS } from '../../contracts/earlier/uploadedContracts'
import { isSignedByGuest } from '../../contracts/element/storedContracts'
import { Refusal } from '../../ground/refusal'
import { noneOf, within } from '../../ground/storage/conditions'
import { type Stored, recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { forgetPrograms } from '../../services/connections/automation/forgetPrograms'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'
import { CLIENT_MEMBERS } from '../../workspace/members/clientMembers'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { proveAddress } from '../users/provedAddress'
import { sendSecurityNotice } from '../users/securityNotices'
import { type User, TEAM_MEMBERS, USERS } from '../users/users'

/** A link into a team. The place that it leads to is a pending team member. */
export interface Invitation {
  memberId: string
  /** Of the link's token; a new link replaces it, and the old one is dead. */
  tokenDigest: string
  expiresAt: string
  acceptedAt: string | null
  inviterId: string
  customMessage: string
}

export const INVITATIONS = recordKind<Invitation>('invitation', ['memberId', 'tokenDigest'])

/**
 * Whether an account has records that other people depend on. Its owner must keep access to them,
 * even when their rooms are deleted.
 */
function hasBusiness({ records }: Platform, ownerId: string): boolean {
  const elements = records.of(ELEMENTS)
  const sales = { ownerId, anyOf: [{ paidAt: within({ from: '0' }) }, { paymentMethod: 'manual' as const }] }
  return (
    records.of(ROOMS).find({ ownerId }) !== null ||
    records.of(ORDERS).find(sales) !== null ||
    records.of(COPIES).find({ ownerId, isDeleted: false }) !== null ||
    records.of(UPLOADED_CONTRACTS).find({ ownerId, signedAt: within({ from: '0' }) }) !== null ||
    elements
      .listPieces({ ownerId, type: 'contract' })
      .some((ids) => elements.getAll(ids).some(isSignedByGuest)) ||
    records.of(RECORDINGS).find({ ownerId }) !== null ||
    records.of(TEAM_MEMBERS).find({ ownerId, status: 'active' }) !== null ||
    // People who haven't accepted the offer of an account don't depend on it.
    records.of(CLIENT_MEMBERS).find({ ownerId, userId: noneOf([null]) }) !== null
  )
}

/**
 * An account works in one workspace. A second one would be invisible to it, or would hide its own
 * rooms and sales.
 */
export function refuseSecondWorkspace(platform: Platform, userId: string) {
  if (platform.records.of(TEAM_MEMBERS).find({ userId, status: 'active' }))
    throw new Refusal(
      409,
      'This account works in another workspace. Ask for an invite to another address, or to co-host single rooms.',
    )
  // Many people have tried the product before and don't know that they have a workspace.
  if (hasBusiness(platform, userId))
    throw new Refusal(
      409,
      text(
        'This account has a workspace of its own, with rooms or sales. Ask for an invite to another address, or to co-host single rooms.',
      ),
    )
}

/** Gives an invited person their place. Whoever came by the same link a moment earlier keeps it. */
export function joinTeam(platform: Platform, invitationId: string, user: Stored<User>) {
  const { records, clock, events } = platform
  const invitations = records.of(INVITATIONS)
  const invitation = invitations.get(invitationId)
  const members = records.of(TEAM_MEMBERS)
  const member = invitation && members.get(invitation.memberId)
  if (!invitation || invitation.acceptedAt || member?.status !== 'pending') {
    throw new Refusal(409, 'This invite can no longer be accepted.', { code: 'invite_already_accepted' })
  }
  // Checked again: during the second factor, the person may have accepted another invite.
  refuseSecondWorkspace(platform, user.id)
  records.transaction(() => {
    invitations.update(invitationId, { acceptedAt: clock.isoNow() })
    // Nobody here knows of them, and they would read this workspace from now on.
    forgetPrograms(platform, user.id)
    members.update(member.id, { userId: user.id, status: 'active' })
    // The link came by mail, so the person reads this address.
    proveAddress(platform, user.id)
    // The owner is told, because somebody else may have used their open session to invite this
    // person.
    sendSecurityNotice(platform, records.of(USERS).need(member.ownerId ?? ''), {
      subject: 'Somebody has joined your team',
      lines: [`${user.name} (${user.email}) has accepted an invitation to your team.`],
      question: 'Did you invite them?',
    })
  })
  // Pages that the person has open elsewhere still show what they saw before.
  events.announce('access.changed', member.ownerId ?? '', { userId: user.id })
}
