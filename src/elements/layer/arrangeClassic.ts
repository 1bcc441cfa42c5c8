import { firstField, textOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import type { StageView } from './ElementStage'

const DECK_BAR_REM = 5
const TICKER_BAND_REM = 2.75

const hasBandAtFoot = ({ type, data }: StageElement): boolean =>
  type === 'crypto_ticker' &&
  !['grid', 'list'].includes(textOf(firstField(data, 'display_style', 'displayStyle', 'style'))) &&
  textOf(firstField(data, 'position', 'placement')) !== 'top'

const isDeck = ({ type }: StageElement) => type === 'presentation'

/** In rem, the height of what lies along the stage's foot and an element of this kind has to stand over. */
export function footUnder(kind: string, elements: readonly StageElement[], view: StageView): number {
  const hasDeckBar = view === 'host' && elements.some(isDeck)
  const hasBand = kind !== 'crypto_ticker' && elements.some(hasBandAtFoot)
  return (hasDeckBar ? DECK_BAR_REM : 0) + (hasBand ? TICKER_BAND_REM : 0)
}

/** The same for the designed cards. Guests have a smaller bar under a deck, and the recorder none. */
export const footUnderCards = (elements: readonly StageElement[], view: StageView): number =>
  (view !== 'recorder' && elements.some(isDeck) ? 4 : 0) +
  (elements.some(hasBandAtFoot) ? TICKER_BAND_REM : 0)

/**
 * A poll and a wheel both want the middle, so they share it: side by side, or on a phone one over the other. A phone
 * also has no room for a code beside a poll.
 */
export function sideOf(
  kind: string,
  elements: readonly StageElement[],
): 'left' | 'right' | 'above' | undefined {
  const isShown = (wanted: string) => elements.some(({ type }) => type === wanted)
  if (kind === 'poll' && isShown('spin_wheel')) return 'left'
  if (!isShown('poll')) return undefined
  return kind === 'spin_wheel' ? 'right' : kind === 'qr_code' ? 'above' : undefined
}
