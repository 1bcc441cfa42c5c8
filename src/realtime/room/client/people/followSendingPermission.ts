/*
 * Shows toasts when the room blocks or frees somebody's camera and microphone. One listener speaks
 * to the person concerned, the other to whoever is told about another participant. The person's
 * own notices share one id with the greetings, and the fields set to undefined in inPlaceOfLast
 * overwrite what the previous notice left. Failures stay until they are dismissed or replaced.
 */
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { RoomCore } from '../RoomCore'

/** For notices that tell somebody where they stand: each takes the place of the one before, with all that it said. */
export const inPlaceOfLast = (agoraUid: string | number) => ({
  id: `sending-permission:${agoraUid}`,
  description: undefined,
  duration: undefined,
})

/** Says when the room has switched somebody's camera and microphone off or on, and when it could not. */
export function followSendingPermission(room: RoomCore): void {
  const { socket } = room
  const untilDismissed = { duration: Number.POSITIVE_INFINITY }

  socket.on('meeting-state:sending-permission', ({ agoraUid, status }) => {
    if (!room.isOwn({ agoraUid })) return
    // Spread first in the options below, so that a status with its own duration overrides the
    // undefined one. The last branch keeps it undefined and gets the default.
    const notice = inPlaceOfLast(agoraUid)
    if (status === 'blocked')
      toast.success(translate("You're in the audience. Others can't see or hear you."), {
        ...notice,
        duration: 8_000,
      })
    else if (status === 'block_failed')
      toast.error(
        translate(
          "You're in the audience, but we couldn't confirm your camera and microphone are off. Turn them off now.",
        ),
        { ...notice, ...untilDismissed },
      )
    else if (status === 'release_failed')
      toast.error(
        translate("You're on stage, but your camera and microphone are still blocked. We’ll keep trying."),
        { ...notice, ...untilDismissed },
      )
    else toast.success(translate('You can use your camera and microphone again.'), notice)
  })

  socket.on('meeting-state:sending-permission-status', ({ agoraUid, status, name: shownName }) => {
    // The prefix differs from the one in inPlaceOfLast, and the uid follows it, so failures of two
    // participants stand side by side. The final branch dismisses that same id once a status
    // reports no failure.
    const id = `sending-permission-host:${agoraUid}`
    const name = shownName || translate('Participant')
    if (status === 'block_failed')
      toast.error(
        translate(
          "We couldn't confirm {name}'s camera and microphone are off. They may still be heard or seen. We’ll keep trying to switch them off.",
          { name },
        ),
        { id, ...untilDismissed },
      )
    else if (status === 'release_failed')
      toast.error(
        translate(
          "{name} is on stage, but we couldn't restore their camera and microphone. We’ll keep trying to restore them.",
          { name },
        ),
        { id, ...untilDismissed },
      )
    else toast.dismiss(id)
  })
}
