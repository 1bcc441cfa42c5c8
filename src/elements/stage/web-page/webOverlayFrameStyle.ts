/*
 * Builds the inline CSS for the box around a web page. The config is normalized first, then its
 * placement becomes edges, sizes and a shift in percent, and its styling becomes border, corners,
 * shadow and opacity.
 */
import type { CSSProperties } from 'react'
import { normalizeWebOverlayConfig, type WebOverlayPayload } from '@/elements/records/webOverlay'

function placeBox(placement: WebOverlayPayload['placement']): CSSProperties {
  const { position, x_offset: x, y_offset: y } = placement
  const [margin, width, height] = [placement.margin, placement.width_percent, placement.height_percent].map(
    (share) => `${share}%`,
  )
  // Percentages in translate refer to the box's own size, so an offset of 10 moves it by a tenth
  // of its own width or height.
  const shift = (across: number, down: number) => ({ translate: `${across}% ${down}%` })
  const column = { top: margin, bottom: margin, width }
  const row = { left: margin, right: margin, height }
  if (position === 'fullscreen') return { inset: margin }
  if (position === 'side_left') return { ...column, left: margin, ...shift(x, y) }
  if (position === 'side_right') return { ...column, right: margin, ...shift(-x, y) }
  if (position === 'top') return { ...row, top: margin, ...shift(x, y) }
  if (position === 'bottom') return { ...row, bottom: margin, ...shift(x, -y) }
  // Any other position is centered: with x and y at 0 the shift is -50% both ways, which pulls the
  // box back by half its size.
  return { left: '50%', top: '50%', width, height, ...shift(x - 50, y - 50) }
}

/** The place and look of the box that holds a web page. */
export function webOverlayFrameStyle(elementOrData: unknown): CSSProperties {
  const { placement, styling } = normalizeWebOverlayConfig(elementOrData)
  return {
    ...placeBox(placement),
    borderRadius: styling.border_radius,
    opacity: styling.opacity,
    overflow: 'hidden',
    background: '#ffffff',
    border: `1px solid ${styling.border_enabled ? '#6a1fbf99' : 'rgba(255,255,255,0.12)'}`,
    boxShadow: styling.shadow ? '0 24px 70px rgba(0,0,0,0.52)' : undefined,
  }
}
