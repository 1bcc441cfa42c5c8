import { clamp } from '@/lib/numbers'
import { type Box, DEFAULT_TILE_ASPECT, fitAspectBox, TILE_GAP_PX } from '../../geometry/boxes'
import {
  gridCell,
  JUSTIFIED_MAX_TILES,
  layoutGridRows,
  layoutJustifiedTiles,
  type TileLayout,
} from '../../geometry/tileLayouts'
import type { StageParticipant, TileDensity } from '../../tile/StageSurroundings'
import type { Arrangement, ArrangementFacts, PlacedTile } from './Arrangement'

/** The room for the page buttons: under the tiles, or beside them on a phone held sideways. */
export const PAGER_PX = 52
const PHONE_GAP_PX = 6
/** From this many people on, a phone crops their pictures to fill its screen. */
const PHONE_CROPS_FROM = 4
const NARROWEST_CROP = 3 / 4

export const gapOf = ({ isPhoneStage }: ArrangementFacts) => (isPhoneStage ? PHONE_GAP_PX : TILE_GAP_PX)

/** Rows that differ by one tile at most, the shorter ones last. */
const evenRows = (count: number, rows: number) =>
  Array.from({ length: rows }, (_, row) => Math.floor(count / rows) + (row < count % rows ? 1 : 0))

/** The even grid whose tiles are largest, with tiles from the narrowest shape up to 16:9. */
function largestGrid(area: Box, count: number, gap: number, narrowest: number) {
  const grids = Array.from({ length: count }, (_, index) => {
    const rows = index + 1
    const cell = gridCell(area, Math.ceil(count / rows), rows, gap)
    const cellAspect = clamp(cell.width / cell.height, narrowest, DEFAULT_TILE_ASPECT)
    const { width, height } = fitAspectBox(cell.width, cell.height, cellAspect)
    return { rowSizes: evenRows(count, rows), cellAspect, tileArea: width * height }
  })
  return grids.reduce((best, grid) => (grid.tileArea > best.tileArea ? grid : best))
}

function layOut(tiles: readonly StageParticipant[], area: Box, facts: ArrangementFacts): TileLayout | null {
  if (tiles.length === 0) return null
  const gap = gapOf(facts)
  const fillsPhone = facts.isPhoneStage && tiles.length >= PHONE_CROPS_FROM
  if (!fillsPhone && tiles.length <= JUSTIFIED_MAX_TILES)
    return layoutJustifiedTiles({
      ...area,
      gap,
      aspects: tiles.map(facts.aspectOf),
      previousKey: facts.previousRowsKey,
    })
  // Among many, one shape for all keeps the columns straight.
  const grid = largestGrid(area, tiles.length, gap, fillsPhone ? NARROWEST_CROP : DEFAULT_TILE_ASPECT)
  return layoutGridRows({ ...area, ...grid, gap, aspects: tiles.map(() => grid.cellAspect) })
}

/** Shares an area among tiles of equal rank. */
export function arrangeEquals(
  tiles: readonly StageParticipant[],
  area: Box,
  density: TileDensity,
  facts: ArrangementFacts,
): Arrangement {
  const layout = layOut(tiles, area, facts)
  const placed = tiles.flatMap((tile, index): PlacedTile[] => {
    const place = layout?.tiles[index]
    if (!place) return []
    const box = { x: area.x + place.x, y: area.y + place.y, width: place.width, height: place.height }
    return [{ tile, box, density, isCropped: true }]
  })
  return { tiles: placed, rowsKey: layout?.key }
}

/** One page of the gallery. */
export function arrangeGallery(area: Box, facts: ArrangementFacts): Arrangement {
  const { cameraParticipants: all, pageSize } = facts
  const pageCount = facts.isRecorderMode ? 1 : Math.ceil(all.length / pageSize)
  if (pageCount <= 1) return arrangeEquals(firstPageOf(all, pageSize), area, 'normal', facts)
  const page = clamp(facts.page, 0, pageCount - 1)
  const tilesOf = (index: number) => (index < 0 ? [] : all.slice(index * pageSize, (index + 1) * pageSize))
  const side = facts.isCompactPhone ? 'width' : 'height'
  return {
    ...arrangeEquals(tilesOf(page), { ...area, [side]: area[side] - PAGER_PX }, 'normal', facts),
    pages: { page, pageCount, neighbors: [...tilesOf(page + 1), ...tilesOf(page - 1)] },
  }
}

/** The recorder turns no pages: a speaker from a later one takes the last place of the first. */
export function firstPageOf(
  tiles: readonly StageParticipant[],
  pageSize: number,
): readonly StageParticipant[] {
  const page = tiles.slice(0, pageSize)
  const speaker = tiles.slice(pageSize).find((tile) => tile.isSpeaking)
  return speaker ? page.with(-1, speaker) : page
}
