import type { ReactNode } from 'react'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { STAGE_LEVELS } from '@/stage/chrome'
import type { OxaIslandProps } from './island/OxaIsland'
import { useOxaState } from './session/oxaPresence'

const OxaIsland = lazyExtra(() => import('./island/OxaIsland'))
const OxaSharedStage = lazyExtra(() => import('./stage/OxaSharedStage'))

const useIsOxaPresent = (): boolean => useOxaState(({ state }) => state !== null)

/** The island, loaded when she comes. */
export const IslandWhilePresent = (props: OxaIslandProps) => useIsOxaPresent() && <OxaIsland {...props} />

/** Holds the island at the top center of a stage box; on a low one at the side that cards or slides leave free. */
export const StageTopDock = ({ children }: { children: ReactNode }) => (
  <div
    className="oxa-top-dock pointer-events-none absolute inset-x-2 top-2.5 flex justify-center [@media(max-height:479px)]:justify-start [@media(max-height:479px)]:[[data-shows-content]~&]:justify-end"
    style={{ zIndex: STAGE_LEVELS.raisedHands }}
  >
    {children}
  </div>
)

/** The shared stage, loaded when something is first shown on it. */
export function StageWhileShown({ interactive }: { interactive?: boolean }) {
  const isShown = useOxaState(
    ({ presented, pending }) => !!presented || pending.some(({ op }) => op === 'present'),
  )
  return isShown && <OxaSharedStage interactive={interactive} />
}
