import { logger } from '@/lib/logging/logger'
import { isMobileRuntime } from '@/lib/platform/device'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import type { MediaClient } from '@/realtime/media/MediaClient'
import { errorMessageOf, hasErrorName } from '@/realtime/media/mediaErrors'

const LOW_STREAM_KBPS = 140

export type DualStreamPolicy = 'dual' | 'dual-override' | 'dual-failed' | 'single' | 'single-failed'

const policies = new WeakMap<MediaClient, DualStreamPolicy>()

/** How the client sends its picture, for diagnostics; undefined before its first join. */
export const getDualStreamPolicy = (client: MediaClient): DualStreamPolicy | undefined => policies.get(client)

/** "single-failed" is a second stream that could not be switched off. */
const sendsTwoStreams = (client: MediaClient) =>
  ['dual', 'dual-override', 'single-failed'].includes(policies.get(client) ?? '')

/** A second encoder heats a phone. */
const isSingleStreamPhone = () => isMobileRuntime() && BUILD_ENV.MOBILE_DUAL_STREAM !== '1'

const isAlreadySo = (error: unknown) =>
  hasErrorName(error, ['INVALID_OPERATION']) || /already.*abled|abled.*already/i.test(errorMessageOf(error))

/** Holds a phone to one stream. False when that failed: its camera must then not be sent. */
export async function enforceSingleStreamOnPhone(client: MediaClient): Promise<boolean> {
  if (!isSingleStreamPhone()) return true
  try {
    if (sendsTwoStreams(client)) await client.disableDualStream()
  } catch (error) {
    if (!isAlreadySo(error)) {
      policies.set(client, 'single-failed')
      logger.warn('[Agora] Failed to disable retained dual-stream state on mobile:', errorMessageOf(error))
      return false
    }
  }
  policies.set(client, 'single')
  return true
}

/**
 * Offers a small picture beside the large one, except on phones. Returns whether a camera may be
 * sent.
 */
export async function enableDualStreamSafely(
  client: MediaClient,
  { lowStreamKbps = LOW_STREAM_KBPS } = {},
): Promise<boolean> {
  if (client.isNativeEngineClient) return true
  if (isSingleStreamPhone()) return enforceSingleStreamOnPhone(client)
  let policy: DualStreamPolicy = isMobileRuntime() ? 'dual-override' : 'dual'
  try {
    if (!sendsTwoStreams(client)) await client.enableDualStream()
  } catch (error) {
    if (!isAlreadySo(error)) {
      policy = 'dual-failed'
      logger.warn('[Agora] Failed to enable dual stream:', errorMessageOf(error))
    }
  }
  policies.set(client, policy)
  try {
    client.setLowStreamParameter({ width: 320, height: 180, framerate: 15, bitrate: lowStreamKbps })
  } catch (error) {
    logger.warn('[Agora] Failed to configure low stream parameters:', errorMessageOf(error))
  }
  return true
}
