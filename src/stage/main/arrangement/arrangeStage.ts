/*
 * Turns a resolved stage kind and its facts into the boxes of tiles and content. `arrangeStage`
 * takes the margin off the stage, looks up the function for the kind in `ARRANGEMENTS` and runs it
 * on the remaining area. When cards would hide a face, it runs the same function again on a
 * smaller area. The functions therefore must leave the facts unchanged. The order of
 * `cameraParticipants` decides who gets the large places, and those after them go to the strip
 * where the kind has one.
 */
import { clamp } from '@/lib/numbers'
/**
 * Every kind of stage as boxes in one plane. A change of layout only moves the boxes, so no tile is ever built anew
 * and no picture starts again.
 */
import { type Box, containedIn, DEFAULT_TILE_ASPECT as WIDE } from '../../geometry/boxes'
import { clearOf, hidesFace } from '../../geometry/clearOf'
import type { SceneCanvasItem } from '../../rules/scenes/sceneCanvas'
import type { StageKind } from '../resolveStage'
import { arrangeEquals, arrangeGallery, gapOf, PAGER_PX } from './arrangeGallery'
import { type Arrangement, type ArrangementFacts, PANE_RATIO, type PlacedTile } from './Arrangement'
import { arrangeStrip, type StripShape } from './arrangeStrip'

const MARGIN_PX = { phone: 6, other: 12 }
/**
 * `phone`, `low` and `below` are heights of a strip under the main picture; `beside` is the width
 * of one at its right.
 */
const FILMSTRIP_PX = { phone: 96, low: 128, below: 160, beside: 288 }
const SHARE_STRIP_PX = 96
/** Beside a card, several people stand in a row, which may be lower than the picture of one. */
const LOWEST_ROW = 0.33
/** A stage lower than this takes the lower filmstrip. */
const ROOMY_HEIGHT_PX = 700
/**
 * The least width takes over in areas narrower than 600 px, where 22% would come to less than 132.
 */
const PIP = { widthShare: 0.22, leastWidthPx: 132, marginPx: 12 }
const PANEL_SHARE = { CTA_PANEL: 0.4, COMMENT_PANEL: 0.35 }
/** A scene's box below this percentage, in width or height, holds a thumbnail. */
const SMALL_BOX_BELOW = 26

/**
 * The area comes with the margin already taken off, so boxes must start from its `x` and `y`, not
 * from zero.
 */
type Arrange = (area: Box, facts: ArrangementFacts) => Arrangement

/** Cuts an area in two: side by side, or one above the other when it is upright. */
function cutInTwo(area: Box, firstShare: number, gap: number): [Box, Box] {
  // A square area is cut side by side.
  const [axis, side] = area.width >= area.height ? (['x', 'width'] as const) : (['y', 'height'] as const)
  // The gap comes off before the share is taken. With a side of 1000, a gap of 12 and a share of
  // 0.5, both parts are 494 long and the second starts 506 further on.
  const first = (area[side] - gap) * firstShare
  return [
    { ...area, [side]: first },
    { ...area, [axis]: area[axis] + first + gap, [side]: area[side] - first - gap },
  ]
}

/** The largest part of the area whose shape crops a picture without losing the person. */
const croppedIn = (area: Box) => containedIn(area, clamp(area.width / area.height, 1, WIDE))

function filmstripOf(area: Box, { config, isPhoneStage }: ArrangementFacts): StripShape {
  // The phone is asked about first, so the sidebar setting has no effect there.
  if (isPhoneStage) return { axis: 'x', thickness: FILMSTRIP_PX.phone, density: 'small' }
  if (config.sidebar === 'right')
    return { axis: 'y', thickness: Math.min(FILMSTRIP_PX.beside, area.width / 4), density: 'sidePanel' }
  // The height is measured without the margins: a stage 720 px high that is not a phone's leaves
  // 696 and gets the low strip.
  const thickness = area.height < ROOMY_HEIGHT_PX ? FILMSTRIP_PX.low : FILMSTRIP_PX.below
  return { axis: 'x', thickness, density: 'sidePanel' }
}

