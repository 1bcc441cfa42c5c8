/*
 * Passes the measured ratios of each tile through a dwell state and publishes the shape that comes
 * out in a live map. While a state has a deadline, a timer measures the same ratio again at that
 * time, so a shape can settle without a new measurement.
 */
import { useEffect, useState } from 'react'
import { createLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { aspectDwellDeadline, type AspectDwellState, updateAspectDwell } from '../../geometry/aspectDwell'
import { DEFAULT_TILE_ASPECT } from '../../geometry/boxes'

function createTileAspects() {
  const aspects = createLive<ReadonlyMap<string, number>>(new Map())
  const dwells = new Map<string, { state: AspectDwellState; timer?: ReturnType<typeof setTimeout> }>()
  function measure(tileId: string, ratio: number) {
    // A newer measurement replaces the waiting one, which would otherwise bring back an older
    // ratio.
    clearTimeout(dwells.get(tileId)?.timer)
    const state = updateAspectDwell(dwells.get(tileId)?.state, ratio, Date.now())
    const deadline = aspectDwellDeadline(state)
    const timer =
      deadline === null ? undefined : setTimeout(() => measure(tileId, ratio), deadline - Date.now())
    dwells.set(tileId, { state, timer })
    // A tile without an entry counts as having the default shape, so one that stays at it causes
    // no update.
    if (state.aspect && state.aspect !== (aspects.get().get(tileId) ?? DEFAULT_TILE_ASPECT))
      aspects.set(new Map(aspects.get()).set(tileId, state.aspect))
  }
  return { aspects, measure, stop: () => dwells.forEach(({ timer }) => clearTimeout(timer)) }
}

/** The steady shapes of the tiles that are not 16:9, by tile id, and the function that takes their measurements. */
export function useTileAspects() {
  // The function is handed over uncalled, so the map and timers are made once and last across
  // renders.
  const [{ aspects, measure, stop }] = useState(createTileAspects)
  useEffect(() => stop, [stop])
  return [useLive(aspects), measure] as const
}
