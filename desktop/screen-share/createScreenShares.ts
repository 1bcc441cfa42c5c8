/*
 * Carries a screen share from the page's request to the single answer that its callback gets, with
 * at most one request waiting at a time. A new request ends the one before it, checks the
 * recording permission, and sends the available sources to the asking frame. The page comes back
 * with the request id to refresh the list or to choose. Endings go through settleScreenShare, and
 * since listing takes time, the code looks again after waiting whether the request is still open.
 */
import { randomUUID } from 'node:crypto'
import type { DesktopCapturerSource, Streams, WebFrameMain } from 'electron'
import { canShareSystemAudio, DESKTOP_CHANNELS } from '@protocol/desktopChannels'
import type { ScreenSharePick, ScreenShareSource } from '@/lib/platform/desktopBridge'
import type { Runtime } from '../runtime/Runtime'
import { hasScreenRecordingAccess } from './screenRecordingAccess'

const SCREEN_SHARE_THUMBNAIL_SIZE = { width: 480, height: 270 }
const THUMBNAIL_QUALITY = 80
/** All that the computer plays but the shell itself; the runtime's types do not know the name yet. */
const SYSTEM_AUDIO_WITHOUT_APP = 'loopbackWithoutChrome' as 'loopback'

interface ScreenShareRequest {
  id: string
  frame: WebFrameMain
  webContentsId: number
  /**
   * Has to be called even when nothing is shared, then with null, or the page's request would stay
   * open.
   */
  callback: (streams: Streams | null) => void
  settled: boolean
  /** All sources that were offered for this request. Nothing else can be chosen. */
  sources: Map<string, DesktopCapturerSource>
  systemAudio: boolean
}

/**
 * The conditional type applies Omit to each member of the union by itself. A plain Omit on the
 * union would keep only the keys that the members have in common.
 */
type WithoutRequest<Content> = Content extends unknown ? Omit<Content, 'requestId'> : never

export type ScreenShares = ReturnType<typeof createScreenShares>

