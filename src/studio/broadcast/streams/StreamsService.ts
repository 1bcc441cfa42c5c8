import { listOf, recordOf } from '@protocol/fields'
import { refusalIn } from '@/lib/api/ApiError'
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import { isStreamActive } from '@/lib/streamPlatforms'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { service } from '../../places/service'
import { onLeave } from '../../state/leaveSteps'
import type { Studio } from '../../state/Studio'
import { watch, watchAll } from '../../state/watch'
import { askAsManager, roomKeyOf } from '../roomRequests'
import { streamsOf } from './LiveStreams'
import { isOwnStream } from './streamDestination'
import { compositionOf, ownStreamPath } from './streamRequests'

const LAYOUT_REFRESH_BASE_DELAY_MS = 500
const LAYOUT_REFRESH_MAX_RETRIES = 4

/**
 * Returns whether the layout needn't be sent again: the server has taken it, or has a newer one.
 */
async function postLayout(studio: Studio, path: string, body: object, signal: AbortSignal): Promise<boolean> {
  try {
    const { failed } = await askAsManager(studio, path, { body, signal, mustBeJson: true })
    return !listOf(failed).some((converter) => recordOf(converter).state === 'update_failed')
  } catch (error) {
    const isSuperseded = refusalIn(error)?.status === 409
    if (isSuperseded) logger.info('[RTMP] Broadcast layout refresh superseded by a newer layout; skipping.')
    else if (!signal.aborted) logger.warn('[RTMP] Broadcast layout refresh failed:', error)
    return isSuperseded
  }
}

/** Tells the running streams who is in the picture, whenever that changes. */
export function streamLayoutRefresh(studio: Studio, signal: AbortSignal): void {
  const streams = streamsOf(studio)
  const refreshes = createStillWanted(signal)
  let layoutRevision = 0
  const read = () => {
    // A host who visits a breakout room sees only its people, and the streams show the main room.
    const isAway = studio.room.get().stageScope !== ''
    const live = isAway ? [] : streams.get().streams.filter(isStreamActive)
    const composition = live.length > 0 ? JSON.stringify(compositionOf(studio)) : ''
    return { hasOwn: live.some(isOwnStream), hasOutside: !live.every(isOwnStream), composition }
  }
  const refresh = async ({ hasOwn, hasOutside }: ReturnType<typeof read>) => {
    const wanted = refreshes.begin()
    const composition = compositionOf(studio)
    const paths: string[] = []
    if (hasOutside) paths.push('/agora/streaming/layout')
    if (hasOwn) paths.push(ownStreamPath(studio, 'layout'))
    if (paths.length === 0 || composition.streamUids.length === 0) return
    // The server's time keeps the revisions of several hosts, and of a reloaded page, in order.
    layoutRevision = Math.max(layoutRevision + 1, Math.round(getServerNow()))
    const webinarId = studio.entry.get().webinarId || undefined
    const body = { ...composition, layoutRevision, channelName: roomKeyOf(studio), webinarId }
    for (let attempt = 0; attempt <= LAYOUT_REFRESH_MAX_RETRIES; attempt += 1) {
      if (!(await wait(LAYOUT_REFRESH_BASE_DELAY_MS * 2 ** Math.max(0, attempt - 1), wanted))) return
      const taken = await Promise.all(paths.map((path) => postLayout(studio, path, body, wanted)))
      if (taken.every(Boolean) || wanted.aborted) return
      logger.warn('[RTMP] Broadcast layout refresh rejected:', { attempt })
    }
  }
  watchAll([streams, studio.media, studio.room], read, (facts) => void refresh(facts), signal)
}

/** Whether a webinar runs; null while the room has not told, as after a lost connection. */
function isWebinarRunning({ snapshot }: MeetingStateValue): boolean | null {
  if (snapshot?.webinarEndedAt) return false
  return snapshot?.webinarLaunchedAt ? true : null
}

export function followWebinarEnd(studio: Studio, signal: AbortSignal) {
  let wasRunning = false
  const onChange = (isRunning: boolean | null) => {
    if (wasRunning && isRunning === false) void streamsOf(studio).endWithWebinar()
    wasRunning = isRunning ?? wasRunning
  }
  watch(studio.room, isWebinarRunning, onChange, signal)
}

/**
 * The room counts as live while any host streams it. When that ends, this page's streams have
 * ended, too.
 */
export function followEndByOthers(studio: Studio, signal: AbortSignal) {
  let wasLive = false
  const onChange = (isLive: boolean) => {
    if (wasLive && !isLive) streamsOf(studio).takeEndByOthers()
    wasLive = isLive
  }
  watch(studio.room, ({ isLiveStreaming }) => isLiveStreaming, onChange, signal)
  const { socket } = studio.room.get()
  const { dropEnded } = streamsOf(studio)
  socket?.on('meeting-state:streams-ended', dropEnded)
  signal.addEventListener('abort', () => socket?.off('meeting-state:streams-ended', dropEnded))
}

/** What runs on the page of somebody who may stream. */
export default service((studio, signal) => {
  streamLayoutRefresh(studio, signal)
  followWebinarEnd(studio, signal)
  followEndByOthers(studio, signal)
  if (studio.room.get().isLiveStreaming) streamsOf(studio).listAgain()
  else void streamsOf(studio).plan()
  const run = () => streamsOf(studio).stopOnLeave()
  signal.addEventListener('abort', onLeave(studio, { stage: 'streams', failure: 'stop streams failed', run }))
})
