import {
  BACKGROUND_BROWSER_MESSAGE,
  GRAPHICS_ACCELERATION_MESSAGE,
} from '@/components/backgrounds/backgroundChoice'
import { isMobileRuntime } from '@/lib/platform/device'
import { loadPageMediaEngine } from '@/realtime/media/loadMediaEngine'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import { isBackgroundCapableBrowser, probeWebGl2 } from './probeWebGl2'

/** Phones and tablets are too weak for the effects of the page. */
export const canUseWebCameraEffects = (): boolean => !isMobileRuntime()

/** The sentence of a failure that trying again cannot mend; empty for any other. */
export function lastingFailureOf(error: unknown): string {
  const message = error instanceof Error ? error.message : ''
  return message === BACKGROUND_BROWSER_MESSAGE || message === GRAPHICS_ACCELERATION_MESSAGE ? message : ''
}

/** Loads an extension once for the page's media network. A passing failure is forgotten. */
function loadedOnce<Extension>(load: (engine: MediaEngine) => Promise<Extension>): () => Promise<Extension> {
  const loads = new WeakMap<MediaEngine, Promise<Extension>>()
  return async () => {
    const engine = await loadPageMediaEngine()
    const loading = loads.get(engine) ?? load(engine)
    loads.set(engine, loading)
    loading.catch((error: unknown) => lastingFailureOf(error) || loads.delete(engine))
    return loading
  }
}

export const loadBackgroundExtension = loadedOnce(async (engine) => {
  if (isBackgroundCapableBrowser() && !(await probeWebGl2())) throw new Error(GRAPHICS_ACCELERATION_MESSAGE)
  const extension = await engine.loadVirtualBackground()
  if (!extension.checkCompatibility()) throw new Error(BACKGROUND_BROWSER_MESSAGE)
  engine.registerExtensions([extension])
  return extension
})

export const loadTouchUpExtension = loadedOnce(async (engine) => {
  const extension = await engine.loadTouchUp()
  engine.registerExtensions([extension])
  return extension
})

let support: { isSupported: boolean; failure: string } | null = null

/** Whether backgrounds run here, as far as is known; null while undecided. */
export const getBackgroundSupportCached = (): boolean | null =>
  canUseWebCameraEffects() ? (support?.isSupported ?? null) : false

/** Finds out whether backgrounds run here; null when the attempt told nothing, such as without a network. */
export async function checkBackgroundSupport(): Promise<boolean | null> {
  if (getBackgroundSupportCached() !== null) return getBackgroundSupportCached()
  try {
    await loadBackgroundExtension()
    support = { isSupported: true, failure: '' }
  } catch (error) {
    const failure = lastingFailureOf(error)
    if (failure) support = { isSupported: false, failure }
  }
  return getBackgroundSupportCached()
}

export const isGraphicsAccelerationMissing = (): boolean =>
  canUseWebCameraEffects() && support?.failure === GRAPHICS_ACCELERATION_MESSAGE