/** Asks the page which screen or window to share, where the system has no dialog of its own for it. */
export function createScreenShares(runtime: Runtime) {
  const { platform, systemVersion, capturer } = runtime
  let pendingScreenShare: ScreenShareRequest | null = null

  /** Answers each request exactly once, for whatever reason it ends. */
  function settleScreenShare(share: ScreenShareRequest | null, streams: Streams | null): void {
    if (!share || share.settled) return
    // Marked and cleared before the callback runs, so that a call back into this code finds the
    // request already closed.
    share.settled = true
    if (pendingScreenShare === share) pendingScreenShare = null
    try {
      share.callback(streams)
    } catch (error) {
      console.warn('[desktop] Screen share could not start:', error)
    }
  }

  // Without an id this ends whatever is waiting. With an id it ends only a request of that page,
  // so that one page's leaving does not cancel another's picker.
  function cancelPendingScreenShare(webContentsId?: number): void {
    if (webContentsId !== undefined && pendingScreenShare?.webContentsId !== webContentsId) return
    settleScreenShare(pendingScreenShare, null)
  }

  async function listScreenShareSources(): Promise<DesktopCapturerSource[]> {
    // A picture of our own window would contain itself without end.
    const ownWindows = new Set(runtime.allWindows().map((win) => windowPart(win.getMediaSourceId())))
    const sources = await capturer.getSources({
      types: ['screen', 'window'],
      thumbnailSize: SCREEN_SHARE_THUMBNAIL_SIZE,
      fetchWindowIcons: true,
    })
    // For window:7:0 the compared part is 7, so the last part of the id plays no role. The prefix
    // is checked first because a screen such as screen:7:0 may carry the same number as one of our
    // windows.
    return sources.filter(({ id }) => !id.startsWith('window:') || !ownWindows.has(windowPart(id)))
  }

  function offer(share: ScreenShareRequest, sources: DesktopCapturerSource[]): ScreenShareSource[] {
    // Sources are added but not removed, so one from an earlier list can still be chosen after a
    // refresh. A repeated id gets the newer source.
    for (const source of sources) share.sources.set(source.id, source)
    return sources.map(describeScreenShareSource)
  }

  function sendToScreenSharePicker(
    share: ScreenShareRequest,
    content: WithoutRequest<ScreenSharePick>,
  ): void {
    if (share.settled) return
    try {
      share.frame.send(DESKTOP_CHANNELS.screenSharePick, { requestId: share.id, ...content })
    } catch (error) {
      console.warn('[desktop] Screen share picker is unavailable:', error)
      // A picker that cannot be reached will never answer, so the request ends here.
      settleScreenShare(share, null)
    }
  }

  async function askRendererForScreenShare(
    request: { frame: WebFrameMain; audioRequested: boolean },
    webContentsId: number,
    callback: ScreenShareRequest['callback'],
  ): Promise<void> {
    // Must come before pendingScreenShare is replaced, because the older callback would otherwise
    // never be called.
    cancelPendingScreenShare()
    const share: ScreenShareRequest = {
      id: randomUUID(),
      frame: request.frame,
      webContentsId,
      callback,
      settled: false,
      sources: new Map(),
      systemAudio: canShareSystemAudio(platform, systemVersion) && request.audioRequested,
    }
    // Set before the first await, so that a cancel during the permission check or the listing
    // finds this request.
    pendingScreenShare = share
    try {
      if (!(await hasScreenRecordingAccess(runtime))) {
        // The request stays open with no sources on offer, so whatever the page chooses ends it
        // with null.
        sendToScreenSharePicker(share, { problem: 'screen-recording-permission' })
        return
      }
      const sources = await listScreenShareSources()
      // The request may have ended during the listing; stopping here saves encoding the pictures
      // for nobody.
      if (share.settled) return
      sendToScreenSharePicker(share, { sources: offer(share, sources), systemAudio: share.systemAudio })
    } catch (error) {
      console.warn('[desktop] Could not list screens and windows to share:', error)
      settleScreenShare(share, null)
    }
  }

  /** The waiting request, when this frame is the one that made it. */
  function findPending(frame: WebFrameMain, requestId: unknown): ScreenShareRequest | null {
    // The id alone is not enough: another frame that knows it is still turned away.
    const isAsker = pendingScreenShare?.id === requestId && isSameFrame(pendingScreenShare?.frame, frame)
    return isAsker ? pendingScreenShare : null
  }

  function chooseSource(frame: WebFrameMain, requestId: unknown, choice: unknown): boolean {
    const share = findPending(frame, requestId)
    if (!share) return false
    const { sourceId, shareAudio } = (choice ?? {}) as { sourceId?: unknown; shareAudio?: unknown }
    // An id that was never offered finds nothing, and the request ends with null. The method still
    // returns true then, because the result says that the request was answered, not that a stream
    // started. Sound needs the page's explicit true as well as the systemAudio fixed at the start.
    const video = share.sources.get(String(sourceId))
    const hasAudio = share.systemAudio && shareAudio === true
    settleScreenShare(share, video ? { video, ...(hasAudio && { audio: SYSTEM_AUDIO_WITHOUT_APP }) } : null)
    return true
  }

  /** For windows that were opened while the picker is showing. */
  async function refreshSources(
    frame: WebFrameMain,
    requestId: unknown,
  ): Promise<ScreenShareSource[] | null> {
    if (!findPending(frame, requestId)) return null
    const sources = await listScreenShareSources().catch(() => null)
    // Looked up a second time, since the request may have been settled or replaced during the
    // listing. A failed listing also gives null but leaves the request open.
    const share = findPending(frame, requestId)
    return sources && share ? offer(share, sources) : null
  }

  return { askRendererForScreenShare, cancelPendingScreenShare, chooseSource, refreshSources }
}

const windowPart = (sourceId: string) => sourceId.split(':')[1]

/**
 * Compares ids rather than objects, as two objects can stand for one frame. A missing frame
 * matches nothing, not even another missing one.
 */
function isSameFrame(a: WebFrameMain | null | undefined, b: WebFrameMain | null | undefined): boolean {
  return Boolean(a && b && a.processId === b.processId && a.routingId === b.routingId)
}

function describeScreenShareSource({
  id,
  name,
  thumbnail,
  appIcon,
}: DesktopCapturerSource): ScreenShareSource {
  // An empty picture becomes an empty text, so the page gets no data address without an image
  // behind it.
  const hasPicture = thumbnail && !thumbnail.isEmpty()
  const hasIcon = appIcon && !appIcon.isEmpty()
  return {
    id,
    name,
    kind: id.startsWith('screen:') ? 'screen' : 'window',
    thumbnail: hasPicture
      ? `data:image/jpeg;base64,${thumbnail.toJPEG(THUMBNAIL_QUALITY).toString('base64')}`
      : '',
    icon: hasIcon ? appIcon.toDataURL() : '',
  }
}
