/*
 * Joins the studio's pointing tools to the contract viewer through a context. The pen's settings,
 * the room's strokes and the laser's state come from separate live sources and are merged into one
 * value for the children, while laser moves travel back out through the room.
 */
import type { ReactNode } from 'react'
import { contractMarksIdOf } from '@protocol/contracts/live'
import { ContractShareMarksContext } from '@/contracts/core/viewer/marks/ContractShareMarksContext'
import { useLive } from '@/lib/live/useLive'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { useRoomStrokes } from '@/stage/sharing/pointing/useRoomStrokes'
import { pointingOf, reportFailure } from '../media/share/pointing/Pointing'
import { useStudio } from '../state/useStudio'

/**
 * Shows the room's drawings and laser over the shared contract. This person's own pen and laser
 * work there, too.
 */
export function ContractMarks({ groupId, children }: { groupId: string | null; children: ReactNode }) {
  const studio = useStudio()
  const pointing = pointingOf(studio)
  const { isOn, ...pen } = useLive(pointing.pen)
  const holdsLaser = useLive(pointing.facts, (facts) => facts.holdsLaser)
  const laserPointerState = useLive(studio.room, (room) => room.laserPointerState)
  // Without a group there is no share id either, yet the children are still drawn inside the
  // context.
  const shareId = groupId && contractMarksIdOf(groupId)
  const { annotationState, ...drawing } = useRoomStrokes(shareId, (reason) => void reportFailure({ reason }))
  return (
    <ContractShareMarksContext
      value={{
        ...pen,
        ...drawing,
        shareId,
        strokes: annotationState?.strokes ?? [],
        enabled: isOn,
        laserPointerState,
        laserPointerEnabled: holdsLaser,
        // Room and colour are looked up at each move, so a new connection or another colour takes
        // effect without a render.
        onLaserPointerMove: (move) =>
          studio.room.get().emitLaserPointerMove({ ...move, color: studioSettings.get().laserPointerColor }),
      }}
    >
      {children}
    </ContractShareMarksContext>
  )
}
