import { recordOf } from '@protocol/fields'
import { firstText } from '@/dashboard/rooms/room'
import { collectUserIds } from '@/dashboard/rooms/roomPeople'
import { getUserId, type User } from '@/lib/session/user'
import type { SessionRecord } from './sessionRecord'

/** Whether the user may change the session. A record that names no role comes from the user's own list. */
export function canManageSessionRoom(session: SessionRecord, user: User | null): boolean {
  const userId = getUserId(user)
  if (!userId || session.source === 'meeting') return false
  const role =
    firstText(session, 'viewerManagementRole') ||
    firstText(recordOf(session.roomAccess), 'role') ||
    firstText(session, 'viewerRole')
  if (role) return ['owner', 'admin', 'team_admin'].includes(role.toLowerCase())
  const creators = collectUserIds(session.roomCreatedBy, session.host_id, session.userId, session.roomOwnerId)
  return creators.includes(userId) || session.presenterOnly !== true
}
