import type { ScreenShareChoice, ScreenSharePick } from './desktopBridge'
import { getScreenShare, type ScreenShareType } from './desktopScreenShare'

const SCREEN_SHARE_SOURCE_KINDS = { SCREEN: 'screen', COMPUTER_AUDIO: 'computer-audio' } as const

/** A pick that waits for the person's choice, with what they asked to share. */
export type PendingScreenSharePick = ScreenSharePick & { shareType: ScreenShareType }

type PickOutcome = 'cancelled' | 'chosen' | NonNullable<ScreenSharePick['problem']>

/**
 * The desktop shell asks the page which screen to share, and keeps only one listener for each page.
 * So all components that show a picker subscribe here.
 */
let pendingPick: PendingScreenSharePick | null = null
let lastOutcome: PickOutcome | null = null
let requestedType: ScreenShareType = SCREEN_SHARE_SOURCE_KINDS.SCREEN
let leaveGeneration = 0
let isRegistered = false
const listeners = new Set<() => void>()

function answer(requestId: string, choice: ScreenShareChoice | null): void {
  getScreenShare()
    ?.choose(requestId, choice)
    .catch(() => {})
}

function publish(pick: PendingScreenSharePick | null): void {
  pendingPick = pick
  for (const listener of listeners) listener()
}

/** For the computer's sound alone any screen will do, so nobody has to pick one. */
function findSoundSource(pick: ScreenSharePick): string | undefined {
  if (requestedType !== SCREEN_SHARE_SOURCE_KINDS.COMPUTER_AUDIO || pick.problem || !pick.systemAudio) {
    return undefined
  }
  return pick.sources.find(({ kind }) => kind === 'screen')?.id
}

function receivePick(pick: ScreenSharePick): void {
  lastOutcome = null
  if (listeners.size === 0) {
    lastOutcome = 'cancelled'
    answer(pick.requestId, null)
    return
  }
  const sourceId = findSoundSource(pick)
  if (sourceId !== undefined) {
    lastOutcome = 'chosen'
    answer(pick.requestId, { sourceId, shareAudio: true })
    return
  }
  if (pick.problem) {
    // The picker still opens: it shows the way to the system's settings.
    lastOutcome = pick.problem
    answer(pick.requestId, null)
  }
  publish({ ...pick, shareType: requestedType })
}

function register(): void {
  const screenShare = getScreenShare()
  if (isRegistered || !screenShare) return
  isRegistered = true
  screenShare.onPick(receivePick)
}

/** To be called before each capture request, so that its pick finds the page ready. */
export function prepareScreenSharePick(shareType: ScreenShareType): void {
  register()
  requestedType = shareType
  lastOutcome = null
}

/** Whether the last pick ended without a source, by the person or by the system. */
export const isScreenSharePickRefused = (): boolean =>
  lastOutcome === 'cancelled' || lastOutcome === 'screen-recording-permission'

export const getPendingScreenSharePick = (): PendingScreenSharePick | null => pendingPick

/** Answers the waiting pick; without a choice the share is cancelled. */
export function chooseScreenShareSource(choice?: ScreenShareChoice | null): void {
  const pick = pendingPick
  if (!pick) return
  publish(null)
  if (pick.problem) return
  lastOutcome = choice ? 'chosen' : 'cancelled'
  answer(pick.requestId, choice ?? null)
}

/** Tells of every change of the waiting pick. When the last listener leaves, the waiting pick is cancelled. */
export function subscribeScreenSharePicks(listener: () => void): () => void {
  register()
  listeners.add(listener)
  return () => {
    if (!listeners.delete(listener) || listeners.size > 0) return
    leaveGeneration += 1
    chooseScreenShareSource(null)
  }
}

/** Reads the list of screens and windows again. */
export async function refreshScreenShareSources(): Promise<void> {
  if (!pendingPick || pendingPick.problem) return
  const { requestId } = pendingPick
  const sources = await getScreenShare()
    ?.refresh(requestId)
    .catch(() => null)
  if (!sources || !pendingPick || pendingPick.problem || pendingPick.requestId !== requestId) return
  publish({ ...pendingPick, sources })
}

/** Opens the system's settings for screen recording; nothing outside the desktop shell. */
export function openScreenRecordingSettings(): Promise<boolean> | undefined {
  return getScreenShare()
    ?.openScreenRecordingSettings()
    .catch(() => false)
}

const refusedByUser = (): DOMException => new DOMException('Permission denied by user', 'NotAllowedError')

const isVideoStartTimeout = ({ name, message }: Error): boolean =>
  name === 'AbortError' && message.toLowerCase() === 'timeout starting video source'

/**
 * Runs a capture request while the system's own picker is open. The browser gives up on a slow choice after a while;
 * the request is then made again as long as the page still waits for it.
 */
export async function requestDisplayMediaGuarded(start: () => Promise<MediaStream>): Promise<MediaStream> {
  const generation = leaveGeneration
  const isStillWanted = () => generation === leaveGeneration
  for (;;) {
    try {
      const stream = await start()
      if (isStillWanted()) return stream
      for (const track of stream.getTracks()) track.stop()
    } catch (error) {
      if (!(error instanceof Error)) throw error
      if (isVideoStartTimeout(error) && listeners.size > 0 && isStillWanted()) continue
      if (isVideoStartTimeout(error) || error.name === 'NotReadableError') throw refusedByUser()
      throw error
    }
    throw refusedByUser()
  }
}
