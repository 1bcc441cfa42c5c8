import { computeLive } from '@/lib/live/computeLive'
import type { Live } from '@/lib/live/Live'
import { DISCONNECTED, type MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { createMeetingStateReader } from '@/realtime/room/client/state/MeetingState'
import type { Attendee } from '../../join/ViewerSession'
import type { ViewerRoom } from '../ViewerRoom'

/**
 * An attendee's view of the room, in the form that the stage and the panels use for every room.
 * Actions that only people inside have are not connected.
 */
export function viewerMeetingState(
  { mirror, joinState, socket }: ViewerRoom,
  attendee: Attendee,
): Live<MeetingStateValue> {
  const read = createMeetingStateReader()
  return computeLive(
    [mirror.store, joinState],
    () => [mirror.store.get(), joinState.get()],
    ([state, { isJoined, ack }]) => ({
      ...DISCONNECTED.get(),
      ...read(state),
      socket,
      meetingId: attendee.roomId,
      agoraUid: attendee.mediaUid,
      participantId: ack?.participantId ?? null,
      participantName: attendee.name,
      isConnected: isJoined,
      oxaOn: ack?.oxa === true,
    }),
  )
}
