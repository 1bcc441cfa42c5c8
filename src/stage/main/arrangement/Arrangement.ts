import type { Box, Size } from '../../geometry/boxes'
import type { SceneCanvasItem } from '../../rules/scenes/sceneCanvas'
import type { StageParticipant, TileDensity } from '../../tile/StageSurroundings'
import type { StageResolution } from '../resolveStage'

/** The side pane's share of the stage's width. */
export const PANE_RATIO = { usual: 0.2, least: 0.12, most: 0.4 }

export interface PlacedTile {
  tile: StageParticipant
  box: Box
  density: TileDensity
  /** It lies in the strip, and moves when that is scrolled. */
  isInStrip?: boolean
  /** The box has a shape of its own, and the picture is cropped to it. */
  isCropped?: boolean
  z?: number
  /** A scene's own lower third stands where the name would. */
  hidesName?: boolean
}

/** Where everything on the stage lies, in pixels of the stage. */
export interface Arrangement {
  tiles: PlacedTile[]
  /** The share, the whiteboard, a medium or a panel. */
  content?: { box: Box; z?: number }
  /** The boxes of a scene that hold neither a camera nor the share. */
  sceneBoxes?: { item: SceneCanvasItem; box: Box }[]
  /** The strip runs along this axis, and ends here. */
  strip?: { axis: 'x' | 'y'; end: number }
  /** The handle between a share and the pane beside it. */
  separator?: Box
  pages?: { page: number; pageCount: number; neighbors: StageParticipant[] }
  /** How the gallery is cut into rows. */
  rowsKey?: string
}

/** The kind of screen that the stage is on. */
export interface StageScreen {
  isPhoneStage: boolean
  /** A phone held sideways: too low for anything beside the main picture. */
  isCompactPhone: boolean
  /** Too narrow for a pane beside a share. */
  isStacked: boolean
  isRecorderMode: boolean
}

export interface ArrangementFacts extends StageScreen, Omit<StageResolution, 'resolutionError'> {
  size: Size
  /** The steady shape of a tile's picture. */
  aspectOf: (tile: StageParticipant) => number
  /** There is a share, whiteboard, medium or panel for this kind of stage. */
  hasContent: boolean
  sceneItems: readonly SceneCanvasItem[]
  /** The cards over a phone's stage that people keep clear of. */
  cards?: readonly Box[]
  page: number
  pageSize: number
  paneRatio: number
  previousRowsKey?: string
}
