import { useCallback } from 'react'
import { ChatCommandListener } from '@/audience/chat/commands/ChatCommandListener'
import type { ChatCommand } from '@/audience/chat/commands/chatCommands'
import { useLive } from '@/lib/live/useLive'
import { librarySurfaceOf } from '../../elements/librarySurface'
import { useStudioLayoutKind } from '../../page/studioLayout'
import { reactionsOf } from '../../reactions/StudioReactions'
import type { Studio } from '../../state/Studio'
import { useStudio } from '../../state/useStudio'

function throwEffect(studio: Studio, effect: string): void {
  // Guests whose reactions are turned off must not throw effects by the chat either. Hosts have a
  // panel for them.
  if (studio.room.get().hostControls.allowGuestReactions)
    reactionsOf(studio).triggerEffect(effect === 'fireworks' ? 'party' : effect)
}

function bringForward(studio: Studio, panel: 'poll' | 'qa'): void {
  if (panel === 'poll') librarySurfaceOf(studio).isSidebarOpen.set(true)
  // The host may be writing in the panel that is open, or removing whoever sends this.
  else if (!studio.panels.get().isPanelOpen) studio.panels.openPanel('qa')
}

function obey(studio: Studio, { type, value }: ChatCommand, isDesk: boolean): void {
  if (type === 'effect') throwEffect(studio, value)
  else if (type === 'overlay')
    void import('./showCommandOverlay').then(({ showCommandOverlay }) => showCommandOverlay(studio, value))
  // Anybody can send these commands. On a phone, what they open would cover the host's stage.
  else if (isDesk) bringForward(studio, value)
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
