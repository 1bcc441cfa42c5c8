import { NATIVE_LOCAL_UID } from '../bridge/nativeEvents'

/** A move that follows another within this time is part of an animation, and the engine glides along. */
const NATIVE_TILE_MOVE_ANIMATION_MS = 120
const GLIDE = { duration: NATIVE_TILE_MOVE_ANIMATION_MS, curve: [0, 0, 1, 1] }

export interface TileBox {
  x: number
  y: number
  w: number
  h: number
}

export interface TileRender {
  fit: 'cover' | 'contain'
  mirror: boolean
}

/** An element of the page behind which the engine draws somebody's video. */
export interface NativeTile {
  readonly id: string
  readonly uid: number
  readonly element: HTMLElement
  render: TileRender
  lastMove: { box: TileBox; at: number } | null
}

/** One tile as the engine is told of it, in pixels of the viewport. */
export interface NativeTileGeometry extends TileBox, TileRender {
  id: string
  uid: number
  radius: number
  zIndex: number
  opacity: number
  visible: boolean
  /** The part that scrolling ancestors leave visible, relative to the tile; null for all of it. */
  clip: TileBox | null
  animate?: typeof GLIDE
}

export function boxOf(element: Element): TileBox {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left, y: top, w: width, h: height }
}

const isSameBox = (one: TileBox, other: TileBox) =>
  one.x === other.x && one.y === other.y && one.w === other.w && one.h === other.h

function intersect(one: TileBox, other: TileBox): TileBox {
  const [x, y] = [Math.max(one.x, other.x), Math.max(one.y, other.y)]
  const [right, bottom] = [
    Math.min(one.x + one.w, other.x + other.w),
    Math.min(one.y + one.h, other.y + other.h),
  ]
  return { x, y, w: Math.max(0, right - x), h: Math.max(0, bottom - y) }
}

/** Differences below one pixel come from rounding, not from an ancestor. */
const isCut = (shown: TileBox, box: TileBox) => box.w - shown.w >= 1 || box.h - shown.h >= 1

/** What the element and its ancestors do to the picture. */
function readSurroundings(element: HTMLElement, box: TileBox) {
  let [radius, zIndex, opacity, shown] = [0, Number.NaN, 1, box]
  for (let node: HTMLElement | null = element; node && node !== document.body; node = node.parentElement) {
    const style = getComputedStyle(node)
    radius ||= Number.parseFloat(style.borderTopLeftRadius) || 0
    if (Number.isNaN(zIndex)) zIndex = Number.parseInt(style.zIndex)
    opacity *= Number(style.opacity || 1)
    if (node !== element && (style.overflow || 'visible') !== 'visible') shown = intersect(shown, boxOf(node))
    if (node === document.fullscreenElement) break
  }
  const clip = isCut(shown, box) ? { ...shown, x: shown.x - box.x, y: shown.y - box.y } : null
  return { radius, zIndex: zIndex || 0, opacity, clip }
}

const viewport = (): TileBox => ({ x: 0, y: 0, w: window.innerWidth, h: window.innerHeight })

/** Measures a tile, and notes on it when it has moved. */
export function measureNativeTile(tile: NativeTile, now: number): NativeTileGeometry {
  const { id, uid, element, render, lastMove } = tile
  const box = boxOf(element)
  const hasMoved = !lastMove || !isSameBox(lastMove.box, box)
  const isGliding = hasMoved && !!lastMove && now - lastMove.at <= NATIVE_TILE_MOVE_ANIMATION_MS
  if (hasMoved) tile.lastMove = { box, at: now }
  const inView = intersect(box, viewport())
  return {
    id,
    uid,
    ...box,
    ...render,
    ...readSurroundings(element, box),
    visible: (document.fullscreenElement ?? document).contains(element) && inView.w > 0 && inView.h > 0,
    ...(isGliding && { animate: GLIDE }),
  }
}

/** One tile fills the small window: the speaker's, else somebody else's, else the own. */
export function pictureInPictureLayout(
  tiles: readonly NativeTileGeometry[],
  speakerUid: number | null,
): NativeTileGeometry[] {
  const others = tiles.filter(({ uid }) => uid !== NATIVE_LOCAL_UID)
  const chosen = others.find(({ uid }) => uid === speakerUid) ?? others[0] ?? tiles[0]
  const filling = { ...viewport(), radius: 0, clip: null, opacity: 1, zIndex: 0, fit: 'cover' } as const
  return tiles.map((tile) =>
    tile === chosen
      ? { ...tile, ...filling, visible: true, animate: undefined }
      : { ...tile, visible: false },
  )
}
