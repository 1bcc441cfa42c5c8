import { type AnyRecord, isRecord, numberOf, recordOf, textOf } from '@protocol/fields'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { getAnalyticsSessionId } from '@/lib/platform/analyticsSession'

/** What a link asks of its holder. */
export interface Gates {
  needsPassword: boolean
  needsEmail: boolean
}

/** What a link shows once its gates are passed. */
export interface OpenedClip {
  title: string
  description: string
  /** Empty while the clip is being cut. */
  fileUrl: string
  allowsDownload: boolean
  /** Null where the host has no brand of their own. */
  ownerBrand: AnyRecord | null
  /** Names this view in reports of what was watched. */
  viewToken: string
  /** What the link's gates were given. The file's address expires, and a new one needs it again. */
  entered: Entered
  openedAtMs: number
}

interface Entered {
  password: string
  email: string
}

/** The page never sends a visitor's sign-in. */
const ask = (token: string, below: string, request: JsonRequest) =>
  requestJson<AnyRecord>(`/shared-clips/${encodeURIComponent(token)}${below}`, {
    token: null,
    fallbackText: text('Unable to open shared clip'),
    ...request,
  })

/** Null when the link asks for nothing. */
export async function fetchGates(token: string, signal: AbortSignal): Promise<Gates | null> {
  if (!token) throw new Error(text('Invalid share link'))
  const answer = await ask(token, '', { signal })
  const share = recordOf(answer.share)
  if (!answer.requires_access) return null
  return {
    needsPassword: share.permission_type === 'password_protected',
    needsEmail: Boolean(share.require_email) || share.permission_type === 'private',
  }
}

/**
 * Opens the clip with what its gates ask for. This counts as one view a day for each browser. With
 * the `viewToken` of an earlier answer it only gets a new address.
 */
export async function openSharedClip(
  token: string,
  entered: Entered = { password: '', email: '' },
  viewToken?: string,
): Promise<OpenedClip> {
  const body = { ...entered, viewerId: getAnalyticsSessionId(), viewToken }
  const answer = await ask(token, '/access', { method: 'POST', body })
  const clip = recordOf(answer.clip)
  return {
    title: textOf(clip.title),
    description: textOf(clip.description),
    fileUrl: textOf(clip.file_url),
    allowsDownload: Boolean(recordOf(answer.share).allow_download),
    ownerBrand: isRecord(answer.owner_brand) ? answer.owner_brand : null,
    viewToken: textOf(answer.view_token),
    entered,
    openedAtMs: Date.now(),
  }
}

/**
 * Tells the host's analytics how much of the video was played, whenever it stops and when the page
 * closes. Call the answer to end this.
 */
export function reportWatching(token: string, viewToken: string, video: HTMLVideoElement): () => void {
  const totals = { watchedSeconds: 0, completion: 0, replays: 0 }
  let [position, hasEnded, reported] = [0, false, JSON.stringify(totals)]

  function follow() {
    if (!video.seeking && video.currentTime > position) {
      totals.watchedSeconds += video.currentTime - position
      totals.completion = Math.max(totals.completion, numberOf((video.currentTime / video.duration) * 100))
    }
    position = video.currentTime
  }

  function report() {
    if (!viewToken || JSON.stringify(totals) === reported) return
    reported = JSON.stringify(totals)
    // The totals are sent each time, so the next report makes up for a lost one.
    ask(token, '/progress', { method: 'POST', body: { viewToken, ...totals }, keepalive: true }).catch(
      () => {},
    )
  }

  function countReplay() {
    if (hasEnded) totals.replays++
    hasEnded = false
  }

  function finish() {
    hasEnded = true
    totals.completion = 100
    report()
  }

  const listening = new AbortController()
  const listeners = { timeupdate: follow, seeking: follow, play: countReplay, pause: report, ended: finish }
  for (const [name, listener] of Object.entries(listeners)) video.addEventListener(name, listener, listening)
  document.addEventListener('visibilitychange', report, listening)
  return () => {
    listening.abort()
    report()
  }
}
