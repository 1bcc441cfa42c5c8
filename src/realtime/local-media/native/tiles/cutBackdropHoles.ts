import { boxOf, type TileBox, type NativeTileGeometry } from './tileGeometry'

const PAINT = 'data-native-paint'

function roundedRectPath({ x, y, w, h, radius }: TileBox & { radius: number }): string {
  const r = Math.min(radius, w / 2, h / 2)
  const arc = (dx: number, dy: number) => `a${r} ${r} 0 0 1 ${dx} ${dy}`
  const [across, down] = [w - 2 * r, h - 2 * r]
  return `M${x + r} ${y}h${across}${arc(r, r)}v${down}${arc(-r, r)}h${-across}${arc(-r, -r)}v${-down}${arc(r, -r)}z`
}

/** Nests one layer for each hole, because one path cannot cut overlapping holes. */
function ensureBackdropLayers(backdrop: HTMLElement, depth: number): HTMLElement[] {
  const paint = backdrop.querySelector(`[${PAINT}]`) ?? document.createElement('div')
  const layers: HTMLElement[] = []
  for (let layer = backdrop.firstElementChild; layer && layer !== paint; layer = layer.firstElementChild)
    layers.push(layer as HTMLElement)
  layers.splice(depth)[0]?.remove()
  while (layers.length < depth)
    layers.push((layers.at(-1) ?? backdrop).appendChild(document.createElement('div')))
  const innermost = layers.at(-1) ?? backdrop
  if (paint.parentElement !== innermost) {
    paint.setAttribute(PAINT, '')
    innermost.append(paint)
  }
  return layers
}

function cut(layer: HTMLElement, { x, y, w, h }: TileBox, holes: readonly NativeTileGeometry[]) {
  const outlines = holes.map((hole) => roundedRectPath({ ...hole, x: hole.x - x, y: hole.y - y })).join('')
  const clip = outlines && `path(evenodd, 'M0 0H${w}V${h}H0Z${outlines}')`
  if (layer.dataset.nativeClip !== clip) layer.style.clipPath = layer.dataset.nativeClip = clip
}

/** Lets the page's backdrops show everywhere but where the engine draws a video behind them. */
export function cutBackdropHoles(tiles: readonly NativeTileGeometry[]): void {
  const holes = tiles.filter(({ visible }) => visible)
  for (const backdrop of document.querySelectorAll<HTMLElement>('[data-native-backdrop]')) {
    const box = boxOf(backdrop)
    ensureBackdropLayers(backdrop, holes.length).forEach((layer, index) =>
      cut(layer, box, holes.slice(index, index + 1)),
    )
  }
  // Pictures under a stage's tiles, such as a scene's, belong to the stage. They get no layers, so
  // all holes are cut at once.
  for (const picture of document.querySelectorAll<HTMLElement>('.hv-under-tiles'))
    cut(picture, boxOf(picture), holes)
}
