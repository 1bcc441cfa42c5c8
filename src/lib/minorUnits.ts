/** Prices are decimals in major units (19.99); refunds and payouts are whole numbers in minor units (1999). */

/** How a currency is written in a locale. */
export function currencyFormat(currency: string, locale: string): Intl.NumberFormat {
  try {
    return new Intl.NumberFormat(locale, { style: 'currency', currency })
  } catch {
    // Not a currency code: the number is still worth showing.
    return new Intl.NumberFormat(locale, { minimumFractionDigits: 2, maximumFractionDigits: 2 })
  }
}

/** 2 for dollars, 0 for yen. */
export const decimalsOf = (currency: string): number =>
  currencyFormat(currency, 'en-US').resolvedOptions().maximumFractionDigits ?? 2

/** Rounds, because 19.99 × 100 is 1998.99…; fifteen digits drop that error before a half is judged. */
export const toMinorUnits = (amount: number, currency: string): number =>
  Math.round(Number((amount * 10 ** decimalsOf(currency)).toPrecision(15)))

/** 1999 cents are 19.99. */
export const toMajorUnits = (minor: number, currency: string): number => minor / 10 ** decimalsOf(currency)

/** An amount in minor units as the platform's own pages and letters write it. */
export const formatInEnglish = (minor: number, currency: string): string =>
  currencyFormat(currency, 'en-US').format(toMajorUnits(minor, currency))
