import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { Studio } from '../state/Studio'

/**
 * Handles "Message the host" on a product showcase: opens the private chat with the host. For the
 * host it opens the chat.
 */
export function messageHostFromShowcase({ room, role, panels }: Studio, closeShowcase: () => void): void {
  const { hostControls, snapshot } = room.get()
  const { isHost, canPresent, controlsStage } = role.get()
  if (hostControls.chatDisabledForAll || (!hostControls.allowGuestChat && !canPresent)) {
    toast(translate('Chat is disabled'), {
      description: translate(
        "The host has turned off chat for this session, so you can't message them right now.",
      ),
    })
    return
  }
  if (!controlsStage) closeShowcase()
  const host = snapshot?.participants[snapshot.hostAgoraUid ?? '']
  const id = snapshot?.hostId ?? host?.participantId
  if (id && !isHost)
    panels.startDirectMessage({ id, name: snapshot?.hostName || host?.displayName || host?.name })
  else panels.openPanel('chat')
}
