import { isEmailAddress } from '@protocol/emailAddress'
import { cutText, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import { slugifyRoomName } from '@/lib/rooms/roomNames'
import { createAccount } from '../../accounts/users/newAccounts'
import { USERS } from '../../accounts/users/users'
import { normalizeEmail } from '../../ground/http/fields'
import { badRequest } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { proposePermalink } from '../rooms/readRoomChanges'
import { ROOMS } from '../rooms/roomRecord'

/** An account that a client has made and looks after. The record is the client's, the workspace the member's own. */
export interface ClientMember {
  userId: string
  name: string
  email: string
  phone: string
  notes: string
  status: 'active' | 'flagged' | 'suspended'
  /** What the client said at the last change of status. */
  statusReason?: string
  roomName: string
  /** When the last mail for setting a password went out. */
  invitedAt: string | null
}

export const CLIENT_MEMBERS = recordKind<ClientMember>('client-member', ['userId'])

const readText = (value: unknown, longest: number) => cutText(trimmedTextOf(value), longest)

/** Makes an account with one room. An address that has an account is refused: nobody's account can be taken over. */
export function addClientMember(platform: Platform, clientId: string, sent: AnyRecord): Stored<ClientMember> {
  const { records } = platform
  const name = readText(sent.name, 50)
  const email = normalizeEmail(trimmedTextOf(sent.email))
  if (!name || !email) throw badRequest('Please enter both a name and email.')
  if (!isEmailAddress(email)) throw badRequest('Please enter a valid email address.')
  const details = { name, email, phone: readText(sent.phone, 40), notes: readText(sent.notes, 1000) }
  return records.together(() => {
    const { id: userId } = createAccount(platform, {
      name,
      email,
      clientId,
      passwordHash: null,
      ownsWorkspace: true,
      acceptedTermsAt: null,
    })
    const roomName = `${name}'s Room`
    // The end of the id keeps a thousand namesakes from counting through each other's addresses.
    const roomPermalink = proposePermalink(
      platform,
      `${slugifyRoomName(name).slice(0, 24)} ${userId.slice(-6)}`,
    )
    records.of(ROOMS).create({ ownerId: userId, name: roomName, roomPermalink })
    const place = { userId, roomName, status: 'active', invitedAt: null } as const
    return records.of(CLIENT_MEMBERS).create({ ...details, ...place, ownerId: clientId })
  })
}

/** A suspended member is signed out everywhere and cannot sign in. */
export function setMemberStatus(
  { records, signIns, events }: Platform,
  { id, userId, ownerId }: Stored<ClientMember>,
  status: ClientMember['status'],
  reason = '',
): Stored<ClientMember> {
  const member = records.together(() => {
    records.of(USERS).update(userId, { isSuspendedByClient: status === 'suspended' || undefined })
    return records.of(CLIENT_MEMBERS).update(id, { status, statusReason: cutText(reason, 500) })
  })
  if (status === 'suspended') signIns.endAllOf(userId, 'revoked')
  events.announce('record.updated', ownerId ?? '', { kind: CLIENT_MEMBERS.name, id })
  return member
}

export function showClientMember(member: Stored<ClientMember>) {
  const { id: memberId, name, email, phone, notes, status, roomName, createdAt, invitedAt } = member
  return { memberId, name, email, phone, notes, status, roomName, createdAt, invitedAt }
}
