/*
 * Posts a clinic visit's session and media channel to the API until the server calls the visit
 * ready, and keeps captureHealthOf in step with the outcome. A watch on the room and the media
 * access starts a report once both values exist, and a change of either replaces the running one.
 * Answers can end the session, resync the room or drop the pass and ask for a new one. That last
 * repair changes the watched access, so it leads back to a new report.
 */
import { statusOf } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
import { askAgain } from '@/lib/async/askAgain'
import { createStillWanted } from '@/lib/async/stillWanted'
import { writeStorageItem } from '@/lib/platform/storage'
import { getAdmissionGrantFor } from '@/realtime/room/credentials/admissionGrants'
import { setTelehealthVisitRoom } from '@/realtime/room/credentials/clinic/telehealthVisitRoom'
import { service } from '../../places/service'
import type { Studio } from '../../state/Studio'
import { watchAll } from '../../state/watch'
import { captureHealthOf } from './captureHealth'
import { retryMediaAccess } from './followMediaAccess'

const SLOW_AFTER_MS = 30_000
const SLOW_PAUSE_MS = 60_000
const LONGEST_PAUSE_MS = 10_000
const REPAIRS_PER_SESSION = 3

/** Lets a repair run a few times, with a pause between. */
function limitRepair(spacingMs: number) {
  let count = 0
  // Makes the first repair pass the spacing check at any time.
  let lastAt = -Infinity
  return (repair: () => boolean): boolean => {
    // The repair runs last, only when count and spacing allow it. One that returns false uses up
    // neither a turn nor the pause.
    if (count >= REPAIRS_PER_SESSION || Date.now() - lastAt < spacingMs || !repair()) return false
    count += 1
    lastAt = Date.now()
    return true
  }
}

const createRepairs = () => ({ resync: limitRepair(5_000), restart: limitRepair(2_000) })

interface Call {
  sessionId: string
  mediaChannel: string
}

function report(
  studio: Studio,
  call: Call,
  repairs: ReturnType<typeof createRepairs>,
  signal: AbortSignal,
): void {
  const { room, mediaUid } = studio.entry.get()
  const health = captureHealthOf(studio)
  const deadline = Date.now() + SLOW_AFTER_MS
  let turns = 0
  const pause = () => {
    // Pauses run 1, 2, 4, 8 and then 10 seconds. Without counting the requests, the fifth ends at
    // 25 seconds and the sixth at 35, past the deadline, so health turns "slow" and asks come once
    // a minute.
    if (Date.now() <= deadline) return Math.min(LONGEST_PAUSE_MS, 1_000 * 2 ** turns++)
    health.set('slow')
    return SLOW_PAUSE_MS
  }
  const restart = () => {
    // Dropping the pass empties mediaChannel in readCall, which ends this report. The next granted
    // pass starts another one.
    studio.mediaAccess.set({ at: 'asking' })
    retryMediaAccess(studio)
    return true
  }
  health.set('fine')
  askAgain({
    signal,
    ask: () =>
      requestJson<{ code?: string; ready?: boolean; manager?: boolean }>(
        `/telehealth/visits/${encodeURIComponent(room.key)}/session-ready`,
        {
          method: 'POST',
          body: call,
          headers: { 'X-Halvo-Admission': getAdmissionGrantFor(room.key, mediaUid) ?? '' },
          failsOn: 'status',
          signal,
        },
      ),
    onAnswer({ code, ready, manager }) {
      const isOver = code === 'visit_ended' || code === 'admission_session_changed'
      // Only somebody who can't manage the visit is sent out. A manager goes on to the restart
      // below, which may find the newer call.
      if (isOver && !manager && !studio.role.get().canManage) {
        studio.session.patch({ isEnded: true })
        return null
      }
      // Asking goes on after a resync, because the new session id arrives through the room and
      // then starts its own report.
      if (code === 'visit_session_changed')
        repairs.resync(() => studio.room.get().retryJoinedState({ force: true }))
      // Once restarts are used up or come too soon, the answer counts like any other and the pause
      // applies.
      if ((isOver || code === 'media_channel_changed') && repairs.restart(restart)) return null
      if (!ready) return pause()
      health.set('fine')
      return null
    },
    onFailure(error) {
      // 400 and 404 are final: asking stops and capture goes off. Other failures, such as a lost
      // connection, are asked again.
      if (![400, 404].includes(statusOf(error))) return pause()
      health.set('off')
      return null
    },
  })
}

/**
 * Reports to the API when a clinic visit's call is connected. If the server knows of a newer call,
 * the page follows it.
 */
function reportVisitReady(studio: Studio, signal: AbortSignal): void {
  const { key } = studio.entry.get().room
  setTelehealthVisitRoom(key)
  writeStorageItem('sessionStorage', `clinic-visit:${key}`, '1')
  const runs = createStillWanted(signal)
  // Limits belong to the session, not to one report. A restart causes a new report, and with fresh
  // counters there it could repeat without end.
  const repairsBySession = new Map<string, ReturnType<typeof createRepairs>>()
  const readCall = (): Call => {
    const access = studio.mediaAccess.get()
    const mediaChannel = access.at === 'granted' ? access.pass.channel : ''
    return { sessionId: studio.room.get().liveSessionId ?? '', mediaChannel }
  }
  watchAll(
    [studio.room, studio.mediaAccess],
    readCall,
    (call) => {
      // Without a session or a granted channel there is nothing to confirm, so a running report
      // stops too.
      if (!call.sessionId || !call.mediaChannel) return runs.end()
      const repairs = repairsBySession.get(call.sessionId) ?? createRepairs()
      repairsBySession.set(call.sessionId, repairs)
      report(studio, call, repairs, runs.begin())
    },
    signal,
  )
}

export default service(reportVisitReady)
