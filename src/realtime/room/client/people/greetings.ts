import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { RoomCore } from '../RoomCore'
import type { RoomSnapshot } from '../state/RoomState'
import { inPlaceOfLast } from './followSendingPermission'

/** Tells a new host that they run the room, and whom they replace if that person is there. */
export function greetHost({ self }: RoomCore, { participants, hostId }: RoomSnapshot): void {
  const previous = Object.values(participants).find(({ participantId }) => participantId === hostId)
  toast.success(translate("You're now the host"), {
    ...inPlaceOfLast(self.agoraUid),
    description: previous && translate('You run the room in place of {name}.', { name: previous.name }),
  })
}

/** Tells a new presenter about their role. */
export function greetPresenter({ self, handlers }: RoomCore, isInvited: boolean): void {
  const title = isInvited
    ? translate('The host invited you to speak')
    : translate("You've been promoted to presenter")
  const description = handlers.isMicLive?.()
    ? undefined
    : translate('Tap the microphone to unmute when you are ready.')
  toast.success(title, { ...inPlaceOfLast(self.agoraUid), description })
}
