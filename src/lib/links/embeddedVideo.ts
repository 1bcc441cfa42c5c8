import { numberOf } from '@protocol/fields'
import { parseUrl } from './parseUrl'

export interface EmbeddedVideoRef {
  provider: 'youtube' | 'vimeo'
  id: string
  /** The key to an unlisted Vimeo video. */
  hash?: string
}

const YOUTUBE_HOSTS = new Set(['youtube.com', 'm.youtube.com', 'youtube-nocookie.com'])
const VIMEO_HOSTS = new Set(['vimeo.com', 'player.vimeo.com'])
const YOUTUBE_PATHS = new Set(['embed', 'shorts', 'live', 'v'])

const youtube = (id: string | null | undefined): EmbeddedVideoRef | null =>
  id ? { provider: 'youtube', id } : null

function readVimeo(path: readonly string[], query: URLSearchParams): EmbeddedVideoRef | null {
  const isNumber = (segment: string | undefined) => /^\d+$/.test(segment ?? '')
  const vimeo = (id: string, hash: string | null | undefined): EmbeddedVideoRef => {
    const key = hash || query.get('h')
    return { provider: 'vimeo', id, ...(key ? { hash: key } : {}) }
  }
  const [first, second, third] = path
  if (first === 'video' && second) return vimeo(second, third)
  if (first && isNumber(first)) return vimeo(first, second)
  const last = path.findLast(isNumber)
  return last ? vimeo(last, null) : null
}

/** The video behind a link to one of the two hosting services; null for every other link. */
export function parseEmbeddedVideoUrl(link: unknown): EmbeddedVideoRef | null {
  const url = parseUrl(typeof link === 'string' ? link.trim() : '')
  if (!url) return null
  const host = url.hostname.toLowerCase().replace(/^www\./, '')
  const path = url.pathname.split('/').filter(Boolean)
  if (host === 'youtu.be') return youtube(path[0])
  const idInPath = YOUTUBE_PATHS.has(path[0] ?? '') ? path[1] : null
  if (YOUTUBE_HOSTS.has(host)) return youtube(url.searchParams.get('v') || idInPath)
  return VIMEO_HOSTS.has(host) ? readVimeo(path, url.searchParams) : null
}

/** The still picture of a YouTube link; empty for every other link. */
export function youtubeThumbnailUrl(link: unknown): string {
  const video = parseEmbeddedVideoUrl(link)
  return video?.provider === 'youtube'
    ? `https://i.ytimg.com/vi/${encodeURIComponent(video.id)}/hqdefault.jpg`
    : ''
}

export const VIMEO_PLAYER_ORIGIN = 'https://player.vimeo.com'
const YOUTUBE_PLAYER_ORIGIN = 'https://www.youtube-nocookie.com'

/** What the frame of an embedded player may use. */
export const EMBEDDED_PLAYER_FEATURES =
  'accelerometer; autoplay; clipboard-write; encrypted-media; gyroscope; picture-in-picture'

export interface VideoEmbedOptions {
  /** A video that starts by itself starts muted. */
  autoplay?: boolean
  loop?: boolean
  muted?: boolean
  controls?: boolean
  startAt?: number | null
  endAt?: number | null
  /** Lets the page drive the player. */
  jsApi?: boolean
  origin?: string
}

const flag = (isOn: boolean | undefined) => (isOn ? '1' : '0')
const wholeSeconds = (seconds: unknown) => Math.max(0, Math.floor(numberOf(seconds)))

function youtubeEmbedUrl({ id }: EmbeddedVideoRef, options: VideoEmbedOptions): string {
  const { autoplay, loop, muted, controls = true, jsApi, origin } = options
  const [start, end] = [wholeSeconds(options.startAt), wholeSeconds(options.endAt)]
  const query = new URLSearchParams({
    autoplay: flag(autoplay),
    mute: flag(muted || autoplay),
    controls: flag(controls),
    rel: '0',
    modestbranding: '1',
    playsinline: '1',
    // The player loops only playlists, so the video becomes a playlist of one.
    ...(loop && { loop: '1', playlist: id }),
    ...(start > 0 && { start: String(start) }),
    ...(end > start && { end: String(end) }),
    ...(jsApi && { enablejsapi: '1', ...(origin && { origin }) }),
  })
  return `${YOUTUBE_PLAYER_ORIGIN}/embed/${encodeURIComponent(id)}?${query}`
}

function vimeoEmbedUrl({ id, hash }: EmbeddedVideoRef, options: VideoEmbedOptions): string {
  const { autoplay, loop, muted, controls = true, jsApi } = options
  const start = wholeSeconds(options.startAt)
  const query = new URLSearchParams({
    autoplay: flag(autoplay),
    muted: flag(muted || autoplay),
    loop: flag(loop),
    controls: flag(controls),
    playsinline: '1',
    ...(jsApi && { api: '1' }),
    ...(hash && { h: hash }),
  })
  return `${VIMEO_PLAYER_ORIGIN}/video/${encodeURIComponent(id)}?${query}${start > 0 ? `#t=${start}s` : ''}`
}

/** The address of the hosting service's player for a link; null for a link to anything else. */
export function buildVideoEmbedUrl(link: unknown, options: VideoEmbedOptions = {}): string | null {
  const video = parseEmbeddedVideoUrl(link)
  if (!video) return null
  return video.provider === 'youtube' ? youtubeEmbedUrl(video, options) : vimeoEmbedUrl(video, options)
}
