/*
 * Hands the studio's live room, event and connection state to the shared invite dialog, which does
 * the rest.
 */
import { GuestInviteDialog } from '@/audience/invites/GuestInviteDialog'
import { useLive } from '@/lib/live/useLive'
import type { DialogProps } from '../../places/Place'
import { heldEventOf } from '../../session/heldEvent'
import { useStudio, useStudioRole } from '../../state/useStudio'

/** The invite links of the room that the page is in. */
export default function StudioInviteDialog(dialog: DialogProps) {
  const studio = useStudio()
  const { isWebinarLike } = useStudioRole()
  const { room, isVisitRoom } = useLive(studio.entry)
  // The event id follows the webinar being held and can change while the dialog is open. It is
  // passed on only for webinar-like rooms; others get null.
  const eventId = useLive(heldEventOf(studio))
  // Anything short of a confirmed join counts as still connecting, so exactly one of the two
  // connection flags is true.
  const isConnected = useLive(studio.room, ({ isRoomJoinConfirmed }) => isRoomJoinConfirmed)
  return (
    <GuestInviteDialog
      {...dialog}
      roomId={room.key}
      webinarId={isWebinarLike ? eventId : null}
      visitInviteRequired={isVisitRoom}
      visitSessionId={useLive(studio.room, ({ liveSessionId }) => liveSessionId)}
      visitConnected={isConnected}
      visitConnecting={!isConnected}
    />
  )
}
