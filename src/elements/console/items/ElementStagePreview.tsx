/*
 * Draws the summary panel of an element: tone and kind on top, tile and headline in the middle,
 * two chips at the foot. The words come from cardWords, the color from the element's tone, and its
 * category picks the action chip's label and look.
 */
import type { CSSProperties } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ELEMENT_TONES } from '../../records/common/kindCatalog'
import { ElementKindTile } from '../../studio/ElementKindTile'
import type { ElementViewItem } from '../state/viewItems'
import {
  describeElementPreview,
  ELEMENT_CATEGORY_ACTION_LABEL,
  ELEMENT_TONE_CATEGORY,
  elementPreviewTagline,
  getElementPreviewTitle,
} from './cardWords'
import { KindLabel, ToneBadge } from './itemParts'

const CHIP = 'truncate rounded-md px-2 py-0.5 text-[11px] font-medium'

/** What an element is about, on a small dark stage. */
export function ElementStagePreview({
  el,
  hideCategoryBadge = false,
}: {
  el: ElementViewItem
  /**
   * The library card sets this because its own header already shows the tone.
   */
  hideCategoryBadge?: boolean
}) {
  const t = useTranslation()
  // An element of tone ask, for example, falls under engage and so gets the chip Collect in
  // purple; only sell is green.
  const category = ELEMENT_TONE_CATEGORY[el.tone]
  // The markup here is spans, since the card places it inside a button, which may hold phrasing
  // content but no divs. The cast is needed because CSSProperties does not know custom properties
  // such as --tone, from which the thin line takes its color. The action chip does not shrink, so
  // a long tagline is cut instead.
  return (
    <span
      role="group"
      aria-label={t('Preview summary of {name}', { name: el.name })}
      data-category={category}
      className="element-summary dark flex h-33 w-full flex-col justify-between rounded-lg border border-white/8 p-3 text-left text-white"
      style={{ '--tone': ELEMENT_TONES[el.tone].color } as CSSProperties}
    >
      <span className="flex items-center gap-2">
        {!hideCategoryBadge && <ToneBadge tone={el.tone} />}
        <KindLabel type={el.type} className="ml-auto text-[10px] text-white/55" />
      </span>
      <span className="flex items-center gap-3">
        <ElementKindTile kind={el.type} className="size-11 rounded-xl" />
        <span className="min-w-0 flex-1 *:block *:truncate">
          <span className="text-sm font-semibold">{getElementPreviewTitle(t, el)}</span>
          <span className="text-xs text-white/65">{describeElementPreview(t, el)}</span>
          <span className="mt-1.5 h-0.5 w-2/3 rounded-full bg-linear-to-r from-(--tone) to-transparent" />
        </span>
      </span>
      <span className="flex justify-between gap-2">
        <span className={cn(CHIP, 'bg-white/10 text-white/80 tabular-nums')}>
          {elementPreviewTagline(t, el)}
        </span>
        <span
          className={cn(
            CHIP,
            'shrink-0',
            category === 'sell' ? 'bg-brand-green/20 text-success' : 'bg-brand-purple/45 text-white/85',
          )}
        >
          {t(ELEMENT_CATEGORY_ACTION_LABEL[category])}
        </span>
      </span>
    </span>
  )
}
