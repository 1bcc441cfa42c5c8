import { idText, recordOf } from '@protocol/fields'
import { getMemberRoomIds, type TeamSubject } from '@protocol/teamRoles'
import { text } from '@/lib/language/translate'
import type { User } from '@/lib/session/user'
import { canManageRoom, getRoomIdCandidates, isFolderBackedRoom, type Room } from '../room'
import { getUserIdentity, identityMatches, isRoomOwnedBy } from '../roomPeople'

/** Who looks at the rooms. */
export interface RoomViewer {
  user: User | null
  member: TeamSubject
  /** Owns the workspace. */
  isOwner: boolean
}

const ACCESS_LABELS = new Map([
  ['owner', text('Workspace owner')],
  ['admin', text('Admin')],
  ['moderator', text('Co-host')],
  ['co_host', text('Co-host')],
  ['presenter', text('Presenter')],
  ['invited', text('Invite pending')],
])

const accessRoleOf = (room: Room): string => idText(recordOf(room.roomAccess).role)
const memberRoleOf = ({ member }: RoomViewer): string => idText(recordOf(member).role).toLowerCase()
const isAmong = ({ user }: RoomViewer, ...people: unknown[]) =>
  identityMatches(getUserIdentity(user), people, people)
const isHost = (room: Room, viewer: RoomViewer) =>
  isAmong(viewer, room.host_id, room.hostId, room.host_email, room.hostEmail)
const isPresenter = (room: Room, viewer: RoomViewer) =>
  isAmong(viewer, room.presenters, room.speakers, room.presentersInvites, room.speakersInvites)

/** Whether the viewer has a smart link to hand out: as co-host of any room but one for visits. */
export const hasSmartLink = (room: Room, viewer: RoomViewer): boolean =>
  room.kind !== 'visit' && isAmong(viewer, room.coHosts)

/** Whether the viewer has a role in somebody else's room. */
const isRoomMember = (room: Room, viewer: RoomViewer): boolean =>
  isAmong(viewer, room.coHosts, room.coHostInvites, room.co_host_invites) ||
  isHost(room, viewer) ||
  isPresenter(room, viewer) ||
  canManageRoom(room, viewer.member)

/** The viewer's own rooms and those shared with them; any other is not theirs to see. */
export function sortRooms(rooms: readonly Room[], viewer: RoomViewer, isReadOnly: boolean) {
  const isInvited = (room: Room) =>
    isReadOnly && ['co_host', 'presenter', 'invited'].includes(accessRoleOf(room))
  const mine: Room[] = []
  const others: Room[] = []
  for (const room of rooms) {
    if (isRoomOwnedBy(room, viewer.user)) mine.push(room)
    else if (viewer.isOwner || isInvited(room) || isRoomMember(room, viewer)) others.push(room)
  }
  return { mine, others }
}

/** The viewer's role in a room, to be translated. */
export function getRoomAccessLabel(room: Room, viewer: RoomViewer): string {
  if (isRoomOwnedBy(room, viewer.user)) return text('Owner')
  if (room.roomAccess) return ACCESS_LABELS.get(accessRoleOf(room)) ?? text('Shared')
  if (isAmong(viewer, room.coHosts)) return text('Co-host')
  if (isHost(room, viewer)) return text('Host')
  if (isPresenter(room, viewer)) return text('Presenter')
  if (!canManageRoom(room, viewer.member)) return viewer.isOwner ? text('Workspace owner') : text('Shared')
  if (memberRoleOf(viewer) === 'admin') return text('Admin')
  return memberRoleOf(viewer) === 'moderator' ? text('Moderator') : text('Team access')
}

/** Whether the viewer may switch a shared room on and off. */
export function canToggleRoom(room: Room, viewer: RoomViewer): boolean {
  if (isFolderBackedRoom(room)) return false
  if (room.roomAccess) return ['owner', 'admin', 'co_host', 'presenter'].includes(accessRoleOf(room))
  return (
    viewer.isOwner ||
    isAmong(viewer, room.coHosts, room.presenters, room.speakers) ||
    (memberRoleOf(viewer) === 'admin' && canManageRoom(room, viewer.member))
  )
}

/** Whether the viewer may change a shared room's settings. */
export function canEditSharedRoom(room: Room, viewer: RoomViewer): boolean {
  if (isFolderBackedRoom(room)) return false
  if (room.roomAccess) return ['owner', 'admin'].includes(accessRoleOf(room))
  const assigned = getMemberRoomIds(viewer.member)
  return (
    !viewer.isOwner &&
    memberRoleOf(viewer) === 'admin' &&
    getRoomIdCandidates(room).some((id) => assigned.includes(id))
  )
}
