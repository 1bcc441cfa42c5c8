/*
 * Turns a link into something a player can show: an embed page for YouTube and Vimeo, or the
 * address itself for a plain video file. The hosts are tried in that order, and a link that fits
 * none of them gives null.
 */
import { trimmedTextOf } from '@protocol/fields'
import { isWebUrl, parseUrl } from '@/lib/links/parseUrl'

export interface VideoEmbed {
  kind: 'iframe' | 'file'
  src: string
}

/**
 * Null stands for another host and undefined for a YouTube page without an id; both are falsy, so
 * the caller goes on to its next checks.
 */
function youtubeIdOf(host: string, { pathname, searchParams }: URL): string | null | undefined {
  if (host === 'youtu.be') return pathname.split('/')[1]
  if (host !== 'youtube.com' && host !== 'youtube-nocookie.com') return null
  return pathname === '/watch'
    ? searchParams.get('v')
    : /^\/(?:embed|shorts|live)\/(.{11})/.exec(pathname)?.[1]
}

/** How a link to a video is played after a purchase; null when it cannot be. */
export function resolvePlayableVideo(link: unknown): VideoEmbed | null {
  const url = parseUrl(trimmedTextOf(link))
  if (!isWebUrl(url)) return null
  const host = url.hostname.toLowerCase().replace(/^(?:www|m)\./, '')
  const youtubeId = youtubeIdOf(host, url)
  if (youtubeId) {
    const src = `https://www.youtube-nocookie.com/embed/${youtubeId}?autoplay=1`
    // The id becomes part of the embed address, so it must be exactly 11 word characters or
    // hyphens; the ten of youtu.be/abcdefghij give null.
    return /^[\w-]{11}$/.test(youtubeId) ? { kind: 'iframe', src } : null
  }
  if (host === 'vimeo.com' || host === 'player.vimeo.com') {
    const [id] = /\d{5,}/.exec(url.pathname) ?? []
    return id ? { kind: 'iframe', src: `https://player.vimeo.com/video/${id}?autoplay=1` } : null
  }
  return /\.(?:mp4|webm|mov|ogg)$/i.test(url.pathname) ? { kind: 'file', src: url.href } : null
}
