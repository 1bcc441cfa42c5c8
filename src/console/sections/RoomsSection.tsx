/*
 * Connects the rooms page to the workspace's rooms, studio rooms, presets and brand kits, and to
 * the console address that picks the view. Permissions decide which operations the page receives,
 * and creating a room is wrapped so that a user who isn't the owner learns where the new room is
 * listed.
 */
import { useMemo } from 'react'
import { RoomsPage } from '@/dashboard/rooms/RoomsPage'
import { listStateOf, type RoomOperations } from '@/dashboard/rooms/roomsScreen'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { useWorkspace, type Workspace } from '../access/WorkspaceProvider'
import { useBrandKitRecords } from '../data/library'
import { useRoomPresets } from '../data/presets'
import { roomOperations } from '../data/roomOperations'
import { useRooms, useStudioRooms } from '../data/rooms'
import { useConsoleAddress } from '../navigation/useConsoleAddress'

/**
 * Callbacks for creating, editing and deleting are left out when the role lacks the permission, so
 * the page can tell from a missing key what not to offer.
 */
function allowedOperations(workspace: Workspace): RoomOperations {
  const all = roomOperations(workspace)
  // The toast waits for the creation to succeed. If that rejects, the error passes straight to the
  // caller and no success is announced.
  const createRoom: typeof all.createRoom = async (values) => {
    const room = await all.createRoom(values)
    // "My Rooms" lists only rooms that the user owns, so the new one doesn't appear there.
    if (!workspace.access.isOwner)
      toast.success(translate('The room is ready. It belongs to the workspace: find it in Other Rooms.'))
    return room
  }
  const may = (action: string) => workspace.access.hasPermission('rooms', action)
  return {
    // These two come without a permission check, so they are there even for a user who may not
    // create or edit.
    onCheckRoomPermalink: (slug) => all.checkRoomPermalink(slug),
    onGetRoomEditPlan: (id) => all.getRoomEditPlan(id),
    ...(may('create') && { onCreateRoom: createRoom }),
    ...(may('edit') && { onUpdateRoom: (id, changes) => all.updateRoom(id, changes) }),
    ...(may('delete') && { onDeleteRoom: all.deleteRoom, onDeleteStudioRoom: all.deleteStudioRoom }),
  }
}

/** The rooms page, with the workspace's records and what the user may do with them. */
export default function RoomsSection() {
  const workspace = useWorkspace()
  const { user, access } = workspace
  const [rooms, studioRooms] = [useRooms(), useStudioRooms()]
  // Memoized, like the operations below, so that the page gets the same object until the user or
  // the access changes, not a new one at each render.
  const viewer = useMemo(
    () => ({ user, member: access.currentMember, isOwner: access.isOwner }),
    [user, access],
  )
  const operations = useMemo(() => allowedOperations(workspace), [workspace])
  const { subtab, setConsoleTab } = useConsoleAddress()
  // Any sub-tab except 'other-rooms' falls back to the user's own rooms. `state` follows the main
  // list alone; a failure of the studio rooms is told separately, by the presence of
  // onRetryStudioRooms.
  return (
    <RoomsPage
      view={subtab === 'other-rooms' ? 'other-rooms' : 'my-rooms'}
      viewer={viewer}
      rooms={rooms.data}
      studioRooms={studioRooms.data}
      templates={useRoomPresets().data}
      brandKits={useBrandKitRecords().data}
      state={listStateOf(rooms)}
      onRetryRooms={() => void rooms.refetch()}
      onRetryStudioRooms={studioRooms.isError ? () => void studioRooms.refetch() : undefined}
      onShowOtherRooms={() => setConsoleTab('other-rooms')}
      clinicTeamMember={access.clinicTeamMember}
      operations={operations}
    />
  )
}
