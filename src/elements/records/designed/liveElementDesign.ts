import { isRecord, recordOf } from '@protocol/fields'
import type { LiveElementMotion, LiveElementPreset, LiveElementZone } from './liveElementCatalog'

export const LIVE_ELEMENT_DESIGN_VERSION = 2

/** What a design keeps of a brand kit, so that the card looks the same wherever the element travels. */
export interface LiveElementKit {
  id?: string
  name?: string
  primary?: string
  accent?: string
  font?: string
}

export type LiveColorRole = 'primary' | 'accent' | 'background' | 'text' | 'muted' | 'button' | 'buttonText'

/** The colors and the font that a host chose for this one element. */
export type LiveElementOverrides = Partial<Record<LiveColorRole | 'font', string>>

/** The block that makes an element a designed one; it is stored as `design` in the element's `data`. */
export interface LiveElementDesign {
  v: typeof LIVE_ELEMENT_DESIGN_VERSION
  preset: LiveElementPreset
  motion: LiveElementMotion
  zone: LiveElementZone
  /** The server's time when the element went on stage. Countdowns and auto-hide run by it. */
  startedAt?: number
  kit?: LiveElementKit
  overrides?: LiveElementOverrides
}

/** An element's design block as it is stored, unchecked; null for a classic element. */
export function getLiveElementDesign(element: unknown): LiveElementDesign | null {
  const { data, design: own } = recordOf(element)
  const design = recordOf(data).design ?? own
  const isBlock = isRecord(design) && design.v === LIVE_ELEMENT_DESIGN_VERSION
  return isBlock ? (design as unknown as LiveElementDesign) : null
}

/** Whether a live card draws the element and the designer edits it, in place of the classic renderer and editor. */
export const isDesignerElement = (element: unknown): boolean => getLiveElementDesign(element) !== null
