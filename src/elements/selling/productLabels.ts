import { text } from '@/lib/language/translate'
import { currencySymbolOf } from '@/lib/money'
import { CURRENCIES } from '../records/selling/commerce'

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

/** The labels need no translation. */
export const CURRENCY_OPTIONS = CURRENCIES.map((value: string) => ({
  value,
  label: `${value} (${currencySymbolOf(value)})`,
}))
