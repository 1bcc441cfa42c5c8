import { type Box, DEFAULT_TILE_ASPECT as WIDE } from '../../geometry/boxes'
import { RECORDER_PANE_GAP, recorderSidePaneLayout } from '../../geometry/recorderSidePaneLayout'
import { layoutGridRows } from '../../geometry/tileLayouts'
import type { StageParticipant, TileDensity } from '../../tile/StageSurroundings'
import { firstPageOf, gapOf } from './arrangeGallery'
import type { Arrangement, ArrangementFacts, PlacedTile } from './Arrangement'

export interface StripShape {
  /** "x" runs under the main picture, "y" beside it. */
  axis: 'x' | 'y'
  /** Its height under the picture, its width beside it. */
  thickness: number
  density: TileDensity
  /** The viewer has chosen the thickness. */
  isFixed?: boolean
}

/** Tiles shrink to this part of their size when that brings everybody into view. */
const LEAST_SCALE = 0.65

/** The strip's tiles, and the area that it leaves for the main picture. */
type WithStrip = Pick<Arrangement, 'tiles' | 'strip'> & { main: Box }

/** The recorder cannot scroll, so its pane takes as many columns as it needs. */
function recorderPane(all: readonly StageParticipant[], area: Box, facts: ArrangementFacts): WithStrip {
  const tiles = firstPageOf(all, facts.pageSize)
  const { columns, paneRatio } = recorderSidePaneLayout(tiles.length)
  const width = area.width * paneRatio
  const gap = area.height * RECORDER_PANE_GAP
  const grid = layoutGridRows({
    width,
    height: area.height,
    aspects: tiles.map(() => WIDE),
    columns,
    cellAspect: WIDE,
    gap,
  })
  const left = area.x + area.width - width
  const placed = tiles.flatMap((tile, index): PlacedTile[] => {
    const place = grid?.tiles[index]
    if (!place) return []
    const box = { x: left + place.x, y: area.y + place.y, width: place.width, height: place.height }
    return [{ tile, box, density: columns === 1 ? 'sidePanel' : 'small' }]
  })
  return { tiles: placed, main: { ...area, width: area.width - width - gap } }
}

/** Lines tiles up along the area's lower or right edge: centered while they fit, scrolling when they do not. */
export function arrangeStrip(
  tiles: readonly StageParticipant[],
  area: Box,
  { axis, density, isFixed, ...usual }: StripShape,
  facts: ArrangementFacts,
): WithStrip {
  if (tiles.length === 0 || facts.isCompactPhone) return { tiles: [], main: area }
  if (facts.isRecorderMode) return recorderPane(tiles, area, facts)
  const gap = gapOf(facts)
  const [along, across, crossAxis] =
    axis === 'x' ? (['width', 'height', 'y'] as const) : (['height', 'width', 'x'] as const)
  const usualLength = axis === 'x' ? usual.thickness * WIDE : usual.thickness / WIDE
  const fit = (area[along] + gap - tiles.length * gap) / (tiles.length * usualLength)
  const scale = fit < 1 && fit >= LEAST_SCALE && !isFixed ? fit : 1
  const [length, thickness] = [usualLength * scale, usual.thickness * scale]
  const total = tiles.length * (length + gap) - gap
  const start = area[axis] + Math.max(0, (area[along] - total) / 2)
  const lane = {
    ...area,
    [crossAxis]: area[crossAxis] + area[across] - thickness,
    [across]: thickness,
    [along]: length,
  }
  return {
    tiles: tiles.map((tile, index) => ({
      tile,
      box: { ...lane, [axis]: start + index * (length + gap) },
      density,
      isInStrip: true,
    })),
    strip: total > area[along] + 1 ? { axis, end: start + total + area[axis] } : undefined,
    main: { ...area, [across]: area[across] - thickness - gap },
  }
}
