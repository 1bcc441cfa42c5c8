import { useMemo } from 'react'
import { createLiveRecord } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'

/** The floating panels that a stage keeps a place for. */
export const STAGE_DOCKS = ['contract', 'leaderboard', 'audio'] as const

/** "backdrop" is not a panel, but a place behind the stage's tiles. */
export type StageDock = (typeof STAGE_DOCKS)[number] | 'backdrop'

const docks = createLiveRecord<Record<StageDock, HTMLElement | null>>({
  contract: null,
  leaderboard: null,
  audio: null,
  backdrop: null,
})

function offerDock(key: StageDock) {
  let offered: HTMLElement | null = null
  return (element: HTMLElement | null) => {
    // When this element goes, another component may already have offered a newer one, which stays.
    if (element || docks.get()[key] === offered) docks.patch({ [key]: element })
    offered = element
  }
}

/** The `ref` of the element that a floating panel is to be drawn into. */
export const useStageDockRef = (key: StageDock) => useMemo(() => offerDock(key), [key])

/** The element that the stage offers for this panel; null while there is none. */
export const useStageDockTarget = (key: StageDock) => useLive(docks, (all) => all[key])
