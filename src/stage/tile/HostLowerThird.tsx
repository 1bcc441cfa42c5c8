/*
 * Turns the host's branding into a name plate. The branding is first completed by
 * readLiveBranding; then colors and font go out as inline styles and CSS variables, and the named
 * choices as data attributes for the style sheet to match. A choice that is not in the lists below
 * is replaced by a fallback, so the style sheet meets known names alone.
 */
import type { CSSProperties, ReactNode } from 'react'
import { choiceOf } from '@protocol/fields'
import { type LiveBranding, readLiveBranding } from '../rules/branding/liveBranding'
import './lowerThird.css'
import { MicrophoneMark } from './ParticipantNameTag'

/**
 * A template added here needs its rules in the style sheet, and one missing here is drawn as
 * 'modern'.
 */
const TEMPLATES = [
  'minimal',
  'modern',
  'classic',
  'bold',
  'broadcast',
  'elegant',
  'corporate',
  'creative',
  'gradient',
]
const SHAPES = ['bubble', 'classic', 'minimal', 'block']
const MOTIONS = ['none', 'fade', 'slide-left', 'slide-right', 'slide-up', 'bounce']

/** The host's name and title as on television, on the stage and in previews. Its templates are in the style sheet. */
export function HostLowerThird({
  branding,
  isMuted,
}: {
  branding: Partial<LiveBranding>
  isMuted?: boolean
}) {
  const brand = readLiveBranding(branding)
  const motion = choiceOf(brand.lowerThirdAnimation, MOTIONS, 'slide-left')
  // A shape has meaning just where an edge is visible. With neither background nor border,
  // 'bubble' is dropped and no data-shape is written.
  const hasEdges = brand.lowerThirdBackground || brand.lowerThirdBorder
  // The cast is needed because the CSSProperties type has no custom properties such as --mark.
  const style = {
    '--mark': brand.primaryColor,
    '--mark-end': brand.accentColor,
    '--plate': brand.lowerThirdBgColor,
    '--title': brand.lowerThirdTitleColor,
    color: brand.lowerThirdTextColor,
    fontFamily: `${brand.font}, var(--font-sans)`,
    border: brand.lowerThirdBorder ? `2px solid ${brand.lowerThirdBorderColor}` : undefined,
  } as CSSProperties
  // The motion is also the key: choosing another one makes React build the element anew, so that
  // its animation starts from the beginning.
  return (
    <div
      key={motion}
      className="hv-lower-third"
      data-template={choiceOf(brand.lowerThirdTemplate, TEMPLATES, 'modern')}
      data-plate={brand.lowerThirdBackground ? '' : undefined}
      data-shape={hasEdges ? choiceOf(brand.lowerThirdShape, SHAPES, 'minimal') : undefined}
      data-underline={brand.lowerThirdUnderline ? '' : undefined}
      data-motion={motion}
      style={style}
    >
      <div className="hv-lower-third-words">
        <span data-line="name">{brand.lowerThirdName}</span>
        {brand.lowerThirdTitle && <span data-line="title">{brand.lowerThirdTitle}</span>}
      </div>
      {isMuted && <MicrophoneMark isMuted />}
    </div>
  )
}

/** Puts a lower third where a tile's name tag would be. */
export const LowerThirdAnchor = ({ children }: { children: ReactNode }) => (
  <div data-tile-lower-third-anchor="" className="hv-tile-label z-10">
    {children}
  </div>
)
