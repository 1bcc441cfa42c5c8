import { lazyExtra } from '@/lib/lazy/lazyPage'
import type { OxaIslandProps } from './island/OxaIsland'
import { useOxaState } from './session/oxaPresence'

const OxaIsland = lazyExtra(() => import('./island/OxaIsland'))
const OxaSharedStage = lazyExtra(() => import('./stage/OxaSharedStage'))

export const useIsOxaPresent = (): boolean => useOxaState(({ state }) => state !== null)

/** The island, loaded when she comes. */
export const IslandWhilePresent = (props: OxaIslandProps) => useIsOxaPresent() && <OxaIsland {...props} />

/** The shared stage, loaded when something is first shown on it. */
export function StageWhileShown({ interactive }: { interactive?: boolean }) {
  const isShown = useOxaState(
    ({ presented, pending }) => !!presented || pending.some(({ op }) => op === 'present'),
  )
  return isShown && <OxaSharedStage interactive={interactive} />
}
