import type { CSSProperties } from 'react'
import { textOf } from '@protocol/fields'
import { defaultOverlaySettings, type StageOverlay } from '../../rules/overlays/stageOverlay'

const POSITIONS = new Map([
  ['top-left', 'top-(--top) left-4'],
  ['top-center', 'top-(--top) inset-x-4 justify-center'],
  ['top-right', 'top-(--top) right-4'],
  ['bottom-left', 'bottom-(--bottom) left-4'],
  ['bottom-center', 'bottom-(--bottom) inset-x-4 justify-center'],
  ['bottom-right', 'bottom-(--bottom) right-4'],
  ['bottom', 'bottom-(--band) inset-x-0 *:flex-1'],
])

/** The classes that put an overlay at its position; at the fallback when it names none that exists. */
export const placementOf = (position: string, fallback: string) =>
  `hv-overlay-place ${POSITIONS.get(position) ?? POSITIONS.get(fallback)}`

/** An overlay's two colors, or those of its kind. */
export function colorsOf({ type, settings }: StageOverlay): CSSProperties {
  const usual = defaultOverlaySettings(type)
  return {
    backgroundColor: textOf(settings.bgColor) || textOf(usual.bgColor),
    color: textOf(settings.textColor) || textOf(usual.textColor),
  }
}
