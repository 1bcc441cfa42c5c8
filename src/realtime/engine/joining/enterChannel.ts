import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import { joinWithTimeout, setClientRoleSafely } from '@/realtime/local-media/publishing/boundedCalls'
import { enableDualStreamSafely } from '@/realtime/local-media/publishing/dualStream'
import type { MediaClient } from '@/realtime/media/MediaClient'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { Engine } from '../core/Engine'
import { FRESH_TOKEN_TIMEOUT_MS } from '../timings'

/**
 * The network steps that a join and every rejoin share. Returns null when the client is in the
 * channel, or the stage at which the work was no longer wanted. Throws when joining failed.
 */
export async function enterChannel(
  engine: Engine,
  client: MediaClient,
  isCurrent: () => boolean,
): Promise<string | null> {
  const { mode, role, appId, channelName, uid } = engine.inputs.get()
  if (mode === 'live') await setClientRoleSafely(client, role)
  if (!isCurrent() || !appId || !channelName) return 'before-main-join'
  await joinWithTimeout(client, appId, channelName, engine.token, uid)
  if (!isCurrent()) return 'after-main-join'
  await enableDualStreamSafely(client)
  if (!isCurrent()) return 'after-dual-stream'
  if (client.connectionState === 'DISCONNECTED')
    throw new Error('The client was disconnected while it joined.')
  try {
    client.enableAudioVolumeIndicator()
  } catch (error) {
    logger.warn('[Agora] Failed to enable audio volume indicator after join:', errorMessageOf(error))
  }
  return null
}

/** Shows the page as being in the channel, with the tracks it has. */
export function showJoined(engine: Engine, client: MediaClient) {
  engine.life.isJoined = true
  engine.state.patch({
    joined: true,
    localUser: { uid: client.uid ?? engine.inputs.get().uid ?? 0, ...engine.tracks },
    connectionState: client.connectionState,
    isConnectionRecovering: false,
    mediaConnectionLost: false,
  })
}

/** Asks the page for a fresh token of the main client; null when it has none, or does not answer in time. */
export async function fetchFreshToken({ inputs }: Engine): Promise<string | null> {
  const { onTokenExpiring, channelName, uid } = inputs.get()
  if (!channelName || !onTokenExpiring) return null
  const token = await withDeadline(Promise.resolve(onTokenExpiring(channelName, uid)), FRESH_TOKEN_TIMEOUT_MS)
  return token === TIMED_OUT ? null : token || null
}

/** Asks the room whether this page holds the media seat; null when it could not be asked. */
export async function askEntry({ inputs }: Engine): Promise<{ holder: boolean | null; reason: string }> {
  const { confirmMediaSeat } = inputs.get()
  try {
    const { holder, reason } = confirmMediaSeat ? await confirmMediaSeat() : { holder: true, reason: '' }
    return { holder, reason: reason || 'unknown' }
  } catch (error) {
    return { holder: null, reason: errorMessageOf(error) }
  }
}
