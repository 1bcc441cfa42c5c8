import type { CSSProperties } from 'react'
import { useLive } from '@/lib/live/useLive'
import { safeLink } from '@/lib/safety/safeLink'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { contentRoom, takenEdges } from '../contentRoom'
import { readLiveBranding } from '../rules/branding/liveBranding'

/**
 * An unknown position means the lower right. In the lower left the watermark stands above the name
 * tag of a tile that fills the stage. It keeps clear of lasting bands along the edges, such as a
 * sound's bar.
 */
function cornerOf(
  position: string,
  { top = '0px', bottom = '0px' }: ReturnType<typeof takenEdges>,
): CSSProperties {
  const isLeft = position.endsWith('-left')
  return {
    ...(position.startsWith('top-')
      ? { top: `calc(1rem + max(var(--hv-stage-ui-top, 0px), ${top}))` }
      : { bottom: `calc(${isLeft ? 3.5 : 1}rem + max(var(--hv-stage-ui-bottom, 0px), ${bottom}))` }),
    [isLeft ? 'left' : 'right']: '1rem',
  }
}

/** The brand's watermark in its corner of the stage. */
export function BrandWatermark({ branding }: { branding: unknown }) {
  const { watermarkEnabled, watermarkUrl, watermarkPosition, watermarkOpacity } = readLiveBranding(branding)
  const taken = useLive(contentRoom, takenEdges)
  const src = safeLink(watermarkUrl)
  if (!watermarkEnabled || !src) return null
  return (
    <img
      src={src}
      alt=""
      referrerPolicy="no-referrer"
      data-brand-watermark={watermarkPosition}
      className="pointer-events-none absolute h-[8%] min-h-6 max-w-1/4 object-contain upright:h-6"
      style={{ ...cornerOf(watermarkPosition, taken), opacity: watermarkOpacity }}
    />
  )
}

/** The watermark of the room that the page is in. */
export default function LiveWatermark() {
  return <BrandWatermark branding={useMeetingState(({ liveBrandKit }) => liveBrandKit)} />
}
