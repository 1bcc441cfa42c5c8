import { useQuery } from '@tanstack/react-query'
import { idText } from '@protocol/fields'
import { GuestInviteDialog } from '@/audience/invites/GuestInviteDialog'
import { requestJson } from '@/lib/api/requestJson'
import { useLive } from '@/lib/live/useLive'
import type { DialogProps } from '../../places/Place'
import { useStudio, useStudioRole } from '../../state/useStudio'

/**
 * The event that a room holds now. The page's address names none if its host has only opened the
 * room, and the event before if they have stayed for this one.
 */
function useHeldEvent(roomKey: string, isAsked: boolean): string | undefined {
  const { data } = useQuery({
    queryKey: ['held-event', roomKey],
    enabled: isAsked,
    retry: false,
    async queryFn({ signal }) {
      const path = `/webinar-viewer/${encodeURIComponent(roomKey)}/status`
      return idText((await requestJson(path, { signal, failsOn: 'status' })).webinarId)
    },
  })
  return data
}

/** The invite links of the room that the page is in. */
export default function StudioInviteDialog(dialog: DialogProps) {
  const studio = useStudio()
  const { isWebinarLike } = useStudioRole()
  const { room, webinarId, isVisitRoom } = useLive(studio.entry)
  const heldId = useHeldEvent(room.key, dialog.isOpen && isWebinarLike)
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
