/*
 * Finds the box around the tiles that can be seen on the stage and reports it whenever it changes.
 * Observers and event listeners start a run of animation frames; each frame looks the tiles up
 * again, measures them and calls back only if the result differs from the last one. The run ends
 * once the box has rested or a frame limit is reached, and the next trigger starts the count anew.
 */
import { SINGLE_TILE_MARK } from '../chrome'
import { type Box, containedIn } from './boxes'

/** Thumbnails are smaller than this on one side, and do not count. */
const SMALLEST_TILE_PX = 96
const NARROW_STAGE_PX = 640
const SINGLE_TILE = { leastWidthShare: 0.2, leastHeightToWidth: 0.4 }
const LEAST_AREA_SHARE = 0.3
/**
 * Counted in measurements: 12 equal ones in a row end a run, and 90 end it even if the tiles still
 * move. A trigger sets both counts back to zero.
 */
const FRAMES = { unchanged: 12, most: 90 }

/** The box around the visible tiles, in whole pixels of the stage. */
export interface TilesBounds {
  x: number
  y: number
  w: number
  h: number
}

/** Where an element is on screen; for a video that is shown whole, where its picture is. */
function videoContentRect(element: Element): Box {
  const { left: x, top: y, width, height } = element.getBoundingClientRect()
  // Until its metadata has loaded a video has a videoWidth of 0 and no usable ratio, so the whole
  // element counts.
  const isLetterboxed =
    element instanceof HTMLVideoElement &&
    element.videoWidth > 0 &&
    getComputedStyle(element).objectFit === 'contain'
  const box = { x, y, width, height }
  return isLetterboxed ? containedIn(box, element.videoWidth / element.videoHeight) : box
}

function measureTiles(container: Element, tiles: Element[]): TilesBounds | null {
  const boxes = tiles
    .map(videoContentRect)
    .filter((box) => Math.min(box.width, box.height) >= SMALLEST_TILE_PX)
  // Math.min over an empty list would give Infinity further down.
  if (boxes.length === 0) return null
  const stage = container.getBoundingClientRect()
  // The box is clipped to the stage on all four sides. Tiles wholly outside give a width or height
  // of zero or less, which ends in null below.
  const left = Math.max(stage.left, Math.min(...boxes.map((box) => box.x)))
  const top = Math.max(stage.top, Math.min(...boxes.map((box) => box.y)))
  const w = Math.min(stage.right, Math.max(...boxes.map((box) => box.x + box.width))) - left
  const h = Math.min(stage.bottom, Math.max(...boxes.map((box) => box.y + box.height))) - top
  const isSingleTile =
    boxes.length === 1 &&
    container.matches(`[${SINGLE_TILE_MARK}], :has([${SINGLE_TILE_MARK}])`) &&
    w >= stage.width * SINGLE_TILE.leastWidthShare &&
    h >= w * SINGLE_TILE.leastHeightToWidth
  // This and the gallery test ask all the tiles found, including those too small to have a place
  // in boxes.
  const hasOnlyVideos = tiles.every((tile) => tile instanceof HTMLVideoElement)
  const isGallery = tiles.every((tile) => tile.matches('[data-tile-density="gallery"]'))
  const isNarrowGallery = isGallery && stage.width <= NARROW_STAGE_PX
  // On a stage of 1000 by 600 the box needs 180000 square pixels, such as 600 by 300.
  const isLarge = w * h >= stage.width * stage.height * LEAST_AREA_SHARE
  const isWorthFollowing = isSingleTile || hasOnlyVideos || isNarrowGallery || isLarge
  if (w <= 0 || h <= 0 || !isWorthFollowing) return null
  // Positions inside the container count from within its border, while getBoundingClientRect
  // includes it, so the border's width comes off.
  const x = Math.round(left - stage.left - container.clientLeft)
  const y = Math.round(top - stage.top - container.clientTop)
  return { x, y, w: Math.round(w), h: Math.round(h) }
}

interface BoundsWatch {
  container: Element
  selector: string
  /** The overlay that follows the box. Its own changes need no new measuring. */
  layer: Element
  onChange: (bounds: TilesBounds | null) => void
}

/** Measures the tiles after a change, frame by frame until they rest. Returns how to stop it. */
export function watchVisibleTilesBounds({ container, selector, layer, onChange }: BoundsWatch): () => void {
  let tiles: Element[] = []
  let published = ''
  let frame: number | null = null
  let counted = { all: 0, unchanged: 0 }

  function measure() {
    const found = [...container.querySelectorAll(selector)]
    for (const tile of tiles) if (!found.includes(tile)) sizes.unobserve(tile)
    for (const tile of found) if (!tiles.includes(tile)) sizes.observe(tile)
    tiles = found
    const bounds = measureTiles(container, tiles)
    // measureTiles builds a new object each time, so the values are compared as text; comparing
    // the objects would report a change on each frame.
    const hasChanged = JSON.stringify(bounds) !== published
    published = JSON.stringify(bounds)
    if (hasChanged) onChange(bounds)
    counted = { all: counted.all + 1, unchanged: hasChanged ? 0 : counted.unchanged + 1 }
    frame =
      counted.unchanged < FRAMES.unchanged && counted.all < FRAMES.most
        ? requestAnimationFrame(measure)
        : null
  }
  function trigger() {
    counted = { all: 0, unchanged: 0 }
    // A pending frame is kept, so many triggers in a row still make a single run.
    frame ??= requestAnimationFrame(measure)
  }
  // Added or removed nodes count unless they are in the layer. A style or class change counts only
  // on a tile itself or on an element around one.
  const mayMoveTiles = ({ type, target }: MutationRecord) =>
    type === 'childList' ? !layer.contains(target) : tiles.some((tile) => target.contains(tile))

  const sizes = new ResizeObserver(trigger)
  const changes = new MutationObserver((records) => records.some(mayMoveTiles) && trigger())
  const listening = new AbortController()
  sizes.observe(container)
  changes.observe(container, { subtree: true, childList: true, attributeFilter: ['style', 'class'] })
  // The controller itself serves as the options object, because addEventListener reads its signal
  // property.
  window.addEventListener('resize', trigger, listening)
  // Media events do not bubble.
  for (const name of ['loadedmetadata', 'resize'])
    container.addEventListener(name, trigger, { capture: true, signal: listening.signal })
  // Runs at once, after sizes exists, which measure needs. onChange can therefore be called before
  // the caller has the stop function.
  measure()
  return () => {
    sizes.disconnect()
    changes.disconnect()
    listening.abort()
    if (frame !== null) cancelAnimationFrame(frame)
  }
}
