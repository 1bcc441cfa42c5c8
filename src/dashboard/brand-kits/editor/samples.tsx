/*
 * Supplies the building blocks from which kit previews are put together: a stage, an avatar, a
 * framed tile and styles for text and corners. They are pure functions of their arguments, and a
 * kit's values go straight into inline styles because they are not known when the CSS classes are
 * built. The framed tile wraps the avatar and is meant to stand inside the stage, whose grid
 * centers it.
 */
import type { CSSProperties, ReactNode } from 'react'
import { filledWith } from '@/lib/branding/brandColors'
import type { BrandKit } from '@/stage/rules/branding/brandKit'
import { fontStack } from '../brandChoices'
import type { PreviewIdentity } from './kitRules'

export interface PreviewProps {
  kit: BrandKit
  identity: PreviewIdentity
}

export const headingOf = ({ fonts, colors }: BrandKit): CSSProperties => ({
  fontFamily: fontStack(fonts.heading),
  color: colors.text,
})
export const captionOf = ({ fonts, colors }: BrandKit): CSSProperties => ({
  fontFamily: fontStack(fonts.caption),
  color: colors.secondary_text,
})

/** Places something in a corner of a sample; an unknown position means the lower right corner. */
export const cornerPlacement = (position: string, gap: number): CSSProperties => ({
  position: 'absolute',
  [position.startsWith('top-') ? 'top' : 'bottom']: gap,
  [position.endsWith('-left') ? 'left' : 'right']: gap,
})

/** A small stage in the kit's background. */
export const Sample = ({ kit, children }: { kit: BrandKit; children: ReactNode }) => (
  <div
    className="relative grid aspect-video place-items-center overflow-hidden rounded-xl border"
    style={{ background: kit.colors.background, color: kit.colors.text }}
  >
    {children}
  </div>
)

/**
 * The fill is spread last, so whatever it sets wins over the same property of the heading style,
 * such as the text color.
 */
export const Avatar = ({ kit, identity }: PreviewProps) => (
  <span
    className="grid size-16 place-items-center rounded-full text-xl font-semibold"
    style={{ ...headingOf(kit), ...filledWith(kit.colors.primary) }}
  >
    {identity.initials}
  </span>
)

/**
 * Any style other than 'none' and 'sharp', including an unknown one, gets the round 16 pixel
 * corners.
 */
function frameRadius(style: string) {
  if (style === 'none') return 0
  return style === 'sharp' ? 2 : 16
}

/**
 * The style 'none' draws a border of 0 pixels whatever width the kit holds, so the stored width
 * survives a switch to 'none' and back. The shadow does not depend on the style. For example,
 * 'sharp' with a width of 3 gives a radius of 2 and a 3px solid border.
 */
function framePreviewStyle({
  style,
  border_width,
  border_color,
  shadow,
}: BrandKit['frame_settings']): CSSProperties {
  return {
    borderRadius: frameRadius(style),
    border: `${style === 'none' ? 0 : border_width}px solid ${border_color}`,
    boxShadow: shadow ? '0 16px 36px rgba(0,0,0,0.35)' : 'none',
  }
}

/** A person's tile in the kit's frame. */
export const FramedAvatar = (props: PreviewProps) => (
  <div
    className="grid aspect-video w-3/5 place-items-center bg-white/8"
    style={framePreviewStyle(props.kit.frame_settings)}
  >
    <Avatar {...props} />
  </div>
)
