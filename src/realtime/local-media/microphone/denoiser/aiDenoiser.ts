import { translate } from '@/lib/language/translate'
import { createSignal } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { isFirefoxDesktop, isMobileRuntime } from '@/lib/platform/device'
import { toast } from '@/lib/toasts/toast'
import type { EffectExtension, NoiseSuppressionProcessor } from '@/realtime/media/effects'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { LocalAudioTrack } from '@/realtime/media/tracks'
import { type AudioEnvironment, isAiDenoiserEnvironmentSupported } from '../audioProcessing'
import { DenoiserStage, type FallbackReason, isDenoiserBroken } from './DenoiserStage'

interface Preparation {
  done: Promise<void>
  /** Absent while it loads, and for good where the browser cannot run it. */
  extension?: EffectExtension<NoiseSuppressionProcessor>
}

const preparations = new WeakMap<MediaEngine, Preparation>()
const stages = new Map<LocalAudioTrack, DenoiserStage>()
const fallbacks = createSignal<[reason: FallbackReason]>()
/** After one failure the browser suppresses noise until the session is left. */
let hasFailedInSession = false

/** Tells that the denoiser gave up. The microphone sends noise until it is reopened. */
export const onNativeAnsFallback = fallbacks.subscribe

/** What the next microphone of this page can count on. */
export const getAudioEnvironment = (media: MediaEngine): AudioEnvironment => ({
  mobileConstrained: isMobileRuntime(),
  desktopFirefox: isFirefoxDesktop(),
  processorReady: preparations.get(media)?.extension !== undefined,
  processorUnsupported: hasFailedInSession,
})

async function loadExtension(media: MediaEngine): Promise<Preparation['extension']> {
  const extension = await media.loadNoiseSuppression()
  if (!extension.checkCompatibility()) {
    logger.warn('[Agora] AI denoiser unsupported; using browser noise suppression')
    return undefined
  }
  media.registerExtensions([extension])
  media.setParameter('ADJUST_3A_FROM_PLUGINS', false)
  return extension
}

/** Loads and registers the denoiser once for the page; a failed load is tried again. Never fails. */
export async function prepareAiDenoiserExtension(media: MediaEngine): Promise<void> {
  if (!isAiDenoiserEnvironmentSupported(getAudioEnvironment(media))) return
  const preparation: Preparation = preparations.get(media) ?? {
    done: loadExtension(media).then(
      (extension) => void (preparation.extension = extension),
      (error: unknown) => {
        preparations.delete(media)
        logger.warn('[Agora] Could not prepare AI denoiser extension:', errorMessageOf(error))
      },
    ),
  }
  preparations.set(media, preparation)
  await preparation.done
}

function requestNativeAnsFallback(track: LocalAudioTrack, reason: FallbackReason) {
  hasFailedInSession = true
  detachAiDenoiser(track)
  fallbacks.emit(reason)
}

/** Puts a fresh processor into a microphone that was opened for it, and says whether it is there. */
export function applyAiDenoiser(
  media: MediaEngine,
  track: LocalAudioTrack,
  level: string | undefined,
): boolean {
  const extension = preparations.get(media)?.extension
  if (!extension || hasFailedInSession || stages.has(track)) return stages.has(track)
  const fallBack = (reason: FallbackReason) => requestNativeAnsFallback(track, reason)
  try {
    const stage = new DenoiserStage(track, extension.createProcessor(), level, fallBack)
    stages.set(track, stage)
    stage.insert()
  } catch (error) {
    logger.warn('[Agora] Failed to apply AI denoiser:', errorMessageOf(error))
    fallBack('configure-failed')
  }
  return stages.has(track)
}

export function detachAiDenoiser(track: LocalAudioTrack): void {
  stages.get(track)?.remove()
  stages.delete(track)
}

/** Changes the strength while the microphone runs; true when its processor confirmed it. */
export async function setAiDenoiserStrength(track: LocalAudioTrack, level: string): Promise<boolean> {
  const stage = stages.get(track)
  try {
    return (await stage?.setStrength(level)) === true
  } catch (error) {
    logger.warn('[Agora] Failed to set AI denoiser strength:', errorMessageOf(error))
    if (stages.get(track) !== stage) return false
    if (isDenoiserBroken(error)) {
      requestNativeAnsFallback(track, 'strength-update-failed')
      toast(translate('Advanced noise suppression unavailable'), {
        description: translate(
          'Trying standard noise suppression. Strength controls are unavailable until you rejoin.',
        ),
      })
    } else {
      toast(translate('Noise suppression strength was not changed'), {
        description: translate(
          'Your microphone is still on. Try again or rejoin to apply the saved setting.',
        ),
      })
    }
    return false
  }
}

/** Ends a session's noise suppression. After a failure the next session starts with a fresh extension. */
export function cleanupAiDenoiserGlobals(media: MediaEngine): void {
  for (const track of stages.keys()) detachAiDenoiser(track)
  if (hasFailedInSession) preparations.delete(media)
  hasFailedInSession = false
}
