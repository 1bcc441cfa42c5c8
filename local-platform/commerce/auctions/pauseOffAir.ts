import { auctionSessionIn } from '@/elements/records/auction/bidding'
import { liveOf } from '../../live/live'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { RoomState } from '../../live/rooms/roomState'
import { isPaused } from '../../live/session/kinds'
import type { Platform } from '../../platform'
import { AUCTION_RUNS, isWaitingForStream } from './auctionRecords'
import { pauseRun, startOf } from './auctionRuns'
import { endOnTime, publishRun } from './auctionsInRooms'

function pause(platform: Platform, { stages }: RoomState) {
  for (const { data } of stages['']?.elements ?? []) {
    const run = platform.records.of(AUCTION_RUNS).get(auctionSessionIn(data)?.id ?? '')
    if (run?.status === 'active') publishRun(platform, pauseRun(platform, run, { waitsForStream: true }))
  }
}

/** Goes on with the auctions of a session that wait for its stream. */
export function goOnWithWaiting(platform: Platform, { id: roomId, state }: LiveRoom): void {
  const runs = platform.records.of(AUCTION_RUNS)
  for (const run of runs.list({ roomId, roomSessionId: state?.sessionId, status: 'paused' })) {
    if (!isWaitingForStream(run)) continue
    const next = runs.update(run.id, startOf(run, platform.clock.now()))
    endOnTime(platform, next)
    publishRun(platform, next)
  }
}

/**
 * Pauses the auctions of a planned live stream while it is off air: its audience doesn't see then who
 * bids, and could lose a lot unawares. They go on with the stream.
 */
export function pauseOffAir(platform: Platform): void {
  const wasOffAir = new WeakMap<RoomState, boolean>()
  liveOf(platform).rooms.followChanges((room) => {
    const { state } = room
    // After the end of a stream, nobody waits for it.
    const isOffAir = state !== null && isPaused(state) && state.webinarEndedAt === null
    if (!state || wasOffAir.get(state) === isOffAir) return
    wasOffAir.set(state, isOffAir)
    if (isOffAir) pause(platform, state)
    else goOnWithWaiting(platform, room)
  })
}
