import { useLive } from '@/lib/live/useLive'
import { RoomShareLayers } from '@/stage/sharing/pointing/RoomShareLayers'
import { useStudio } from '../../../state/useStudio'
import { pointingOf, reportFailure } from './Pointing'

/** The room's drawings and laser, with what this person has in hand. */
export default function StudioShareLayers() {
  const pointing = pointingOf(useStudio())
  const { isOn, ...pen } = useLive(pointing.pen)
  const { pointsAtScreen } = useLive(pointing.facts)
  return (
    <RoomShareLayers
      pen={isOn ? pen : null}
      holdsLaser={pointsAtScreen}
      onRefused={(reason) => void reportFailure({ reason })}
    />
  )
}
