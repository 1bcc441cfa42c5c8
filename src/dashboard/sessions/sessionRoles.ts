import { firstText, idText, listOf, recordOf } from '@protocol/fields'
import { getUserId, type User } from '@/lib/session/user'
import type { SessionRecord } from './sessionRecord'

type Viewer = User | null | undefined

const ROOM_ACCESS_ROLE_MAP = new Map([
  ['owner', 'owner'],
  ['admin', 'admin'],
  ['moderator', 'admin'],
  ['co_host', 'cohost'],
  ['presenter', 'presenter'],
])

/** A moderator starts a session, but does not change it. */
const ROOM_MANAGEMENT_ROLE_MAP = new Map([
  ['owner', 'owner'],
  ['admin', 'admin'],
])

const wordOf = (value: unknown): string => idText(value).toLowerCase()
const listsId = (list: unknown, id: string): boolean => listOf(list).map(idText).includes(id)

/** Whether the user's address stands in any of the lists, which may be texts with separators. */
function isUserEmailListed(user: Viewer, ...lists: unknown[]): boolean {
  const email = wordOf(user?.email)
  const entries = lists.flatMap((list) => (typeof list === 'string' ? list.split(/[\s,;]+/) : listOf(list)))
  return email !== '' && entries.map(wordOf).includes(email)
}

/** Whether the entry names the user as its creator, host or owner. */
const isSessionCreatedBy = (entry: SessionRecord, userId: string): boolean =>
  userId !== '' &&
  (listsId([entry.roomCreatedBy, entry.host_id, entry.userId], userId) || listsId(entry.roomOwnerId, userId))

/** Whether the entry stands for a room that the user was let into, not for a session of their own. */
export const isRoomAccessEntry = (entry: SessionRecord): boolean =>
  entry.source === 'meeting' || Boolean(entry.roomAccess)

function invitedRole(entry: SessionRecord, user: Viewer): string {
  const role = wordOf(recordOf(entry.roomAccess).inviteRole)
  if (role === 'cohost' || role === 'presenter') return role
  if (isUserEmailListed(user, entry.coHostInvites)) return 'cohost'
  return isUserEmailListed(user, entry.presentersInvites, entry.speakersInvites) ? 'presenter' : 'none'
}

/** The role that the server gives the user in the entry; empty when it names none. */
export function roomAccessRole(entry: SessionRecord, user: Viewer): string {
  if (!getUserId(user)) return ''
  if (wordOf(entry.viewerRole)) return wordOf(entry.viewerRole)
  const role = wordOf(recordOf(entry.roomAccess).role)
  if (role === 'invited') return invitedRole(entry, user)
  return role && (ROOM_ACCESS_ROLE_MAP.get(role) ?? 'none')
}

function managementRole(entry: SessionRecord): string {
  const named = firstText(entry, 'viewerManagementRole').toLowerCase()
  if (named || !entry.roomAccess) return named
  return ROOM_MANAGEMENT_ROLE_MAP.get(wordOf(recordOf(entry.roomAccess).role)) ?? 'none'
}

/** Whether this role runs the session. An entry without a role comes from the user's own list. */
function runsSession(entry: SessionRecord, user: Viewer, role: string): boolean {
  const userId = getUserId(user)
  if (!userId) return false
  if (role) return ['owner', 'admin', 'team_admin'].includes(role)
  return isSessionCreatedBy(entry, userId) || entry.presenterOnly !== true
}

/** Whether the user starts the session by their role alone. */
export const hasSessionStartRole = (entry: SessionRecord, user: Viewer): boolean =>
  runsSession(entry, user, roomAccessRole(entry, user))

/** Whether the user's role lets them change the entry. */
export const hasSessionManagementRole = (entry: SessionRecord, user: Viewer): boolean =>
  runsSession(entry, user, managementRole(entry) || roomAccessRole(entry, user))

/** Whether the entry is a scheduled session that the user may change. */
export const canManageSessionRoom = (entry: SessionRecord, user: Viewer): boolean =>
  entry.source !== 'meeting' && hasSessionManagementRole(entry, user)

/** Whether the user is a co-host. If the server names their role, only that counts. */
export function isRoomCohost(entry: SessionRecord, user: Viewer): boolean {
  const role = roomAccessRole(entry, user)
  if (role || !getUserId(user)) return role === 'cohost'
  return (
    listsId(entry.coHosts, getUserId(user)) ||
    isUserEmailListed(user, entry.co_host_emails, entry.coHostEmails, entry.coHostInvites)
  )
}

/** Whether the user presents, and is nothing more. */
export function isRoomPresenter(entry: SessionRecord, user: Viewer): boolean {
  const userId = getUserId(user)
  if (!userId || hasSessionStartRole(entry, user) || isRoomCohost(entry, user)) return false
  const role = roomAccessRole(entry, user)
  return role ? role === 'presenter' : listsId(entry.presenters, userId) || listsId(entry.speakers, userId)
}
