import { numberOf } from '@protocol/fields'

/** How a layout arranges the stage. */
export interface StageLayoutConfig {
  /** One large tile. */
  featured?: boolean
  /** Where the other tiles run beside the large one. */
  sidebar?: 'bottom' | 'right'
  grid?: boolean
  split?: boolean
  pip?: boolean
  fullscreen?: boolean
  /** The layout is made for a shared screen. */
  screenShare?: boolean
  media?: boolean
  /** The active speaker moves to the first place. */
  trackSpeaker?: boolean
  ctaPanel?: boolean
  commentPanel?: boolean
  /** How many spotlighted tiles are large together. */
  spotlights?: number
}

/** The most tiles that the stage spotlights at once. */
export const MAX_SPOTLIGHTS = 4

export const GALLERY_CONFIG: StageLayoutConfig = { grid: true }
const HOST_CONFIG: StageLayoutConfig = { featured: true, fullscreen: true }

const CONFIGS: [StageLayoutConfig, ...ids: string[]][] = [
  [GALLERY_CONFIG, 'gallery', 'panel', 'live_panel'],
  [{ featured: true, sidebar: 'bottom', trackSpeaker: true }, 'speaker_filmstrip', 'speaker_top'],
  [{ featured: true, sidebar: 'right', trackSpeaker: true }, 'speaker_side', 'featured_speaker'],
  [HOST_CONFIG, 'stage_host', 'live_host', 'solo', 'webinar'],
  [{ ...HOST_CONFIG, trackSpeaker: true }, 'focus'],
  [{ split: true }, 'interview', 'live_interview', 'dual_horizontal'],
  [{ screenShare: true, sidebar: 'right' }, 'screen_thumbnails', 'screen_share', 'screen', 'workshop'],
  [{ screenShare: true, fullscreen: true, featured: true, sidebar: 'bottom' }, 'screen_filmstrip'],
  [{ screenShare: true, fullscreen: true }, 'content_focus'],
  [{ screenShare: true, pip: true }, 'content_host_pip', 'pip'],
  [{ media: true, fullscreen: true }, 'live_media'],
  [{ media: true, pip: true }, 'live_media_pip', 'presenter_pip'],
  [{ ctaPanel: true }, 'offer', 'live_cta'],
  [{ commentPanel: true }, 'live_comment'],
  [{ featured: true, sidebar: 'bottom', spotlights: 2 }, 'spotlight_2'],
  [{ featured: true, sidebar: 'bottom', spotlights: 3 }, 'spotlight_3'],
  [{ featured: true, sidebar: 'bottom', spotlights: 4 }, 'spotlight_4'],
]

export const STAGE_LAYOUT_CONFIGS: ReadonlyMap<string, StageLayoutConfig> = new Map(
  CONFIGS.flatMap(([config, ...ids]) => ids.map((id) => [id, config] as const)),
)

/** The arrangement of a layout id, in which "-" and "_" are alike; the gallery's for an unknown one. */
export const getLayoutConfig = (layoutId: string | null | undefined): StageLayoutConfig =>
  STAGE_LAYOUT_CONFIGS.get((layoutId ?? '').replaceAll('-', '_')) ?? GALLERY_CONFIG

/** Whether the layout has a place of its own for a shared screen. */
export const isShareSpecialized = (config: StageLayoutConfig) =>
  !!config.screenShare && !!(config.fullscreen || config.pip)

/** Whether a running share needs the general arrangement, with the people in a pane beside it. */
export const needsGenericShareView = (shareActive: boolean, layoutIsShareSpecialized: boolean) =>
  shareActive && !layoutIsShareSpecialized

export interface StageActivity {
  spotlightCount?: number
  pinnedActive?: boolean
  shareActive?: boolean
  whiteboardActive?: boolean
  sceneActive?: boolean
}

/** The arrangement that the stage uses. Spotlights and a pin replace the chosen layout. */
export function resolveEffectiveLayoutConfig(
  requestedConfig: StageLayoutConfig,
  { spotlightCount, pinnedActive, shareActive, whiteboardActive, sceneActive }: StageActivity,
): StageLayoutConfig {
  const spotlights = Math.min(MAX_SPOTLIGHTS, Math.trunc(numberOf(spotlightCount)))
  const hasContent = shareActive || whiteboardActive
  const shareOwnsStage = shareActive && isShareSpecialized(requestedConfig)
  if (spotlights > 0 && !shareOwnsStage) {
    const showsOne = spotlights === 1 || pinnedActive || hasContent || sceneActive
    return showsOne ? HOST_CONFIG : getLayoutConfig(`spotlight_${spotlights}`)
  }
  if (hasContent) return requestedConfig
  if (pinnedActive) return HOST_CONFIG
  return requestedConfig.screenShare ? GALLERY_CONFIG : requestedConfig
}

/** The layout that a webinar starts with. */
const OPENING_LAYOUT = 'webinar'
const HOST_ONLY_LAYOUTS = [OPENING_LAYOUT, 'stage_host', 'live_host']

/**
 * A layout that shows only the host becomes the gallery once others are on camera. For an audience
 * this is always so, for people on stage only until somebody has chosen the layout.
 */
export const layoutWithOthers = (
  layoutId: string,
  { isAudienceOnly, cameraCount }: { isAudienceOnly?: boolean; cameraCount: number },
) => {
  const givesWay = isAudienceOnly ? HOST_ONLY_LAYOUTS.includes(layoutId) : layoutId === OPENING_LAYOUT
  return givesWay && cameraCount > 1 ? 'gallery' : layoutId
}
