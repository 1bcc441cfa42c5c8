import { createStillWanted } from '@/lib/async/stillWanted'
import { createLive } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { answerAskDoor } from '@/realtime/room/client/connection/answerAskDoor'
import { isLeaving, type Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { watchAll } from '../../state/watch'
import { askForGrant, askForMediaToken, hasPassFor } from './askForMediaToken'

const retriesOf = studioPart(() => createLive(0))

/** Asks at the door again, from the first attempt. */
export const retryMediaAccess = (studio: Studio): void => retriesOf(studio).update((count) => count + 1)

/**
 * Gets the page a token for its channel, and a new one when the channel or the person's role
 * changes.
 */
export function followMediaAccess(studio: Studio, signal: AbortSignal): void {
  const { entry, session, role, mediaAccess, leaving } = studio
  const { room, mediaUid, recorder } = entry.get()
  if (recorder?.token) {
    const { token, channel, appId } = recorder
    const pass = { requestedChannel: room.key, channel: channel || room.key, token, appId: appId || null }
    return mediaAccess.set({ at: 'granted', pass })
  }
  const runs = createStillWanted(signal)
  const retries = retriesOf(studio)
  const readInputs = () => ({
    channel: session.get().breakoutChannel ?? room.key,
    isOver: session.get().isEnded || isLeaving(studio),
    canPublish: role.get().canPublish,
    retryKey: retries.get(),
  })
  watchAll(
    [session, role, leaving, retries],
    readInputs,
    ({ channel, isOver, canPublish, retryKey }) => {
      if (isOver) return runs.end()
      logger.debug(
        `token-effect channel=${channel} uid=${mediaUid} canPublish=${canPublish} retryKey=${retryKey}`,
      )
      mediaAccess.update((access) => {
        // After a change of role the person stays in the channel. The old pass is used until the
        // new one arrives.
        if (hasPassFor(studio, channel) || access.at === 'not-started') return access
        // A person who was refused keeps reading the reason until there is another answer.
        return access.at === 'refused' ? { ...access, isRetrying: true } : { at: 'asking' }
      })
      void askForMediaToken(studio, channel, runs.begin())
    },
    signal,
  )
  const stopAnswering = answerAskDoor(room.key, (life) => askForGrant(studio, life))
  signal.addEventListener('abort', stopAnswering)
}