const alone: Arrange = (area, facts) => {
  const [tile] = facts.cameraParticipants
  if (!tile) return { tiles: [] }
  const box = containedIn(area, facts.aspectOf(tile))
  return { tiles: [{ tile, box, density: 'large', isCropped: true }] }
}

const featured: Arrange = (area, facts) => {
  const cameras = facts.cameraParticipants
  // With content on the stage nobody is large, and all cameras are offered to the strip.
  const largeCount = facts.hasContent ? 0 : (facts.config.spotlights ?? 1)
  const { main, tiles, strip } = arrangeStrip(
    cameras.slice(largeCount),
    area,
    filmstripOf(area, facts),
    facts,
  )
  if (facts.hasContent) return { tiles, strip, content: { box: main } }
  // Several large tiles share the main area as equals; a single one is fitted into it without
  // being marked as cropped.
  const large: PlacedTile[] =
    largeCount > 1
      ? arrangeEquals(cameras.slice(0, largeCount), main, 'large', facts).tiles
      : cameras.slice(0, 1).map((tile) => ({ tile, box: containedIn(main), density: 'large' }))
  return { tiles: [...large, ...tiles], strip }
}

const withPane: Arrange = (area, facts) => {
  const isBelow = facts.isStacked || facts.config.sidebar === 'bottom'
  // A ratio other than the usual one counts as the viewer's choice. `isFixed` then stops
  // `arrangeStrip` from shrinking the tiles, which would make the pane narrower than chosen.
  const shape: StripShape = isBelow
    ? { axis: 'x', thickness: SHARE_STRIP_PX, density: 'small' }
    : {
        axis: 'y',
        thickness: area.width * facts.paneRatio,
        density: 'sidePanel',
        isFixed: facts.paneRatio !== PANE_RATIO.usual,
      }
  const { main, tiles, strip } = arrangeStrip(facts.cameraParticipants, area, shape, facts)
  // On a phone held sideways `arrangeStrip` returns no tiles, so the handle goes along with the
  // pane.
  const canResize = !isBelow && !facts.isRecorderMode && tiles.length > 0
  // The handle fills exactly the gap that `arrangeStrip` leaves between the main area and the
  // pane.
  const separator = canResize ? { ...main, x: main.x + main.width, width: gapOf(facts) } : undefined
  return { tiles, strip, separator, content: { box: main } }
}

const split: Arrange = (area, facts) => {
  const cameras = facts.cameraParticipants
  if (cameras.length < 2) return alone(area, facts)
  // The first two people take the halves, and the strip gets its room before the rest is cut.
  const { main, tiles, strip } = arrangeStrip(cameras.slice(2), area, filmstripOf(area, facts), facts)
  const halves = cutInTwo(main, 0.5, gapOf(facts)).flatMap((half, index): PlacedTile[] => {
    const tile = cameras[index]
    return tile ? [{ tile, box: croppedIn(half), density: 'large', isCropped: true }] : []
  })
  return { tiles: [...halves, ...tiles], strip }
}

const withPanel =
  (panelShare: number): Arrange =>
  (area, facts) => {
    const [tile] = facts.cameraParticipants
    if (!tile || !facts.hasContent) return alone(area, facts)
    // The share belongs to the panel, so with 0.4 the person gets 0.6 of the length left after the
    // gap.
    const [person, panel] = cutInTwo(area, 1 - panelShare, gapOf(facts))
    return {
      tiles: [{ tile, box: croppedIn(person), density: 'large', isCropped: true }],
      content: { box: panel },
    }
  }

const contentAlone: Arrange = (area, facts) =>
  facts.hasContent ? { tiles: [], content: { box: area } } : alone(area, facts)

const pictureInPicture: Arrange = (area, facts) => {
  const [tile] = facts.cameraParticipants
  if (!tile || !facts.hasContent) return contentAlone(area, facts)
  // An area 1000 px wide gives a picture 220 px wide; the height follows from the wide shape.
  const width = Math.max(PIP.leastWidthPx, area.width * PIP.widthShare)
  const height = width / WIDE
  const x = area.x + area.width - width - PIP.marginPx
  const y = area.y + area.height - height - PIP.marginPx
  return {
    tiles: [{ tile, box: { x, y, width, height }, density: 'sidePanel', z: 1 }],
    content: { box: area },
  }
}

