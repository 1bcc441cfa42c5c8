import { idText, isRecord } from '@protocol/fields'
import type { User } from '@/lib/session/user'
import type { Room } from './room'

const ID_FIELDS = ['id', '_id', 'userId', 'user_id', 'ownerId', 'owner_id']
const EMAIL_FIELDS = [
  'email',
  'emailAddress',
  'email_address',
  'ownerEmail',
  'owner_email',
  'hostEmail',
  'host_email',
]

/** Everything by which records may name one person. */
export interface UserIdentity {
  ids: string[]
  emails: string[]
}

function collectTexts(value: unknown, fields: readonly string[]): string[] {
  if (Array.isArray(value)) return value.flatMap((entry) => collectTexts(entry, fields))
  if (isRecord(value)) return fields.flatMap((field) => collectTexts(value[field], fields))
  return [idText(value)].filter(Boolean)
}

const normalizeEmail = (value: unknown): string => idText(value).toLowerCase()

/** The user ids in any mixture of ids, addresses, lists and person records. */
export const collectUserIds = (...values: unknown[]): string[] =>
  collectTexts(values, ID_FIELDS).filter((id) => !id.includes('@'))

/** The email addresses in such a mixture, in lower case. */
export const collectEmails = (...values: unknown[]): string[] =>
  collectTexts(values, EMAIL_FIELDS)
    .map(normalizeEmail)
    .filter((email) => email.includes('@'))

/** The ids and addresses of a user. */
export const getUserIdentity = (user: User | null | undefined): UserIdentity => ({
  ids: collectUserIds(user?.id, user?._id, user?.userId, user?.user_id),
  emails: collectEmails(user?.email, user?.owner_email),
})

/** Whether any of the values names the person. */
export const identityMatches = (identity: UserIdentity, ids: unknown = [], emails: unknown = []): boolean =>
  collectUserIds(ids).some((id) => identity.ids.includes(id)) ||
  collectEmails(emails).some((email) => identity.emails.includes(email))

/** Whether the user owns the room. Owner ids decide before owner addresses; its creator counts only without an owner. */
export function isRoomOwnedBy(room: Room, user: User | null | undefined): boolean {
  const identity = getUserIdentity(user)
  const ownerIds = collectUserIds(room.roomOwnerId, room.room_owner_id, room.ownerId, room.owner_id)
  if (ownerIds.length > 0) return identityMatches(identity, ownerIds)
  const ownerEmails = collectEmails(room.ownerEmail, room.owner_email)
  if (ownerEmails.length > 0) return identityMatches(identity, [], ownerEmails)
  return identityMatches(
    identity,
    [room.roomCreatedBy, room.createdBy, room.created_by, room.userId, room.user_id],
    [room.createdByEmail, room.created_by_email],
  )
}
