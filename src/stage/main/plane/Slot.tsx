import type { ComponentProps, CSSProperties } from 'react'
import { cn } from '@/lib/look/classNames'
import { STAGE_VARIABLES } from '../../chrome'
import type { Box, Size } from '../../geometry/boxes'

/** Within this distance a box counts as lying at the stage's edge. */
const EDGE_PX = 16

/** Controls and notches along an edge of the stage do not reach a box that lies away from it. */
function clearedInsets({ x, y, width, height }: Box, stage: Size) {
  const distances = {
    [STAGE_VARIABLES.top]: y,
    [STAGE_VARIABLES.bottom]: stage.height - y - height,
    [STAGE_VARIABLES.safeLeft]: x,
    [STAGE_VARIABLES.safeRight]: stage.width - x - width,
  }
  return Object.fromEntries(
    Object.entries(distances).flatMap(([name, px]) => (px > EDGE_PX ? [[name, '0px']] : [])),
  )
}

interface SlotProps extends ComponentProps<'div'> {
  box: Box
  stage: Size
  z?: number
  /** It moves with the strip; every other slot stays where it is when the stage is scrolled. */
  scrolls?: boolean
}

/** One box of the stage. It glides when its place changes. */
export function Slot({ box, stage, z, scrolls, className, ...rest }: SlotProps) {
  const [x, y] = [Math.round(box.x), Math.round(box.y)]
  const style: CSSProperties = {
    ...clearedInsets(box, stage),
    translate: `${x}px ${y}px`,
    width: Math.round(box.x + box.width) - x,
    height: Math.round(box.y + box.height) - y,
    zIndex: z,
  }
  return <div {...rest} className={cn('hv-slot', scrolls ? 'relative' : 'sticky', className)} style={style} />
}
