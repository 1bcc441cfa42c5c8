import { createContext } from 'react'
import type { AnnotationStroke, LaserPointerState } from '@protocol/room/records'
import type { AnnotationShareSurfaceProps } from '@/stage/sharing/pointing/AnnotationShareSurface'

type StrokeStart = Parameters<NonNullable<AnnotationShareSurfaceProps['onStrokeStart']>>[0]

/** Where the laser is on a contract, in fractions of a page. */
export interface ContractLaserMove {
  targetShareId: string
  page: number
  x: number
  y: number
  visible: boolean
}

/** The room's marks and laser for one contract on stage. */
export interface ContractShareMarks extends Pick<
  AnnotationShareSurfaceProps,
  'enabled' | 'tool' | 'color' | 'onPoint' | 'onStrokeEnd' | 'onErase'
> {
  /** Begins with "contract:". */
  shareId: string | null
  /** Each with the `page` that it belongs to. */
  strokes: readonly AnnotationStroke[]
  onStrokeStart?: (start: StrokeStart & { shareId: string; page: number }) => void
  laserPointerState?: LaserPointerState | null
  laserPointerEnabled?: boolean
  onLaserPointerMove?: (move: ContractLaserMove) => void
}

/** Live views provide it around the viewer; elsewhere there are no marks. */
export const ContractShareMarksContext = createContext<ContractShareMarks | null>(null)
