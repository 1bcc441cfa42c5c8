import { createContext, type CSSProperties, type ReactNode, use } from 'react'
import { textOf } from '@protocol/fields'
import type { Live } from '@/lib/live/Live'
import type { PlayableVideo } from '../players/NativeVideoHost'
import { BRAND_KIT_DEFAULTS } from '../rules/branding/brandKit'
import { readLiveBranding, type StageBranding } from '../rules/branding/liveBranding'
import type { HostIdentity } from '../rules/tiles/hostTile'
import type { TileFacts } from '../rules/tiles/TileFacts'

/** A tile as the stage draws it. */
export interface StageParticipant extends TileFacts {
  videoTrack?: PlayableVideo | null
}

/** How a tile is drawn: in a gallery, featured, as a thumbnail, or in a side pane of one column. */
export type TileDensity = 'normal' | 'large' | 'small' | 'sidePanel'

/** `false` or `ok: false` refuses the name. */
type RenameOutcome = void | boolean | { ok?: boolean; error?: string | null }

/** What all tiles of a stage share. It changes seldom, since every tile is drawn again when it does. */
export interface StageSurroundings {
  branding: StageBranding
  host: HostIdentity
  isRecorderMode: boolean
  isPhoneStage: boolean
  /** A phone held sideways. */
  isCompactPhone: boolean
  mirrorVideo: boolean
  /** The own camera before it is published. */
  localPreview?: MediaStreamTrack | null
  /** Levels from 0 to 100 by media uid. */
  speakerLevels?: Live<ReadonlyMap<string, number>>
  onRenameSelfParticipant?: (name: string) => RenameOutcome | Promise<RenameOutcome>
  /** Draws something over one person's tile, such as their reaction. */
  renderTileOverlay?: (tile: StageParticipant) => ReactNode
}

export const StageSurroundingsContext = createContext<StageSurroundings>({
  branding: readLiveBranding(null),
  host: {},
  isRecorderMode: false,
  isPhoneStage: false,
  isCompactPhone: false,
  mirrorVideo: true,
})

export const useStageSurroundings = () => use(StageSurroundingsContext)

const USUAL_TAG = BRAND_KIT_DEFAULTS.overlay_defaults.name_tag
const TAG_SIZES: Readonly<Record<string, string>> = { small: '0.85em', large: '1.2em' }

/** The name tag's colors, if the kit changes them. By default tags have the brand's gradient. */
function tagVariables({ style, background_color, text_color, font_size }: StageBranding['nameTag']) {
  const plate = style === 'minimal' ? 'transparent' : textOf(background_color)
  return {
    '--hv-name-tag-bg':
      plate && plate !== USUAL_TAG.background_color ? `linear-gradient(${plate} 0 0)` : undefined,
    '--hv-name-tag-color': textOf(text_color) || undefined,
    '--hv-name-tag-size': TAG_SIZES[textOf(font_size)],
  }
}

/** Hands the brand's colors and font to the covers and name tags inside an element. */
export const brandVariables = ({ primaryColor, accentColor, font, nameTag }: StageBranding) =>
  ({
    '--hv-brand-primary': primaryColor,
    '--hv-brand-accent': accentColor,
    '--hv-brand-font': font,
    ...tagVariables(nameTag),
  }) as CSSProperties

/** What the host has put behind the tiles; nothing for the stage's own color. */
export function brandBackground({ activeBackground, backgroundColor, generatedBgUrl }: StageBranding) {
  if (activeBackground === 'generated' && generatedBgUrl)
    return `center / cover url(${JSON.stringify(generatedBgUrl)})`
  return activeBackground === 'color' ? backgroundColor : undefined
}
