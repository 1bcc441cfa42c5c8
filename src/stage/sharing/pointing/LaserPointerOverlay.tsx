import { useEffect, useRef, useState, type CSSProperties } from 'react'
import { STAGE_LEVELS } from '../../chrome'
import { laserColorById } from './palettes'
import type { AnnotationPoint } from './strokes'
import './pointing.css'

const TRAIL = { fadeMs: 700, most: 12, leastStepPx: 5 }

const placed = ({ x, y }: AnnotationPoint) =>
  ({ '--laser-x': `${x * 100}cqw`, '--laser-y': `${y * 100}cqh` }) as CSSProperties

/** Leaves a fading point wherever the dot has been. */
function Trail({ x, y, color }: AnnotationPoint & { color: string }) {
  const layer = useRef<HTMLDivElement>(null)
  const last = useRef({ id: 0, x, y })
  const [points, setPoints] = useState<(AnnotationPoint & { id: number })[]>([])
  useEffect(() => {
    const before = last.current
    last.current = { id: before.id + 1, x, y }
    const { clientWidth = 0, clientHeight = 0 } = layer.current ?? {}
    if (Math.hypot((x - before.x) * clientWidth, (y - before.y) * clientHeight) < TRAIL.leastStepPx) return
    setPoints((trail) => [...trail, before].slice(-TRAIL.most))
  }, [x, y])
  const { trailColor, trailGlow } = laserColorById(color)
  return (
    <div ref={layer} className="hv-laser">
      {points.map((point) => (
        <span
          key={point.id}
          className="hv-laser-trail"
          style={{
            ...placed(point),
            background: trailColor,
            boxShadow: trailGlow,
            animationDuration: `${TRAIL.fadeMs}ms`,
          }}
          onAnimationEnd={() => setPoints((trail) => trail.filter((other) => other !== point))}
        />
      ))}
    </div>
  )
}

/** The laser's dot with its trail, at a spot of the picture that it fills. */
export function LaserPointerOverlay({
  x,
  y,
  visible,
  color,
}: AnnotationPoint & { visible: boolean; color: string }) {
  const { gradient, glow } = laserColorById(color)
  return (
    <div aria-hidden className="pointer-events-none absolute inset-0" style={{ zIndex: STAGE_LEVELS.laser }}>
      {visible && <Trail x={x} y={y} color={color} />}
      <div className="hv-laser">
        <span
          className="hv-laser-dot"
          style={{ ...placed({ x, y }), background: gradient, boxShadow: glow, opacity: visible ? 1 : 0 }}
        />
      </div>
    </div>
  )
}
