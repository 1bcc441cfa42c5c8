/*
 * Turns a brand's frame settings into inline styles for two nested boxes. A gradient rim is the
 * outer box's background, seen through its padding.
 */
import type { StageBranding } from '../rules/branding/liveBranding'

const RADII = new Map([
  ['none', '0'],
  ['sharp', '2px'],
  ['circle', '50%'],
])

/** How a tile is framed in a brand: with a border, a gradient rim, or not at all. */
export function tileFrameStyle(branding: StageBranding) {
  const { frame, frameColor, gradientColor1, gradientColor2 } = branding
  // A width of 0, or none, becomes 2px.
  const width = `${branding.frameBorderWidth || 2}px`
  const isGradient = frame === 'gradient'
  const borderRadius = RADII.get(frame) ?? '0.75rem'
  // The inner radius is smaller by the frame's width, such as calc(0.75rem - 2px), so that both
  // curves run parallel.
  return {
    isGradient,
    outer: {
      borderRadius,
      border: isGradient || frame === 'none' ? undefined : `${width} solid ${frameColor}`,
      background: isGradient ? `linear-gradient(135deg, ${gradientColor1}, ${gradientColor2})` : undefined,
      padding: isGradient ? width : undefined,
      boxShadow: branding.frameShadow ? '0 10px 40px rgba(0,0,0,0.3)' : 'none',
    },
    inner: { borderRadius: frame === 'none' ? '0' : `calc(${borderRadius} - ${width})` },
  }
}
