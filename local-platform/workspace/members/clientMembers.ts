import { isEmailAddress } from '@protocol/emailAddress'
import { cutText, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import { slugifyRoomName } from '@/lib/rooms/roomNames'
import { createAccount, refuseTakenAddress } from '../../accounts/users/newAccounts'
import { type User, USERS } from '../../accounts/users/users'
import { normalizeEmail } from '../../ground/http/fields'
import { cleanPersonName } from '../../ground/personName'
import { badRequest, Refusal } from '../../ground/refusal'
import { noneOf } from '../../ground/storage/conditions'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { proposePermalink } from '../rooms/readRoomChanges'
import { ROOMS } from '../rooms/roomRecord'

/**
 * A person whose account a client manages. The record belongs to the client, the workspace to the
 * member.
 */
export interface ClientMember {
  /** Null until the person has accepted. Before that there is no account. */
  userId: string | null
  name: string
  email: string
  phone: string
  notes: string
  status: 'active' | 'flagged' | 'suspended'
  /** The reason that the client gave for the last change of status. */
  statusReason?: string
  roomName: string
  /** When the last mail for setting a password went out. */
  invitedAt: string | null
}

export const CLIENT_MEMBERS = recordKind<ClientMember>('client-member', ['userId', 'email'])

/** Each look at an agency's portal reads all of them, and everybody waits for it. */
const MAX_MEMBERS = 50_000

const readText = (value: unknown, longest: number) => cutText(trimmedTextOf(value), longest)

/**
 * Offers somebody an account with one room. They accept by setting its password, with a mail that
 * names the client. An address that already has an account is refused, so that nobody's account can
 * be taken over.
 */
export function addClientMember(
  { records }: Pick<Platform, 'records'>,
  clientId: string,
  sent: AnyRecord,
): Stored<ClientMember> {
  const name = cleanPersonName(sent.name, 50)
  const email = normalizeEmail(trimmedTextOf(sent.email))
  if (!name || !email) throw badRequest('Please enter both a name and email.')
  if (!isEmailAddress(email)) throw badRequest('Please enter a valid email address.')
  refuseTakenAddress({ records }, email)
  const members = records.of(CLIENT_MEMBERS)
  if (members.find({ ownerId: clientId, email })) throw new Refusal(409, 'This person is a member already.')
  if (members.count({ ownerId: clientId }) >= MAX_MEMBERS)
    throw new Refusal(409, 'Too many people are invited.')
  return members.create({
    ownerId: clientId,
    userId: null,
    name,
    email,
    phone: readText(sent.phone, 40),
    notes: readText(sent.notes, 1000),
    roomName: `${name}'s Room`,
    status: 'active',
    invitedAt: null,
  })
}

/**
 * The offer that was mailed to an address last. Another client may have added the address since
 * without a mail. Suspended offers are left out, because such an account couldn't sign in.
 */
export const findOffer = ({ records }: Pick<Platform, 'records'>, email: string) =>
  records
    .of(CLIENT_MEMBERS)
    .list({ email, userId: null, status: noneOf(['suspended']) }, { orderBy: 'invitedAt', descending: true })
    .find(({ ownerId }) => records.of(USERS).get(ownerId ?? '')?.staffBlock !== 'disabled') ?? null

/**
 * In earlier versions, the account was created together with the offer. Without a password the
 * offer hasn't been answered yet.
 */
export const findUnansweredOffer = (
  { records }: Pick<Platform, 'records'>,
  { id: userId, clientId, passwordHash }: Stored<User>,
) => (clientId && !passwordHash ? records.of(CLIENT_MEMBERS).find({ userId }) : null)

/** Makes the account that a member was offered, with its room. */
export function acceptOffer(platform: Platform, offer: Stored<ClientMember>): Stored<User> {
  const { records } = platform
  const { id, name, email, ownerId, roomName } = offer
  return records.transaction(() => {
    const user = createAccount(platform, {
      name,
      email,
      clientId: ownerId ?? undefined,
      passwordHash: null,
      ownsWorkspace: true,
      acceptedTermsAt: null,
    })
    // Ends with a part of the id, so that a thousand people with the same name don't need a
    // thousand tries to find a free address.
    const wanted = `${slugifyRoomName(name).slice(0, 24)} ${user.id.slice(-6)}`
    const roomPermalink = proposePermalink(platform, wanted, user.id)
    records.of(ROOMS).create({ ownerId: user.id, name: roomName, roomPermalink })
    records.of(CLIENT_MEMBERS).update(id, { userId: user.id })
    return user
  })
}

/** A member who has accepted, for seeds and samples. */
export function seedMember(platform: Platform, clientId: string, sent: AnyRecord) {
  const offer = addClientMember(platform, clientId, sent)
  const { id: userId } = acceptOffer(platform, offer)
  return { ...offer, userId }
}

/** A suspended member is signed out everywhere and cannot sign in. */
export function setMemberStatus(
  { records, signIns, events }: Platform,
  { id, userId, ownerId }: Stored<ClientMember>,
  status: ClientMember['status'],
  reason = '',
): Stored<ClientMember> {
  const member = records.transaction(() => {
    if (userId) records.of(USERS).update(userId, { isSuspendedByClient: status === 'suspended' || undefined })
    return records.of(CLIENT_MEMBERS).update(id, { status, statusReason: cutText(reason, 500) })
  })
  if (userId && status === 'suspended') {
    signIns.endAllOf(userId, 'revoked')
    events.announce('account.blocked', userId)
  }
  events.announce('record.updated', ownerId ?? '', { kind: CLIENT_MEMBERS.name, id })
  return member
}

export function showClientMember({ records }: Pick<Platform, 'records'>, member: Stored<ClientMember>) {
  const { id: memberId, userId, email, phone, notes, status, createdAt, invitedAt } = member
  const account = userId ? records.of(USERS).get(userId) : null
  // Read from the account, because members can rename themselves and their rooms.
  const room = account && records.of(ROOMS).find({ ownerId: account.id, isStudioRoom: null })
  return {
    memberId,
    hasAccount: userId !== null,
    staffBlock: account?.staffBlock ?? null,
    name: account?.name ?? member.name,
    email,
    phone,
    notes,
    status,
    // Empty until the member has accepted.
    roomName: room?.name ?? '',
    createdAt,
    invitedAt,
  }
}
