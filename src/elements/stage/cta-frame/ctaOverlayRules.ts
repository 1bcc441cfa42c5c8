import type { CSSProperties } from 'react'
import type { ComeAndGo } from '../useComeAndGo'

/** The document may run its script and open links, but cannot reach the page. */
export const CTA_FRAME_SANDBOX = 'allow-scripts allow-popups allow-popups-to-escape-sandbox'

export const STAGE_TOP = 'var(--hv-stage-ui-top, 0px)'
export const STAGE_BOTTOM = 'var(--hv-stage-ui-bottom, 0px)'

/** The size of a side panel or a band; none for a centered card. */
export function ctaOverlaySizeStyle(mode: string): CSSProperties | undefined {
  if (mode === 'vertical') return { width: 'min(100%, clamp(240px, 20%, 420px))' }
  return mode === 'horizontal' ? { height: 'min(100%, clamp(120px, 20%, 250px))' } : undefined
}

const SLIDES_FROM = new Map([
  ['vertical left', '-100% 0'],
  ['vertical right', '100% 0'],
  ['horizontal top', '0 -100%'],
  ['horizontal bottom', '0 100%'],
])

function awayLook(entry: string, mode: string, position: string): ComeAndGo['exit'] {
  if (entry === 'none') return { opacity: 1 }
  if (entry === 'zoom' || entry === 'bounce') return { opacity: 0, scale: entry === 'zoom' ? 0.8 : 0 }
  if (entry !== 'slide') return { opacity: 0 }
  if (mode === 'centered') return { opacity: 0, scale: 0.9 }
  const translate = SLIDES_FROM.get(`${mode} ${position}`)
  return { opacity: 0, ...(translate && { translate }) }
}

/** How the frame comes and goes. */
export function ctaEntryVariants(entry: string, mode: string, position: string): ComeAndGo {
  const away = awayLook(entry, mode, position)
  return { initial: away, exit: away, seconds: 0.3, ...(entry === 'bounce' && { bounce: 0.5 }) }
}

/** Where the centered card stands in its layer. */
export function ctaCenteredPlacement(position: string): CSSProperties {
  if (position === 'top_center') return { alignItems: 'flex-start', paddingTop: `calc(6vh + ${STAGE_TOP})` }
  if (position === 'bottom_center')
    return { alignItems: 'flex-end', paddingBottom: `calc(6vh + ${STAGE_BOTTOM})` }
  return { alignItems: 'center' }
}
