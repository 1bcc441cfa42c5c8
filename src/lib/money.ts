import { getIntlLocale } from './language/activeLocale'
import { currencyFormat, decimalsOf, toMajorUnits } from './minorUnits'

export { toMinorUnits } from './minorUnits'

/** An amount in major units as money text: "$19.99". */
export const formatMoney = (amount: number, currency = 'USD', locale = getIntlLocale('en-US')): string =>
  currencyFormat(currency, locale).format(amount)

/** Amounts that cannot be added up, each in its own currency: "$19.99 + €120.00". Empty for none. */
export const formatMoneyByCurrency = (amounts: Readonly<Record<string, number>> = {}): string =>
  Object.entries(amounts)
    .map(([currency, amount]) => formatMoney(amount, currency))
    .join(' + ')

/** An amount in minor units as money text. */
export const formatMinorAmount = (minor: number, currency = 'USD', locale?: string): string =>
  formatMoney(toMajorUnits(minor, currency), currency, locale)

/** An amount in minor units as an amount field holds it: no sign, no grouping. */
export function formatAmountForInput(
  minor: number,
  currency: string,
  locale = getIntlLocale('en-US'),
): string {
  const digits = decimalsOf(currency)
  const options = { useGrouping: false, minimumFractionDigits: digits, maximumFractionDigits: digits }
  return toMajorUnits(minor, currency).toLocaleString(locale, options)
}

/**
 * A typed amount in minor units; null for an empty text, NaN if it is not an amount. "." and ","
 * both start the decimals, so "1,250" is refused rather than guessed.
 */
export function parseAmount(typed: string, currency: string): number | null {
  const amount = typed.trim()
  if (!amount) return null
  const digits = decimalsOf(currency)
  const [, whole = '', decimals = ''] = /^(\d{0,12})(?:[.,](\d*))?$/.exec(amount) ?? []
  if (whole + decimals === '' || decimals.length > digits) return NaN
  return Number(whole + decimals.padEnd(digits, '0'))
}

/**
 * A typed number with decimals, for percents and rewards, which have no currency. NaN if it is not
 * a number, and for "1,250", which some people write for more than a thousand. Use a text field for
 * it: in a number field, many browsers drop the comma of "7,5".
 */
export function parseDecimal(typed: string, digits = 2): number {
  const [number = '', decimals = ''] = /^[+-]?(?:\d{1,12}(?:[.,](\d*))?|[.,](\d+))$/.exec(typed.trim()) ?? []
  const isUnclear = decimals.length > digits || (decimals.length === 3 && number.includes(','))
  return isUnclear || !number ? NaN : Number(number.replace(',', '.'))
}

/**
 * A number with marks between its thousands. Prices have no three decimals, so "1,250" and "1.250"
 * both mean more than a thousand.
 */
const GROUPED = /^[1-9]\d{0,2}([.,'’\s])\d{3}(?:\1\d{3})*(?:(?!\1)[.,]\d*)?$/

/** The figure between signs and names of currencies: "€ 19", "$.50", "kr. 100", "19,-". */
const FIGURE = /^(?:[^\d.,-]*\p{L}\.\s*|[^\d.,-]*)([\d.,][\d.,'’\s]*)\D*$/u
const LONGEST_PRICE = 40

/** "5k", "1.5 mil" and "2 Mio.", whose word multiplies the number. */
const MULTIPLIED =
  /\d[.\s]*(?:k|m|bn?|mil|mill?(?:e|es|ion|ión|iones|ões|hão|hões)|m(?:io|ln|rd|i)|tsd|tys|tausend|thousand)(?!\p{L})/iu

/**
 * A typed price or bid in major units, whichever mark separates its thousands; null for an empty
 * text, NaN if it is not an amount.
 */
export function parsePrice(typed: string, currency: string): number | null {
  const text = typed.trim().slice(0, LONGEST_PRICE)
  if (MULTIPLIED.test(text)) return NaN
  const price = (FIGURE.exec(text)?.[1] ?? text).trim()
  const mark = decimalsOf(currency) < 3 ? GROUPED.exec(price)?.[1] : undefined
  const minor = parseAmount(mark ? price.replaceAll(mark, '') : price, currency)
  return minor === null ? null : toMajorUnits(minor, currency)
}

/** The sign of a currency: "$", "€", "CA$". */
export const currencySymbolOf = (currency: string): string =>
  currencyFormat(currency, 'en-US')
    .formatToParts(0)
    .find(({ type }) => type === 'currency')?.value ?? currency
