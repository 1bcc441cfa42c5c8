import { addDiagnosticBreadcrumb } from '@/lib/logging/diagnostics'

/**
 * How many plays are logged. Tagged elements are counted apart, because players of voices would use
 * up the number.
 */
const PLAY_BUDGETS = { tagged: 60, untagged: 40 }
const RECENT_SOURCES = 30

function hashOf(text: string): string {
  let hash = 0
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 31) + text.charCodeAt(at)) >>> 0
  return hash.toString(36)
}

/** Names a media address for diagnostics. Only our own files go by their name; no query is ever passed on. */
export function describeMediaSource(address: string): { label: string; key: string } {
  if (!address) return { label: 'none', key: 'none' }
  const [bare = ''] = address.split(/[#?]/)
  const hashed = (label: string, text = bare) => ({ label, key: `${label}-${hashOf(text)}` })
  if (bare.startsWith('blob:')) return hashed('blob')
  if (bare.startsWith('data:')) return hashed('data', bare.slice(0, 200))
  try {
    const { hostname, pathname } = new URL(bare, window.location.href)
    const file = pathname.split('/').findLast(Boolean)?.slice(0, 80)
    return file && hostname === window.location.hostname ? { label: file, key: file } : hashed('other')
  } catch {
    return hashed('other')
  }
}

const describeElement = (element: HTMLMediaElement) => ({
  tag: element.tagName,
  role: element.dataset.diag ?? null,
  id: element.id.slice(0, 40) || null,
  atMs: Math.round(element.currentTime * 1_000),
  loop: element.loop,
  muted: element.muted,
  volume: Math.round(element.volume * 100),
})

/** Leaves a trace of the first plays of the page's audio and video elements, to explain a sound that nobody expected. */
export function logMediaPlays(signal: AbortSignal): void {
  const counted = { tagged: 0, untagged: 0 }
  /** By source key, the most recently played last. */
  const recent = new Map<string, { plays: number; at: number }>()
  const logMediaPlay = ({ target }: Event) => {
    if (!(target instanceof HTMLMediaElement)) return
    const kind = target.dataset.diag ? 'tagged' : 'untagged'
    if (counted[kind] >= PLAY_BUDGETS[kind]) return
    counted[kind] += 1
    const { label, key } = describeMediaSource(target.currentSrc || target.src)
    const before = recent.get(key)
    const play = { plays: (before?.plays ?? 0) + 1, at: Math.round(performance.now()) }
    recent.delete(key)
    recent.set(key, play)
    for (const oldest of [...recent.keys()].slice(0, -RECENT_SOURCES)) recent.delete(oldest)
    const data = {
      n: counted.tagged + counted.untagged,
      ...describeElement(target),
      src: label,
      srcKey: key,
      sameSrcPlays: play.plays,
      sincePrevSameMs: before ? play.at - before.at : null,
      visibility: document.visibilityState,
      userActive: 'userActivation' in navigator && navigator.userActivation.hasBeenActive,
      sinceLoadMs: play.at,
    }
    addDiagnosticBreadcrumb({ category: 'media-play', level: 'info', message: label, data })
  }
  // The event does not bubble.
  document.addEventListener('play', logMediaPlay, { capture: true, signal })
}
