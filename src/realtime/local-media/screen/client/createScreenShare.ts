/*
 * Stands in for the engine's screen share until the first start has imported the real one, then
 * passes calls on to a single instance. Before that, reads give empty defaults and a stop only
 * raises a counter.
 */
import type { Engine } from '@/realtime/engine/core/Engine'
import type { ScreenShareModule } from '@/realtime/engine/core/modules'

export const loadScreenShare = () => import('./ScreenShare')

const NO_SOUND: ReturnType<ScreenShareModule['sound']> = {
  track: null,
  client: null,
  suspectTracks: new Set(),
}

/** The engine's screen share. What does the work is loaded by the first start, or ahead. */
export function createScreenShare(engine: Engine): ScreenShareModule {
  let share: ScreenShareModule | null = null
  let stops = 0
  return {
    ownUid: () => share?.ownUid() ?? null,
    sound: () => share?.sound() ?? NO_SOUND,
    actions: {
      async startScreenShare(capture, options) {
        // A stop during the first import finds no share to act on, so the counter records it: 0
        // before and 1 after drops the start.
        const stopsBefore = stops
        const { ScreenShare } = await loadScreenShare()
        share ??= new ScreenShare(engine)
        return stops === stopsBefore ? share.actions.startScreenShare(capture, options) : undefined
      },
      async stopScreenShare() {
        stops += 1
        await share?.actions.stopScreenShare()
      },
      stopSharedAudio: async () => (await share?.actions.stopSharedAudio()) ?? false,
      freezeScreenShare: async (isFrozen) => share?.actions.freezeScreenShare(isFrozen),
    },
  }
}
