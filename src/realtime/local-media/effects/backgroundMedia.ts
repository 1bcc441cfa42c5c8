/*
 * Loads the picture or clip for a camera background, describes it to the background processor and
 * lets it go again. Whoever receives an element from loadBackgroundMedia owns it and has to pass
 * it to releaseBackgroundMedia; a failed load releases its own.
 */
import {
  BACKGROUND_LOAD_FAILED_MESSAGE,
  DEFAULT_BACKGROUND_COLOR,
  toProxiedBackgroundUrl,
  type BackgroundChoice,
} from '@/components/backgrounds/backgroundChoice'
import type { BackgroundOptions } from '@/realtime/media/effects'

const LOAD_TIMEOUT_MS = 15_000

export type BackgroundMedia = HTMLImageElement | HTMLVideoElement

function createClip(): HTMLVideoElement {
  return Object.assign(document.createElement('video'), { muted: true, loop: true, playsInline: true })
}

/** Loads the picture of a choice, or starts its clip. */
export function loadBackgroundMedia({ type, url }: BackgroundChoice): Promise<BackgroundMedia> {
  return new Promise((resolve, reject) => {
    const media = type === 'video' ? createClip() : new Image()
    const fail = () => {
      clearTimeout(timer)
      releaseBackgroundMedia(media)
      reject(new Error(BACKGROUND_LOAD_FAILED_MESSAGE))
    }
    const succeed = () => {
      clearTimeout(timer)
      // From here the caller owns the element, so a later error must not run fail and release it.
      media.onerror = null
      resolve(media)
    }
    // Has to precede the url check, because fail reads this constant.
    const timer = setTimeout(fail, LOAD_TIMEOUT_MS)
    if (!url) return fail()
    // Must be set before src, or the request starts without CORS and the pixels cannot be read
    // back from a canvas.
    media.crossOrigin = 'anonymous'
    media.onerror = fail
    // A clip counts as loaded once it really plays; a refused play() fails the load.
    if ('play' in media) media.onloadeddata = () => void media.play().then(succeed, fail)
    else media.onload = succeed
    media.src = toProxiedBackgroundUrl(url)
  })
}

export function releaseBackgroundMedia(media: BackgroundMedia | null): void {
  if (!media) return
  media.onerror = null
  if ('pause' in media) media.pause()
  media.removeAttribute('src')
}

/** What the background processor is told; a choice whose picture did not load becomes a plain color. */
export function backgroundProcessorOptions(
  choice: BackgroundChoice,
  source: BackgroundMedia | null,
): BackgroundOptions {
  if (source)
    return 'play' in source ? { type: 'video', source, fit: 'cover' } : { type: 'img', source, fit: 'cover' }
  return { type: 'color', color: (choice.mode === 'color' && choice.color) || DEFAULT_BACKGROUND_COLOR.color }
}
