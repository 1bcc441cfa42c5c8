import { firstField, textOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { readTimer, readTimerPosition } from '../records/timer/timer'
import type { StageView } from './ElementStage'

const DECK_BAR_REM = 5
export const TICKER_BAND_REM = 2.75

/** The edge along which a ticker's band runs; undefined for other elements. */
function bandEdgeOf({ type, data }: StageElement): 'top' | 'bottom' | undefined {
  const style = textOf(firstField(data, 'display_style', 'displayStyle', 'style'))
  if (type !== 'crypto_ticker' || style === 'grid' || style === 'list') return undefined
  return textOf(firstField(data, 'position', 'placement')) === 'top' ? 'top' : 'bottom'
}

const hasBandAtFoot = (element: StageElement) => bandEdgeOf(element) === 'bottom'

/** In rem, what bands take of the stage's top and foot. */
export const bandsOf = (elements: readonly StageElement[]) => ({
  top: elements.some((element) => bandEdgeOf(element) === 'top') ? TICKER_BAND_REM : 0,
  foot: elements.some(hasBandAtFoot) ? TICKER_BAND_REM : 0,
})

const isDeck = ({ type }: StageElement) => type === 'presentation'

/** In rem, what a deck's bar and a band take at the stage's foot below an element of this kind. */
export function footUnder(kind: string, elements: readonly StageElement[], view: StageView): number {
  // The band itself is the lowest: even decks end above it.
  if (elements.some((element) => element.type === kind && hasBandAtFoot(element))) return 0
  return (view === 'host' && elements.some(isDeck) ? DECK_BAR_REM : 0) + bandsOf(elements).foot
}

/** The same for the designed cards. Guests have a smaller bar under a deck, and the recorder none. */
export const footUnderCards = (elements: readonly StageElement[], view: StageView): number =>
  (view !== 'recorder' && elements.some(isDeck) ? 4 : 0) + bandsOf(elements).foot

/** The layer of all designed cards, which takes one place among the classic ones. */
export const DESIGNED_CARDS = 'designed'

/**
 * The cards that want the middle of a stage or a whole side of it, and how much each gets beside the others. They
 * stand in this order from left to right, on an upright phone from top to bottom: what people fill in is at the thumb.
 */
const LARGE_CARDS: Record<string, number> = {
  leaderboard: 5,
  spin_wheel: 7,
  [DESIGNED_CARDS]: 6,
  cta: 5,
  poll: 5,
  product_showcase: 5,
  auction: 5,
  checkout: 5,
}

/** Cards that a contract would cover by half. They stand in front of it or are hidden. */
export const isLargeCard = (kind: string) =>
  kind in LARGE_CARDS || kind === 'lead_capture' || kind === 'contract'

/** An upright phone has no free corner beside a card, and a checkout is taller than the others. */
const ON_UPRIGHT_PHONES: Record<string, number> = { qr_code: 4, ...LARGE_CARDS, poll: 7, checkout: 8 }

/** These stand at the right, where a timer usually is too. */
const RIGHT_HAND = ['checkout', 'auction', 'product_showcase']

/** In rem, the height of a timer with its margins. */
const TIMER_HEIGHTS: Record<string, number> = { small: 3.5, medium: 4.75, large: 7.75 }
const TIMER_LABEL_REM = 2
/** The height of the button to which an element is closed, with its margins. */
const BUTTON_REM = 4.5

/** What an element leaves to others of the stage. */
export interface SharedPlace {
  /** The percentages before and after it: left and right, on an upright phone above and below. */
  before: number
  after: number
  /** In rem, what a timer takes of the top and of the bottom. */
  top: number
  bottom: number
}

interface StageShape {
  hasDesignedCards: boolean
  isUpright: boolean
  /** The ids of elements that are closed to a button. On a phone, it stands under the other cards. */
  folded?: readonly string[]
  /** Slides, a document or the only speaker stand at the left of a card without neighbors. */
  leavesLeftSide?: boolean
}

/** The percentage of a narrow stage that a card leaves to slides. */
const SLIDES_SHARE = 51

function shareOf(kind: string, shown: readonly string[], isUpright: boolean) {
  const weights = isUpright && shown.some((other) => other in LARGE_CARDS) ? ON_UPRIGHT_PHONES : LARGE_CARDS
  const sharing = Object.keys(weights).filter((other) => shown.includes(other))
  const at = sharing.indexOf(kind)
  if (at < 0) return { before: 0, after: 0 }
  const sum = (kinds: readonly string[]) => kinds.reduce((total, other) => total + (weights[other] ?? 0), 0)
  const percent = (kinds: readonly string[]) => Math.round((100 * sum(kinds)) / sum(sharing))
  return { before: percent(sharing.slice(0, at)), after: percent(sharing.slice(at + 1)) }
}

/** Keeps large cards off a timer: on an upright phone always, and talking points, too; else only on the timer's side. */
function roomForTimer(kind: string, elements: readonly StageElement[], isAt: (side?: string) => boolean) {
  const element = elements.find(({ type }) => type === 'timer')
  if (!element || !(kind in LARGE_CARDS || kind === 'talking_point')) return { top: 0, bottom: 0 }
  const timer = readTimer(element.data)
  const [edge, side] = readTimerPosition(element.data._timerPosition ?? timer.position).split('_')
  const label = timer.showLabel && timer.labelText ? TIMER_LABEL_REM : 0
  const height = isAt(side) ? (TIMER_HEIGHTS[timer.size] ?? 0) + label : 0
  return { top: edge === 'top' ? height : 0, bottom: edge === 'bottom' ? height : 0 }
}

/** A large card's part of the stage; null for small cards, and for one that has all of it. */
export function placeOf(
  kind: string,
  elements: readonly StageElement[],
  { hasDesignedCards, isUpright, folded = [], leavesLeftSide }: StageShape,
): SharedPlace | null {
  const open = isUpright ? elements.filter(({ id }) => !folded.includes(id)) : elements
  const shown = [...open.map(({ type }) => type), ...(hasDesignedCards ? [DESIGNED_CARDS] : [])]
  const hasButtonBelow = open.length < elements.length && shown.includes(kind) && kind in ON_UPRIGHT_PHONES
  const usual = shareOf(kind, shown, isUpright)
  const isSingle = kind in LARGE_CARDS && kind !== DESIGNED_CARDS && !usual.before && !usual.after
  const share = leavesLeftSide && isSingle ? { before: SLIDES_SHARE, after: 0 } : usual
  const isFirst = share.before === 0
  const isLast = share.after === 0
  function isAt(side?: string) {
    if (isUpright) return true
    if (side !== 'right') return isFirst && !isLast
    return isFirst ? RIGHT_HAND.includes(kind) : isLast
  }
  const { top, bottom } = roomForTimer(kind, elements, isAt)
  const place = { ...share, top, bottom: bottom + (hasButtonBelow ? BUTTON_REM : 0) }
  return Object.values(place).some((room) => room > 0) ? place : null
}
