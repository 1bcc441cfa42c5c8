import { logger } from '@/lib/logging/logger'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

/** The clip that covers the way into a room; empty when the installation has none. */
export const INTRO_CLIP_URL = BUILD_ENV.JOIN_INTRO_URL ?? ''

const VIDEO_TYPE = /^$|^video\/|^(application|binary)\/octet-stream$/

/** A download; `url` names the clip in memory once it is there. */
export interface IntroPrefetchEntry {
  url: string | null
  ms: number | null
}

const entries = new Map<string, IntroPrefetchEntry>()

async function download(src: string): Promise<Blob> {
  const answer = await fetch(src)
  if (!answer.ok) throw new Error('Intro prefetch failed')
  const clip = await answer.blob()
  if (!VIDEO_TYPE.test(clip.type.replace(/;.*/, '').trim())) throw new Error('Invalid intro media type')
  return clip
}

/** Downloads a clip ahead of its showing, once. Returns what is known of it so far. */
export function prefetchIntroMedia(src = INTRO_CLIP_URL): IntroPrefetchEntry {
  const entry = entries.get(src) ?? { url: null, ms: null }
  if (!src || entries.has(src)) return entry
  entries.set(src, entry)
  const startedAt = performance.now()
  download(src).then(
    (clip) =>
      Object.assign(entry, { url: URL.createObjectURL(clip), ms: Math.round(performance.now() - startedAt) }),
    (error: unknown) => {
      entries.delete(src)
      logger.info('[JoinIntroOverlay] The clip plays from its address:', error)
    },
  )
  return entry
}
