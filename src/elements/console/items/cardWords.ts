/*
 * Picks the words on an element's summary: headline, line below, tag at the foot and the action of
 * its category. The functions prefer what the preview holds and fall back to fixed texts, the name
 * or the kind's label, so a sparse preview still gets words. These fallbacks use ||, so an empty
 * string is passed over like a missing value.
 */
import { text } from '@/lib/language/text'
import type { Translate } from '@/lib/language/translate'
import { getElementKindMeta, type ElementTone } from '../../records/common/kindCatalog'
import type { ElementViewItem } from '../state/viewItems'

type Item = Pick<ElementViewItem, 'type' | 'name' | 'preview'>

/** The category by which cards are colored. */
export const ELEMENT_TONE_CATEGORY = {
  announce: 'promote',
  ask: 'engage',
  sell: 'sell',
  show: 'show',
} as const satisfies Record<ElementTone, string>

/** What the elements of a category do, in one word. */
export const ELEMENT_CATEGORY_ACTION_LABEL = {
  promote: text('Launch'),
  engage: text('Collect'),
  sell: text('Convert'),
  show: text('Play'),
}

const TAGLINES = new Map([
  ['product_showcase', text('Product')],
  ['poll', text('Audience vote')],
  ['spin_wheel', text('Winner picker')],
  ['lead_capture', text('Email capture')],
  ['checkout', text('In-stream purchase')],
  ['contract', text('In-stream agreement')],
  ['auction', text('Live bidding')],
  ['video', text('Preloaded media')],
  ['audio', text('Sound cue')],
  ['presentation', text('Slide deck')],
  ['prompter', text('Script view')],
])

const STAND_IN_LINES = new Map([
  ['timer', text('Countdown timer')],
  ['product_showcase', text('Product card')],
  ['lead_capture', text('Inline form')],
  ['crypto_ticker', text('Live price scroll')],
])

/** The headline of an element's summary. */
export function getElementPreviewTitle(t: Translate, { type, name, preview }: Item): string {
  // Empty parts are left out: 'X', '' and 'Y' give 'X / Y'. If nothing remains, the name is
  // returned.
  if (type === 'crypto_ticker')
    return (
      preview.coins
        ?.map(({ s }) => s)
        .filter(Boolean)
        .join(' / ') || name
    )
  // A title equal to the name counts as none, so the name is shown as written and not sent through
  // t. Without either, the word Element stands in.
  return preview.title && preview.title !== name ? t(preview.title) : name || t('Element')
}

/** The line under that headline. */
export function describeElementPreview(t: Translate, { type, preview }: Item): string {
  // A preview without options counts as 0, so a poll then reads as having 0 answer options.
  const count = preview.options?.length ?? 0
  if (type === 'poll') return t('{count} answer options', { count })
  if (type === 'spin_wheel') return t('{count} wheel segments', { count })
  return t(preview.label || preview.sub || STAND_IN_LINES.get(type) || getElementKindMeta(type).label)
}

/** The short tag at the foot of the summary. */
export function elementPreviewTagline(t: Translate, { type, preview }: Item): string {
  if (type === 'timer') return preview.time || '10:00'
  // A price comes first; a poll without one gets Audience vote, and a kind absent from TAGLINES
  // its catalog label.
  return t(preview.price || TAGLINES.get(type) || getElementKindMeta(type).label)
}
