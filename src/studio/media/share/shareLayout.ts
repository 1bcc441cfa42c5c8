import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { createLive } from '@/lib/live/Live'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import type { Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { watchAll } from '../../state/watch'

const SHARE_LAYOUT_GRACE_MS = 1_500

const hasScreen = ({ screenTrack, participants }: RealtimeSession) =>
  screenTrack !== null || participants.some(({ isScreenShare }) => isScreenShare)

/** Whether the stage is laid out for a shared screen. */
export const shareLayoutOf = studioPart(() => createLive(false))

/** The share layout outlasts its share for a moment, so that the stage does not jump when one follows another. */
export function followShareLayout(studio: Studio, signal: AbortSignal): void {
  const { media, room } = studio
  const isOn = shareLayoutOf(studio)
  const changes = createStillWanted(signal)
  const readFacts = () => {
    const { isSharing, audioOnly } = room.get().screenShareState
    return { isShared: hasScreen(media.get()) || (isSharing && !audioOnly) }
  }
  const follow = async ({ isShared }: { isShared: boolean }) => {
    const wanted = changes.begin()
    if (isShared || (await wait(SHARE_LAYOUT_GRACE_MS, wanted))) isOn.set(isShared)
  }
  watchAll([media, room], readFacts, follow, signal)
}
