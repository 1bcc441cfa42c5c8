/*
 * Supplies the stage with the share layers and puts down a pen or laser whose conditions no longer
 * hold. The facts and the pen of pointingOf are both watched and changed here: patching isOn to
 * false makes dropsPen false at the next reading, so the drop does not repeat.
 */
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import type { Studio } from '../../../state/Studio'
import { watchAll } from '../../../state/watch'
import { pointingOf } from './Pointing'

const StudioShareLayers = lazyExtra(() => import('./StudioShareLayers'))

const shareLayers = () => (
  <LoadBoundary>
    <StudioShareLayers />
  </LoadBoundary>
)

/** Lays drawings and laser over every shared screen, and puts pen and laser down when the share or the right ends. */
export function followPointing(studio: Studio, signal: AbortSignal): void {
  const { facts, pen } = pointingOf(studio)
  const readHands = () => {
    const { shareId, penRefusal, laserRefusal, pointsAtScreen, holdsLaser, target } = facts.get()
    // A laser aimed at the screen has pointsAtScreen true. Once a contract is shared, target is
    // 'contract', true differs from false, and the laser is dropped.
    return {
      isPointingOnShare: pen.get().isOn || pointsAtScreen,
      dropsPen: pen.get().isOn && (!shareId || !!penRefusal),
      dropsLaser: holdsLaser && (!shareId || !!laserRefusal || pointsAtScreen !== (target === 'screen')),
    }
  }
  watchAll(
    [facts, pen],
    readHands,
    ({ isPointingOnShare, dropsPen, dropsLaser }) => {
      studio.stageInputs.patch({ shareLayers, isPointingOnShare })
      if (dropsLaser) void studio.room.get().emitLaserPointerRelease()
      if (dropsPen) pen.patch({ isOn: false })
    },
    signal,
  )
}
