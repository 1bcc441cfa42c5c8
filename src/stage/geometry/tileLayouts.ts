import { clamp } from '@/lib/numbers'
import { type Box, DEFAULT_TILE_ASPECT, fitAspectBox, isPositive, type Size, TILE_GAP_PX } from './boxes'

/** Every way to cut the tiles into rows is tried, so their number is bounded. */
export const JUSTIFIED_MAX_TILES = 8
const LAYOUT_SCORE_EPSILON = 0.000001

interface TilePlacement extends Box {
  index: number
  row: number
}

export interface TileLayout {
  /** The row sizes, such as "2+3". */
  key: string
  rowCount: number
  tiles: TilePlacement[]
}

interface LayoutInput extends Size {
  aspects: readonly number[]
  gap?: number
}

interface Row {
  height: number
  tiles: Size[]
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)
const validAspects = (aspects: readonly number[]) =>
  aspects.map((one) => (isPositive(one) ? one : DEFAULT_TILE_ASPECT))
const keyOf = (rows: readonly Row[]) => rows.map((row) => row.tiles.length).join('+')

/** Centers the block of rows in the area, and each row in itself. */
function placeRows(rows: readonly Row[], area: Size, gap: number): TileLayout {
  const tiles: TilePlacement[] = []
  let top = (area.height - sum(rows.map((row) => row.height + gap)) + gap) / 2
  rows.forEach(({ height, tiles: sizes }, row) => {
    let x = (area.width - sum(sizes.map((size) => size.width + gap)) + gap) / 2
    for (const size of sizes) {
      tiles.push({ ...size, index: tiles.length, row, x, y: top + (height - size.height) / 2 })
      x += size.width + gap
    }
    top += height + gap
  })
  return { key: keyOf(rows), rowCount: rows.length, tiles }
}

/** Cuts before tile s wherever bit s − 1 of `cuts` is set. */
function cutIntoRows(aspects: readonly number[], cuts: number): number[][] {
  const rows: number[][] = []
  aspects.forEach((aspect, index) => {
    if (index === 0 || cuts & (1 << (index - 1))) rows.push([])
    rows.at(-1)?.push(aspect)
  })
  return rows
}

/** The height to which the tallest rows are cut, so that all rows together fill the room. */
function heightCap(heights: readonly number[], room: number): number {
  let left = room
  for (const [index, height] of heights.toSorted((one, other) => one - other).entries()) {
    const rowsLeft = heights.length - index
    if (height * rowsLeft >= left) return left / rowsLeft
    left -= height
  }
  return Infinity
}

interface Partition {
  rows: Row[]
  /** The logarithm of the product of all tile areas. */
  score: number
}

function scorePartition(shapes: number[][], area: Size, gap: number): Partition | null {
  const room = area.height - (shapes.length - 1) * gap
  const natural = shapes.map((row) => (area.width - (row.length - 1) * gap) / sum(row))
  if (room <= 0 || !natural.every(isPositive)) return null
  const cap = heightCap(natural, room)
  const rows = shapes.map((row, index) => {
    const height = Math.min(natural[index] ?? cap, cap)
    return { height, tiles: row.map((aspect) => ({ width: height * aspect, height })) }
  })
  return {
    rows,
    score: sum(rows.flatMap((row) => row.tiles.map((tile) => Math.log(tile.width * tile.height)))),
  }
}

/** Larger tiles win, then fewer rows, then the shorter row on top. */
function isBetter(one: Partition, other: Partition): boolean {
  if (Math.abs(one.score - other.score) > LAYOUT_SCORE_EPSILON) return one.score > other.score
  if (one.rows.length !== other.rows.length) return one.rows.length < other.rows.length
  return keyOf(one.rows) < keyOf(other.rows)
}

interface JustifiedInput extends LayoutInput {
  /** The first tile gets a row of its own. */
  leadAlone?: boolean
  /** The rows shown now. They stay while their tiles are at least `keepRatio` as large as the best ones. */
  previousKey?: string | null
  keepRatio?: number
}

/** Places up to eight tiles as large as can be, each in its own shape. */
export function layoutJustifiedTiles(input: JustifiedInput): TileLayout | null {
  const { gap = TILE_GAP_PX, keepRatio = 0.9 } = input
  const aspects = validAspects(input.aspects)
  if (![input.width, input.height, aspects.length].every(isPositive) || aspects.length > JUSTIFIED_MAX_TILES)
    return null
  const partitions = Array.from({ length: 2 ** (aspects.length - 1) }, (_, cuts) =>
    cutIntoRows(aspects, cuts),
  )
    .filter(([first]) => !input.leadAlone || first?.length === 1)
    .flatMap((shapes) => scorePartition(shapes, input, gap) ?? [])
  if (partitions.length === 0) return null
  const best = partitions.reduce((leader, one) => (isBetter(one, leader) ? one : leader))
  const previous = partitions.find(({ rows }) => keyOf(rows) === input.previousKey)
  const goodEnough = best.score + aspects.length * Math.log(clamp(keepRatio, 0, 1)) - LAYOUT_SCORE_EPSILON
  return placeRows((previous && previous.score >= goodEnough ? previous : best).rows, input, gap)
}

interface GridInput extends LayoutInput {
  rowSizes?: readonly number[]
  columns?: number
  cellAspect?: number
}

function fullRows(count: number, columns: number): number[] {
  const perRow = clamp(Math.trunc(columns) || 1, 1, count)
  return Array.from({ length: Math.ceil(count / perRow) }, (_, row) => Math.min(perRow, count - row * perRow))
}

/** The size of one cell of a grid. */
export const gridCell = ({ width, height }: Size, columns: number, rows: number, gap: number): Size => ({
  width: (width - (columns - 1) * gap) / columns,
  height: (height - (rows - 1) * gap) / rows,
})

/** Places any number of tiles in cells of one size. */
export function layoutGridRows(input: GridInput): (TileLayout & { columns: number }) | null {
  const { gap = TILE_GAP_PX } = input
  const aspects = validAspects(input.aspects)
  if (aspects.length === 0) return null
  const rowSizes = input.rowSizes ?? fullRows(aspects.length, input.columns ?? 1)
  if (!rowSizes.every((size) => Number.isInteger(size) && size > 0) || sum(rowSizes) !== aspects.length)
    return null
  const columns = Math.max(...rowSizes)
  const room = gridCell(input, columns, rowSizes.length, gap)
  if (!isPositive(room.width) || !isPositive(room.height)) return null
  const cell = isPositive(input.cellAspect) ? fitAspectBox(room.width, room.height, input.cellAspect) : room
  const sizes = aspects.map((aspect) => fitAspectBox(cell.width, cell.height, aspect))
  const rows = rowSizes.map((size) => ({ height: cell.height, tiles: sizes.splice(0, size) }))
  return { ...placeRows(rows, input, gap), columns }
}
