/** The CSS variables by which a page tells the stage and its overlays what to keep clear of. */
export const STAGE_VARIABLES = {
  /** The height of controls drawn over the stage's top edge. Set by the page. */
  top: '--hv-stage-ui-top',
  /** The height of controls drawn over the stage's bottom edge. Set by the page. */
  bottom: '--hv-stage-ui-bottom',
  /** The side insets of a tile; the device's safe areas where unset. */
  safeLeft: '--hv-tile-safe-left',
  safeRight: '--hv-tile-safe-right',
  /** The height of the caption strip under the stage. Set by the Studio. */
  canvasBottom: '--studio-canvas-bottom-inset',
} as const

/** Spread on the box that holds the stage and everything laid over it. */
export const STAGE_CANVAS_MARK = { 'data-testid': 'studio-stage-canvas' } as const

/** Finds the tiles of a stage. */
export const TILE_SELECTOR = '[data-tile-root]'

/** The mark of a stage box that shows a single tile. */
export const SINGLE_TILE_MARK = 'data-single-tile-stage'

/** The stacking order on the stage, from back to front. */
export const STAGE_LEVELS = {
  lowerThird: 10,
  nameTag: 20,
  shareControls: 30,
  speakingRing: 35,
  notices: 40,
  featuredComment: 50,
  drawing: 70,
  laser: 75,
  raisedHands: 80,
  reactions: 200,
} as const
