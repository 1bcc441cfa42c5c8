import { getIntlLocale } from '../language/activeLocale'
import { dateFormatOf } from './dateFormatOf'

const MOMENT = { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' } as const

/** "Dec 26, 10:53 PM", in the order and by the clock of the interface's language; empty for what is no date. */
export function formatMoment(value: unknown): string {
  const isDateLike = typeof value === 'string' || typeof value === 'number' || value instanceof Date
  const date = new Date(isDateLike ? value : NaN)
  return Number.isNaN(date.getTime()) ? '' : dateFormatOf(getIntlLocale('en-US'), MOMENT).format(date)
}
