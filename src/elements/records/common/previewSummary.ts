/*
 * Reduces an element's stored data to the few texts, colors and backgrounds that a library card
 * draws. The entry point resolves the type's alias, finds that kind's function in one lookup table
 * and hands it the data as a record plus the element's own name. Those functions mostly list
 * candidate fields in order of preference and end with a translated default, so a half-filled
 * element still gets a card. The short relative time is a separate helper that no summary here
 * uses; unless given a time, it reads the server's clock.
 */
import { firstField, isRecord, listOf, numberOf, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { formatDayTime, formatMinuteClock, formatNumericDay } from '@/lib/time/formats'
import { serverNow } from '@/lib/time/serverNow'
import { normalizeProductShowcase } from '../showcase/productShowcase'
import { formatProductPrice, getPrimaryProductImage } from '../showcase/showcaseProduct'
import { cssUrl, resolveElementTypeAlias } from './elementRecord'

/** What a library's card draws for an element; which fields it has depends on the kind. */
export interface ElementPreviewSummary {
  title?: string
  sub?: string
  color?: string
  options?: string[]
  label?: string
  time?: string
  price?: string
  /** A CSS background. */
  image?: string
  /** Symbol, value and change. */
  coins?: { s: string; v: string; d: string }[]
  rows?: [place: string, handle: string, score: string][]
}

/** Any field of an element as the text that a preview shows. */
function toPreviewText(value: unknown): string {
  // Zero and false become "0" and "false", which are not empty, so they count as present wherever
  // candidates are compared.
  if (typeof value === 'number' || typeof value === 'boolean') return String(value)
  if (!isRecord(value)) return textOf(value)
  // The first field that is a string wins even when empty: `{ text: '', label: 'A' }` gives no
  // text. A number inside the record is passed over.
  return textOf([value.text, value.value, value.label].find((field) => typeof field === 'string'))
}

/** The symbol of a ticker's coin; null for an empty entry. */
function toTickerSymbol(entry: unknown): string | null {
  if (!entry) return null
  return isRecord(entry) ? firstText(entry.symbol, entry.s, entry.coin) : toPreviewText(entry)
}

/** "MM:SS"; ten minutes for a timer that names no length. */
const formatMinutesSeconds = (seconds: unknown): string =>
  formatMinuteClock(Math.floor(numberOf(seconds)) || 600).padStart(5, '0')

/** How long ago, in a few letters: "just now", "5m", "3h", "yesterday", "4d", then the date. */
export function formatRelativeShort(
  moment: Date | number | string | null | undefined,
  now = serverNow(),
): string {
  // With `||`, an empty string and the number 0 also count as now, not only null and undefined.
  const date = new Date(moment || now)
  if (Number.isNaN(date.getTime())) return ''
  // Each unit is rounded from the already rounded smaller one: 90 seconds give "2m", and 3570
  // seconds round to 60 minutes and so give "1h".
  const seconds = Math.round((now - date.getTime()) / 1000)
  const minutes = Math.round(seconds / 60)
  const hours = Math.round(minutes / 60)
  const days = Math.round(hours / 24)
  // A moment in the future has negative seconds and ends here too.
  if (seconds < 60) return text('just now')
  if (minutes < 60) return `${minutes}m`
  if (hours < 24) return `${hours}h`
  // Covers 24 to 35 rounded hours, whatever the calendar says; 36 hours round to two days and give
  // "2d".
  if (days === 1) return text('yesterday')
  return days < 7 ? `${days}d` : formatNumericDay(date)
}

const firstText = (...values: unknown[]) => values.map(toPreviewText).find(Boolean) ?? ''
/**
 * Blank entries go before the cut, so they don't use up one of the four places.
 */
const firstFour = (entries: readonly unknown[]) => entries.map(toPreviewText).filter(Boolean).slice(0, 4)
const cover = (address: string) => `${cssUrl(address)} center/cover`

function summarizeWheel(data: AnyRecord, name: string): ElementPreviewSummary {
  const segments = listOf(
    firstField(data, data.outcomeMode === 'entries' ? 'entries' : 'rewards', 'segments'),
  )
  return {
    title: firstText(data.title, name, text('Spin to win')),
    sub: firstText(data.subtitle, text('Animated winner picker')),
    options: firstFour(segments.map((segment) => firstField(recordOf(segment), 'label', 'name'))),
  }
}

function summarizeShowcase(data: AnyRecord, name: string): ElementPreviewSummary {
  // Without products `product` is undefined, hence the optional chaining below.
  const [product] = normalizeProductShowcase(data).products
  const picture = getPrimaryProductImage(product)?.url
  return {
    title: firstText(product?.name, data.name, name, text('Product')),
    sub: firstText(product?.shortDescription, product?.description, text('Buy now')),
    price: formatProductPrice(product) || '$-',
    image: picture ? cover(picture) : 'linear-gradient(135deg,#1e0049,#001233)',
  }
}

function summarizeFile(data: AnyRecord, name: string): ElementPreviewSummary {
  const address = firstText(data.imageUrl, data.file_url, data.fileUrl, data.url)
  // The ending counts only at the end of the address or before a query or fragment: "a.pdf?x=1"
  // matches, "a.pdfx" does not.
  const isPdf = !!data.isPdf || /\.pdf($|[?#])/i.test(address)
  return {
    title: firstText(name, data.fileName, text('Image')),
    sub: isPdf ? text('PDF file') : text('Image overlay'),
    image: address && !isPdf ? cover(address) : '',
  }
}

/** A timer that counts up, or down to a date, has no length to show. */
function summarizeTimer(data: AnyRecord): ElementPreviewSummary {
  const { timer_type: type } = data
  const usualLabel = type === 'countup' ? text('Count-Up Timer') : text('Starts in')
  const label = firstText(data.labelText, data.label, usualLabel)
  // Stored in seconds, while dates here count milliseconds.
  const target = numberOf(data.targetTimestamp) * 1000
  if (type === 'countup') return { label, time: '00:00' }
  // A dated countdown without a target falls through and shows a length instead.
  if (type === 'countdown_datetime' && target > 0) return { label, time: formatDayTime(target) }
  const seconds = firstField(data, 'durationSeconds', 'duration')
  // Minutes count only when no length in seconds is found: 1.5 minutes become 90 seconds.
  return { label, time: formatMinutesSeconds(seconds ?? Math.round(numberOf(data.durationMinutes) * 60)) }
}

const SUMMARIES: Readonly<Record<string, (data: AnyRecord, name: string) => ElementPreviewSummary>> = {
  cta: (data, name) => ({
    title: firstText(data.headline, name, text('LIMITED OFFER')).slice(0, 40).toUpperCase(),
    sub: firstText(data.tagline, text('Act now')),
    color: firstText(data.accentColor, data.backgroundColor, '#6a1fbf'),
  }),
  poll: (data, name) => ({
    title: firstText(data.question, name, text('Quick poll')),
    options: firstFour(listOf(data.options)),
  }),
  spin_wheel: summarizeWheel,
  timer: summarizeTimer,
  talking_point: (data, name) => ({
    title: text('Up next'),
    sub: firstText(data.text, data.headline, name, text('Next talking point')),
  }),
  qr_code: (data, name) => ({
    title: firstText(data.label, name, text('Scan me')),
    sub: firstText(data.url, data.qrUrl, text('Scannable stream link')),
    color: firstText(data.qrColor, '#00c853'),
  }),
  product_showcase: summarizeShowcase,
  // The three default coins apply only when `symbols` is undefined; an empty list shows no coins.
  // Value and change are fixed texts, not prices.
  crypto_ticker: ({ symbols = ['BTC', 'ETH', 'SOL'] }) => ({
    coins: firstFour(listOf(symbols).map(toTickerSymbol))
      .slice(0, 3)
      .map((s) => ({ s, v: '—', d: '+0.0%' })),
  }),
  // Only the title comes from the data; the rows are the same for every leaderboard.
  leaderboard: (data) => ({
    title: firstText(data.title, text('Top')),
    rows: [
      ['1', '@maya', '420'],
      ['2', '@jonk', '318'],
      ['3', '@ana', '289'],
    ],
  }),
  lead_capture: (data, name) => ({
    title: firstText(data.headline, name, text('Sign up')),
    sub: firstText(data.subheadline, text('Drop your email')),
  }),
  image: summarizeFile,
  sound_effect: (data, name) => ({
    title: firstText(name, data.name, text('Sound effect')),
    sub: firstText(data.description, text('One-shot trigger sound')),
  }),
}

/** What a library's card shows of an element. Texts that stand in for missing ones are English sentences. */
export function getElementPreviewSummary(
  type: unknown,
  element?: { name?: string; data?: unknown } | null,
): ElementPreviewSummary {
  const kind = resolveElementTypeAlias(type)
  const name = element?.name ?? ''
  // The own-key check keeps a type such as "constructor" from finding a function inherited from
  // Object.prototype.
  const summarize = Object.hasOwn(SUMMARIES, kind) ? SUMMARIES[kind] : undefined
  return summarize?.(recordOf(element?.data), name) ?? { title: name || text('Element'), sub: '' }
}