/** Whether a box lies over the lower left corner of another, where a tile has its name. */
const coversNameOf = (camera: SceneCanvasItem, { x, y, w, h }: SceneCanvasItem) =>
  x < camera.x + camera.w / 2 &&
  x + w > camera.x &&
  y < camera.y + camera.h &&
  y + h > camera.y + camera.h * 0.8

const scene: Arrange = (area, facts) => {
  // Scene items are measured in percent of the area. With an area 1000 px wide that starts at 12,
  // an `x` of 50 and a `w` of 25 give a box at 512 that is 250 wide.
  const boxOf = ({ x, y, w, h }: SceneCanvasItem): Box => ({
    x: area.x + (area.width * x) / 100,
    y: area.y + (area.height * y) / 100,
    width: (area.width * w) / 100,
    height: (area.height * h) / 100,
  })
  // `shift` below empties this list, so it has to be a copy: the facts are used again when
  // `arrangeStage` arranges a second time.
  const waiting = [...facts.cameraParticipants]
  const lowerThirds = facts.sceneItems.filter(({ type }) => type === 'lower_third')
  const arranged: Arrangement = { tiles: [], sceneBoxes: [] }
  for (const item of facts.sceneItems) {
    const place = { box: boxOf(item), z: Math.round(item.z) }
    // Camera boxes take people in the order of the scene's items. One that finds nobody waiting
    // ends up in `sceneBoxes`, as does a second share or a share without content.
    const tile = item.type === 'camera' ? waiting.shift() : undefined
    if (tile)
      arranged.tiles.push({
        ...place,
        tile,
        density: Math.min(item.w, item.h) < SMALL_BOX_BELOW ? 'small' : 'normal',
        hidesName: lowerThirds.some((lowerThird) => coversNameOf(item, lowerThird)),
      })
    else if (item.type === 'screen_share' && facts.hasContent && !arranged.content) arranged.content = place
    else arranged.sceneBoxes?.push({ item, box: place.box })
  }
  // People still waiting here had no camera box and get no tile.
  return arranged
}

/**
 * The `Record` type demands an entry for each `StageKind`, so a new kind does not compile until it
 * is given one here.
 */
const ARRANGEMENTS: Record<StageKind, Arrange> = {
  EMPTY: () => ({ tiles: [] }),
  GRID: arrangeGallery,
  TERMINAL: alone,
  FEATURED_FILMSTRIP: featured,
  SPLIT: split,
  SHARE: withPane,
  SCENE_SHARE: withPane,
  WHITEBOARD: withPane,
  SCENE: scene,
  CTA_PANEL: withPanel(PANEL_SHARE.CTA_PANEL),
  COMMENT_PANEL: withPanel(PANEL_SHARE.COMMENT_PANEL),
  PIP: pictureInPicture,
  SHARE_FULLSCREEN: contentAlone,
  MEDIA_FULLSCREEN: contentAlone,
}

/** The free space along the stage's edges. */
const stageMargin = (isPhoneStage: boolean) => (isPhoneStage ? MARGIN_PX.phone : MARGIN_PX.other)

/** Places the tiles and the content of a resolved stage. */
export function arrangeStage(facts: ArrangementFacts): Arrangement {
  const margin = stageMargin(facts.isPhoneStage)
  const area = {
    x: margin,
    y: margin,
    width: facts.size.width - 2 * margin,
    height: facts.size.height - 2 * margin,
  }
  // A stage without a size would give a negative area, such as -24 for a width of 0 with margins
  // of 12, and the divisions by width and height need positive sides.
  if (area.width <= 0 || area.height <= 0) return { tiles: [] }
  const arrange = ARRANGEMENTS[facts.stageKind]
  const arranged = arrange(area, facts)
  const { cards = [] } = facts
  // Only tiles count here; a card over the content alone changes nothing.
  const isCovered = arranged.tiles.some(({ box }) => hidesFace(box, cards))
  if (!isCovered) return arranged
  const lowest = arranged.tiles.length > 1 ? LOWEST_ROW : undefined
  // Where there are pages, room for their buttons is passed along too. The second result is
  // returned without another look at the cards.
  return arrange(clearOf(area, cards, arranged.pages ? PAGER_PX : 0, lowest), facts)
}
