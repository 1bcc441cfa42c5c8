import { recordOf } from '@protocol/fields'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { text } from '@/lib/language/text'
import { readCta } from '../records/cta/cta'
import { readWheelSegments } from '../records/wheel/spinWheel'
import { lacksCoins } from './builders/announceBuilders'
import { lacksScores, lacksSegments } from './builders/listBuilders'
import { lacksPrice, mayMisreadPrice, UNKNOWN_CURRENCY } from './lacksPrice'

const EUROS_OR_POUNDS = /[€£]|\d ?(?:euros?|eur|pounds|gbp)\b/i

/** What a host must check before a new element goes on stage, in English; null if it is ready. */
export function whatIsOpen(kind: ElementKind, data: unknown, prompt: string): string | null {
  if (kind === 'checkout' && lacksPrice(data, prompt)) return text('Set a price before it goes on stage.')
  const mayBeWrong =
    kind === 'checkout'
      ? mayMisreadPrice(data, prompt)
      : kind === 'product_showcase' && UNKNOWN_CURRENCY.test(prompt)
  if (mayBeWrong) return text('Check the price before it goes on stage.')
  if (kind === 'auction' && (EUROS_OR_POUNDS.test(prompt) || UNKNOWN_CURRENCY.test(prompt)))
    return text('Auctions run in US dollars. Check the amounts before it goes on stage.')
  // Invented names and scores must not be shown to an audience.
  if (kind === 'leaderboard' && lacksScores(prompt))
    return text('Enter the names and scores before it goes on stage.')
  if (kind === 'spin_wheel' && lacksSegments(prompt))
    return text('Enter what is on the wheel before it goes on stage.')
  if (kind === 'crypto_ticker' && lacksCoins(prompt))
    return text('A ticker shows crypto prices. Choose its coins before it goes on stage.')
  return null
}

/** A new checkout never takes cards at first, even if the host has connected a service. */
const PAID_DIRECTLY = text('Buyers pay you directly. Edit it to choose how else they can pay.')

/** What buyers and winners depend on, in English; null for other elements. */
function describePromise(kind: ElementKind, data: unknown): string | null {
  if (kind === 'checkout') return PAID_DIRECTLY
  const hasCodes = kind === 'spin_wheel' && readWheelSegments(recordOf(data).rewards).some(({ code }) => code)
  return hasCodes
    ? text('A checkout takes a code only once you add it to that checkout’s discount codes.')
    : null
}

/** Whether the audience would press a button that leads nowhere. */
const lacksLink = (kind: ElementKind, data: unknown) =>
  kind === 'cta' &&
  readCta(data).buttons.some(({ text: words, url, enabled }) => enabled !== false && words && !url)

/** What the host hears of an element that is on stage already, in English. */
export const describeShipped = (kind: ElementKind, data: unknown): string =>
  describePromise(kind, data) ??
  (lacksLink(kind, data)
    ? text('Added to the meeting. Edit it to give its button a link.')
    : text('Added to the meeting and saved.'))

/** What the host hears of an element that is in the library now, in English; null where it is complete. */
export const describeDrafted = (kind: ElementKind, data: unknown): string | null =>
  describePromise(kind, data) ??
  (lacksLink(kind, data) ? text('Its button leads nowhere yet. Edit it to add a link.') : null)
