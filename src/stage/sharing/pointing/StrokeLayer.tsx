import { memo, useEffect, useId, useState } from 'react'
import { listOf, textOf } from '@protocol/fields'
import type { AnnotationStroke } from '@protocol/room/records'
import { STAGE_LEVELS } from '../../chrome'
import { ANNOTATION_COLORS, DEFAULT_PEN_COLOR } from './palettes'
import { annotationPath, pointsOf, VANISH, type AnnotationPoint } from './strokes'
import './pointing.css'

type Points = { points: AnnotationPoint[] }
type Drawn = Pick<AnnotationStroke, 'points'>

/** Browsers repaint a long line for each new point. Short pieces are much faster. */
const POINTS_OF_PIECE = 500
/** A full layer is painted once, however long people go on drawing. */
const POINTS_OF_LAYER = 5_000

/** Points are only ever added to a line. */
const isSameLine = ({ points: one }: Drawn, { points: other }: Drawn) =>
  one.length === other.length && one[0] === other[0] && one.at(-1) === other.at(-1)

const percent = (fraction: number) => `${fraction * 100}%`

const Line = memo(function Line({ points: sent }: Drawn) {
  const points = pointsOf({ points: sent })
  // A single point is drawn as a line to itself, which its round ends make a dot.
  const path = annotationPath(points.length === 1 ? [...points, ...points] : points)
  return (
    <svg viewBox="0 0 1 1" preserveAspectRatio="none" overflow="visible">
      <path d={path} vectorEffect="non-scaling-stroke" />
    </svg>
  )
}, isSameLine)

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

function VanishingLine({ points, length }: Drawn & { length: number }) {
  const [fadedAt, setFadedAt] = useState(0)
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

/** Only the toolbar's colors: others could load a picture, or look like print on a contract. */
const inkOf = ({ color }: AnnotationStroke) =>
  ANNOTATION_COLORS.find(({ hex }) => hex === color)?.hex ?? DEFAULT_PEN_COLOR

/** A stroke's piece, counted from 0. Each begins where the one before ends. */
interface Piece {
  stroke: AnnotationStroke
  index: number
}

const countPieces = ({ tool, points }: AnnotationStroke) =>
  tool === 'arrow' ? 1 : Math.max(1, Math.ceil((listOf(points).length - 1) / POINTS_OF_PIECE))

function layersOf(strokes: readonly AnnotationStroke[]): Piece[][] {
  const layers: Piece[][] = []
  let held = POINTS_OF_LAYER
  for (const stroke of strokes) {
    if (stroke.tool === 'text') continue
    for (let index = 0; index < countPieces(stroke); index += 1) {
      if (held >= POINTS_OF_LAYER) {
        layers.push([])
        held = 0
      }
      layers.at(-1)?.push({ stroke, index })
      held += Math.min(POINTS_OF_PIECE, listOf(stroke.points).length)
    }
  }
  return layers
}

const StrokePiece = memo(function StrokePiece({ stroke, index }: Piece) {
  const { tool } = stroke
  const all = listOf(stroke.points)
  const points = all.slice(index * POINTS_OF_PIECE, (index + 1) * POINTS_OF_PIECE + 1)
  const line =
    tool === 'vanishing' ? <VanishingLine points={points} length={all.length} /> : <Line points={points} />
  return (
    <g data-stroke={textOf(tool)} stroke={inkOf(stroke)}>
      {tool === 'arrow' ? <Arrow points={pointsOf(stroke)} /> : line}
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
      {layersOf(strokes).map((pieces, index) => (
        <div key={index}>
          <svg>
            {pieces.map((piece) => (
              <StrokePiece key={`${piece.stroke.id} ${piece.index}`} {...piece} />
            ))}
          </svg>
        </div>
      ))}
      {strokes.map((stroke) => stroke.tool === 'text' && <Note key={stroke.id} stroke={stroke} />)}
    </div>
  )
}
