import { useQuery } from '@tanstack/react-query'
import { GuestInviteDialog } from '@/audience/invites/GuestInviteDialog'
import { useLive } from '@/lib/live/useLive'
import type { DialogProps } from '../../places/Place'
import { findHeldEvent } from '../../session/findHeldEvent'
import { useStudio, useStudioRole } from '../../state/useStudio'

/** The invite links of the room that the page is in. */
export default function StudioInviteDialog(dialog: DialogProps) {
  const studio = useStudio()
  const { isWebinarLike } = useStudioRole()
  const { room, webinarId, isVisitRoom } = useLive(studio.entry)
  const { data: heldId } = useQuery({
    queryKey: ['held-event', room.key],
    enabled: dialog.isOpen && isWebinarLike,
    retry: false,
    queryFn: ({ signal }) => findHeldEvent(room.key, signal),
  })
  const isConnected = useLive(studio.room, ({ isRoomJoinConfirmed }) => isRoomJoinConfirmed)
  return (
    <GuestInviteDialog
      {...dialog}
      roomId={room.key}
      webinarId={isWebinarLike ? heldId || webinarId : null}
      visitInviteRequired={isVisitRoom}
      visitSessionId={useLive(studio.room, ({ liveSessionId }) => liveSessionId)}
      visitConnected={isConnected}
      visitConnecting={!isConnected}
    />
  )
}
