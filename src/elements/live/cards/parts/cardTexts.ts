import { numberOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { formatElapsedClock } from '@/lib/time/formats'

export const SAMPLE_ADDRESS = 'name@example.com'

/** Optional lines are drawn only when they hold more than white space. */
export const hasText = (value: string | null | undefined): boolean => Boolean(value?.trim())

/** The time that is left as a clock, rounded up to whole seconds. */
export const formatCountdown = (ms: number): string => formatElapsedClock(Math.ceil(ms / 1000))

/** The time that is left of a countdown. It starts once the element is live. */
export const countdownLeftMs = (minutes: number, startedAt: number | undefined, now: number): number =>
  Math.max(0, minutes * 60_000 - Math.max(0, now - (startedAt ?? now)))

/** "$49", "€49.50". Anything but a currency code counts as US dollars. */
export function formatPrice(amount: unknown, currency: string): string {
  const value = numberOf(amount)
  const decimals = Number.isInteger(value) ? 0 : 2
  return value.toLocaleString('en-US', {
    style: 'currency',
    currency: /^[A-Z]{3}$/.test(currency) ? currency : 'USD',
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
  })
}

/** The sentence under the address field; empty when all is well. */
export function leadEmailProblem(typed: string, required: boolean): string {
  if (!hasText(typed)) return required ? text('Enter your email to sign up.') : ''
  const isAddress = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/.test(typed.trim())
  return isAddress ? '' : text('Enter a full email address, like name@example.com.')
}
