import { auctionSessionIn } from '@/elements/records/auction/bidding'
import { liveOf } from '../../live/live'
import type { RoomState } from '../../live/rooms/roomState'
import { isPaused } from '../../live/session/kinds'
import type { Platform } from '../../platform'
import { AUCTION_RUNS } from './auctionRecords'
import { pauseRun, startOf } from './auctionRuns'
import { endOnTime, publishRun } from './auctionsInRooms'

/**
 * Pauses the auctions of a planned live stream while it is off air: its audience doesn't see then who
 * bids, and could lose a lot unawares. They go on with the stream.
 */
export function pauseOffAir(platform: Platform): void {
  const { records, clock } = platform
  /** By session, the runs that wait for the stream. */
  const waiting = new WeakMap<RoomState, readonly string[]>()

  function pause(state: RoomState) {
    const shown = state.stages['']?.elements.flatMap(({ data }) => auctionSessionIn(data)?.id ?? []) ?? []
    const runIds = shown.filter((id) => records.of(AUCTION_RUNS).get(id)?.status === 'active')
    waiting.set(state, runIds)
    for (const id of runIds) publishRun(platform, pauseRun(platform, id))
  }

  function goOn(runIds: readonly string[]) {
    for (const id of runIds) {
      const run = records.of(AUCTION_RUNS).get(id)
      // The host may have ended it, or gone on with it, meanwhile.
      if (run?.status !== 'paused') continue
      const next = records.of(AUCTION_RUNS).update(id, startOf(run, clock.now()))
      endOnTime(platform, next)
      publishRun(platform, next)
    }
  }

  liveOf(platform).rooms.followChanges(({ state }) => {
    const runIds = state && waiting.get(state)
    if (!state || isPaused(state) === (runIds !== undefined)) return
    if (!runIds) return pause(state)
    waiting.delete(state)
    goOn(runIds)
  })
}
