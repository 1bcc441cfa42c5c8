import { useCallback } from 'react'
import { ChatCommandListener } from '@/audience/chat/commands/ChatCommandListener'
import type { ChatCommand } from '@/audience/chat/commands/chatCommands'
import { useLive } from '@/lib/live/useLive'
import { librarySurfaceOf } from '../../elements/librarySurface'
import { useStudioLayoutKind } from '../../page/studioLayout'
import { reactionsOf } from '../../reactions/StudioReactions'
import type { Studio } from '../../state/Studio'
import { useStudio } from '../../state/useStudio'

function obey(studio: Studio, { type, value }: ChatCommand, isDesk: boolean): void {
  if (type === 'effect') {
    // Guests whose reactions are turned off must not throw effects by the chat. Hosts have a panel for them.
    if (studio.room.get().hostControls.allowGuestReactions)
      reactionsOf(studio).triggerEffect(value === 'fireworks' ? 'party' : value)
  } else if (type === 'overlay')
    void import('./showCommandOverlay').then(({ showCommandOverlay }) => showCommandOverlay(studio, value))
  else if (value === 'qa') studio.panels.openPanel('qa')
  // Anybody can send this command. On a phone, the sidebar that it opens would cover the host's
  // stage.
  else if (value === 'poll' && isDesk) librarySurfaceOf(studio).isSidebarOpen.set(true)
}

/** Carries out chat commands while the session is live or recorded. Only the host's page does, so each acts once. */
export default function ChatCommands() {
  const studio = useStudio()
  const isDesk = useStudioLayoutKind() === 'desk'
  const isOnAir = useLive(
    studio.room,
    ({ isLiveStreaming, recording, snapshot }) =>
      isLiveStreaming || recording.isRecording || (!!snapshot?.webinarLaunchedAt && !snapshot.webinarEndedAt),
  )
  return (
    <ChatCommandListener
      enabled={isOnAir}
      onCommand={useCallback((command) => obey(studio, command, isDesk), [studio, isDesk])}
    />
  )
}
