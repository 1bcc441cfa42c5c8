/*
 * Draws a centred pill in the given band, scaled down when its text is wider than the band allows.
 */
import { Users } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useElementSize } from '@/lib/look/useElementSize'
import type { RenderBox } from './recordedLayout'

const MARGIN_PX = 32

/** Says how many people have no place in the layout. It shrinks to fit its band. */
export function OffscreenSpeakersNote({ count, band }: { count: number; band: RenderBox }) {
  const t = useTranslation()
  const [{ width }, pillRef] = useElementSize()
  // A width of 0, as before a measurement, gives scale 1 and avoids a division by zero. A pill of
  // 1200 px in a band of 632 px gets (632 - 32) / 1200 = 0.5; one that fits is never enlarged, and
  // a band narrower than the margin gives 0.
  const scale = width > 0 ? Math.min(1, Math.max(0, band.width - MARGIN_PX) / width) : 1
  return (
    <div
      data-render-offscreen-note=""
      className="absolute z-30 flex items-center justify-center"
      style={band}
    >
      <p
        ref={pillRef}
        className="flex flex-none items-center gap-[0.4em] rounded-full border border-white/12 bg-stage-tile px-[0.8em] py-[0.3em] text-[34px] leading-tight font-semibold whitespace-nowrap text-white"
        style={{ scale }}
      >
        <Users aria-hidden className="size-[0.9em] text-stage-success" />
        {t('Showing active speakers')}
        <span className="text-white/40">·</span>
        <span className="text-white/75">{t('{count} more off screen', { count })}</span>
      </p>
    </div>
  )
}
