import { textOf } from '@protocol/fields'
import type { AnnotationStroke } from '@protocol/room/records'
import { memo, useEffect, useId, useState } from 'react'
import { STAGE_LEVELS } from '../../chrome'
import { ANNOTATION_COLORS, DEFAULT_PEN_COLOR } from './palettes'
import { annotationPath, pointsOf, VANISH, type AnnotationPoint } from './strokes'
import './pointing.css'

type Points = { points: AnnotationPoint[] }

const percent = (fraction: number) => `${fraction * 100}%`

function Line({ points }: Points) {
  // A single point is drawn as a line to itself, which its round ends make a dot.
  const path = annotationPath(points.length === 1 ? [...points, ...points] : points)
  return (
    <svg viewBox="0 0 1 1" preserveAspectRatio="none" overflow="visible">
      <path d={path} vectorEffect="non-scaling-stroke" />
    </svg>
  )
}

function Arrow({ points }: Points) {
  const headId = useId()
  const [from, to] = [points[0], points.at(-1)]
  if (!from || !to || (from.x === to.x && from.y === to.y)) return null
  return (
    <>
      <marker id={headId} orient="auto" overflow="visible">
        <path d="M-4,-2.6 L0,0 L-4,2.6" strokeWidth={1} />
      </marker>
      <line
        x1={percent(from.x)}
        y1={percent(from.y)}
        x2={percent(to.x)}
        y2={percent(to.y)}
        markerEnd={`url(#${headId})`}
      />
    </>
  )
}

function VanishingLine({ points }: Points) {
  const [fadedAt, setFadedAt] = useState(0)
  const { length } = points
  useEffect(() => {
    const timer = setTimeout(() => setFadedAt(length), VANISH.afterMs)
    return () => clearTimeout(timer)
  }, [length])
  return (
    <g
      style={
        fadedAt === length ? { opacity: 0, transition: `opacity ${VANISH.fadeMs}ms ease-out` } : undefined
      }
    >
      <Line points={points} />
    </g>
  )
}

/** Only the toolbar's pens pass: a stranger's stroke must name no picture to load, nor pass for print on a contract. */
const inkOf = ({ color }: AnnotationStroke) =>
  ANNOTATION_COLORS.find(({ hex }) => hex === color)?.hex ?? DEFAULT_PEN_COLOR

const Stroke = memo(function Stroke({ stroke }: { stroke: AnnotationStroke }) {
  const Shape = stroke.tool === 'arrow' ? Arrow : stroke.tool === 'vanishing' ? VanishingLine : Line
  return (
    <g data-stroke={textOf(stroke.tool)} stroke={inkOf(stroke)}>
      <Shape points={pointsOf(stroke)} />
    </g>
  )
})

/** A note opens towards the middle, so that it stays on the picture. */
function Note({ stroke }: { stroke: AnnotationStroke }) {
  const [at] = pointsOf(stroke)
  if (!at) return null
  const side = at.x > 0.6 ? { right: percent(1 - at.x) } : { left: percent(at.x) }
  return (
    <p
      data-stroke="text"
      className="hv-drawing-note"
      style={{ ...side, top: percent(at.y), translate: `0 -${percent(at.y)}`, borderColor: inkOf(stroke) }}
    >
      {textOf(stroke.text)}
    </p>
  )
}

/** Draws strokes over the picture that it fills. */
export function StrokeLayer({ strokes }: { strokes: readonly AnnotationStroke[] }) {
  if (strokes.length === 0) return null
  return (
    <div aria-hidden className="hv-drawing" style={{ zIndex: STAGE_LEVELS.drawing }}>
      <svg>
        {strokes.map((stroke) => stroke.tool !== 'text' && <Stroke key={stroke.id} stroke={stroke} />)}
      </svg>
      {strokes.map((stroke) => stroke.tool === 'text' && <Note key={stroke.id} stroke={stroke} />)}
    </div>
  )
}
