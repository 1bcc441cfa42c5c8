import { idText, isRecord, listOf, numberOf, recordOf, type AnyRecord } from '@protocol/fields'

export const RENDER_WIDTH = 1280
export const RENDER_HEIGHT = 720
const USUAL_LAYOUT_WIDTH = 1920
const REM_PX = 16

/** In pixels of the page. */
export interface RenderBox {
  left: number
  top: number
  width: number
  height: number
}

/** A place where the renderer lays a video under the page. */
export interface Region {
  box: RenderBox
  uid: string
  isCamera: boolean
  isPanel: boolean
}

/** A recorded layout at the page's size: its regions, and the band for the note on who is off screen. */
export function readRecordedLayout(layout: AnyRecord | null): {
  regions: Region[]
  noteBand: RenderBox | null
} {
  const scale = RENDER_WIDTH / (numberOf(layout?.width) || USUAL_LAYOUT_WIDTH)
  const boxOf = ({ x, y, w, h }: AnyRecord) => ({
    left: numberOf(x) * scale,
    top: numberOf(y) * scale,
    width: numberOf(w) * scale,
    height: numberOf(h) * scale,
  })
  const regions = listOf(layout?.regions)
    .map(recordOf)
    .map((region) => ({
      box: boxOf(region),
      uid: idText(region.uid),
      isCamera: region.kind === 'camera',
      isPanel: !!region.panel,
    }))
  return { regions, noteBand: isRecord(layout?.note) ? boxOf(layout.note) : null }
}

/** A frame's CSS radius in pixels, so that a tile and its hole have the same corners. */
export function cornerRadiusPx(radius: string, { width, height }: RenderBox): number {
  const shorterSide = Math.min(width, height)
  const unitPx = radius.endsWith('rem') ? REM_PX : 1
  return Math.min(
    shorterSide / 2,
    Number.parseFloat(radius) * (radius.endsWith('%') ? shorterSide / 100 : unitPx),
  )
}

function holePath(box: RenderBox, radius: string): string {
  const { left, top, width, height } = box
  const r = cornerRadiusPx(radius, box)
  const [across, down] = [width - 2 * r, height - 2 * r]
  const corner = (x: number, y: number) => `a${r} ${r} 0 0 1 ${x} ${y}`
  return `M${left + r} ${top}h${across}${corner(r, r)}v${down}${corner(-r, r)}h${-across}${corner(-r, -r)}v${-down}${corner(r, -r)}Z`
}

/** The whole stage less its regions, under the even-odd rule. */
export const backdropPath = (regions: readonly Region[], radius: string): string =>
  `M0 0H${RENDER_WIDTH}V${RENDER_HEIGHT}H0Z${regions.map(({ box }) => holePath(box, radius)).join('')}`
