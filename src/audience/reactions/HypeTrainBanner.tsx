/*
 * Draws one combo as a pill with a decorative ring, or nothing without a combo. The combo's key is
 * also the element's key, so the next combo mounts a new element and its CSS animations begin
 * afresh.
 */
import type { CSSProperties } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { COMBO_SHOWN_MS, type HypeTrainCombo } from './HypeTrain'
import './reactions.css'

/** Celebrates a combo at the top of its container, with a light that runs around the edge. */
export function HypeTrainBanner({ combo }: { combo: HypeTrainCombo | null }) {
  const t = useTranslation()
  if (!combo) return null
  const { key, count, dominantEmoji, tint } = combo
  // Custom properties hand the tint and the display time to CSS. The time is the same constant by
  // which `HypeTrain` clears the combo.
  const style = {
    color: tint.hsl,
    '--glow': tint.glow,
    '--soft': tint.soft,
    '--shown': `${COMBO_SHOWN_MS}ms`,
  } as CSSProperties
  return (
    <div key={key} className="hv-hype" style={style}>
      <div aria-hidden className="hv-hype-ring" />
      <div className="hv-hype-pill">
        <span aria-hidden className="hv-emoji text-4xl leading-none">
          {dominantEmoji}
        </span>
        <p className="text-2xl leading-7 font-extrabold tracking-tight tabular-nums [text-shadow:0_0_18px_var(--glow)]">
          {t('x{count} COMBO!', { count })}
          <span className="block text-xs font-semibold tracking-[0.25em] text-white/75 uppercase [text-shadow:none]">
            {t('Hype Train')}
          </span>
        </p>
      </div>
    </div>
  )
}
