import { getIntlLocale } from './language/activeLocale'

/** Prices are decimals in major units (19.99); refunds and payouts are whole numbers in minor units (1999). */

function currencyFormat(currency: string, locale: string): Intl.NumberFormat {
  try {
    return new Intl.NumberFormat(locale, { style: 'currency', currency })
  } catch {
    // Not a currency code: the number is still worth showing.
    return new Intl.NumberFormat(locale, { minimumFractionDigits: 2, maximumFractionDigits: 2 })
  }
}

const decimalsOf = (currency: string): number =>
  currencyFormat(currency, 'en-US').resolvedOptions().maximumFractionDigits ?? 2

/** Rounds, because 19.99 × 100 is 1998.99…; fifteen digits drop that error before a half is judged. */
export const toMinorUnits = (amount: number, currency: string): number =>
  Math.round(Number((amount * 10 ** decimalsOf(currency)).toPrecision(15)))

/** 1999 cents are 19.99. */
export const toMajorUnits = (minor: number, currency: string): number => minor / 10 ** decimalsOf(currency)

/** An amount in major units as money text: "$19.99". */
export const formatMoney = (amount: number, currency = 'USD', locale = getIntlLocale('en-US')): string =>
  currencyFormat(currency, locale).format(amount)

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
 * A typed amount in minor units; null for an empty text, NaN for what is no amount. "." and "," both start the
 * decimals, so "1,250" is refused rather than guessed.
 */
export function parseAmount(typed: string, currency: string): number | null {
  const amount = typed.trim()
  if (!amount) return null
  const digits = decimalsOf(currency)
  const [, whole = '', decimals = ''] = /^(\d{0,12})(?:[.,](\d*))?$/.exec(amount) ?? []
  if (whole + decimals === '' || decimals.length > digits) return NaN
  return Number(whole + decimals.padEnd(digits, '0'))
}

/** The sign of a currency: "$", "€", "CA$". */
export const currencySymbolOf = (currency: string): string =>
  currencyFormat(currency, 'en-US')
    .formatToParts(0)
    .find(({ type }) => type === 'currency')?.value ?? currency
