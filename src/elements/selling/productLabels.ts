import { text, type Translate } from '@/lib/language/translate'
import { currencySymbolOf } from '@/lib/money'
import { CURRENCIES, type RecurringInterval } from '../records/selling/commerce'

export const PRODUCT_TYPE_OPTIONS = [
  { value: 'digital', label: text('Digital') },
  { value: 'physical', label: text('Physical') },
  { value: 'service', label: text('Service') },
  { value: 'event', label: text('Event') },
]

export const INTERVAL_OPTIONS = [
  { value: 'monthly', label: text('Monthly') },
  { value: 'yearly', label: text('Yearly') },
] as const

const PRICES_BY_INTERVAL = { monthly: text('{price} / month'), yearly: text('{price} / year') }

/** A price with how often it is paid: "$19.00 / month". */
export const priceText = (t: Translate, price: string, interval?: RecurringInterval): string =>
  interval ? t(PRICES_BY_INTERVAL[interval], { price }) : price

/** The labels need no translation. */
export const CURRENCY_OPTIONS = CURRENCIES.map((value: string) => ({
  value,
  label: `${value} (${currencySymbolOf(value)})`,
}))
