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
  if (YOUTUBE_HOSTS.has(host))
    return youtube(url.searchParams.get('v') || (YOUTUBE_PATHS.has(path[0] ?? '') ? path[1] : null))
  return VIMEO_HOSTS.has(host) ? readVimeo(path, url.searchParams) : null
}

/** The still picture of a YouTube link; empty for every other link. */
export function youtubeThumbnailUrl(link: unknown): string {
  const video = parseEmbeddedVideoUrl(link)
  return video?.provider === 'youtube'
    ? `https://i.ytimg.com/vi/${encodeURIComponent(video.id)}/hqdefault.jpg`
    : ''
}
