import { numberOf } from '@protocol/fields'
import { text } from '@/lib/language/text'

export const SAMPLE_ADDRESS = 'name@example.com'

/** Optional lines are drawn only when they hold more than white space. */
export const hasText = (value: string | null | undefined): boolean => Boolean(value?.trim())

/** "MM:SS", with hours in front from one hour up. A second that has begun counts whole. */
export function formatCountdown(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000))
  const hours = Math.floor(seconds / 3600)
  const clock = [Math.floor(seconds / 60) % 60, seconds % 60].map((part) => String(part).padStart(2, '0'))
  return (hours > 0 ? [hours, ...clock] : clock).join(':')
}

/** What is left of a countdown. Before the element is live it stands still. */
export const countdownLeftMs = (minutes: number, startedAt: number | undefined, now: number): number =>
  Math.max(0, minutes * 60_000 - Math.max(0, now - (startedAt ?? now)))

/** "$49", "€49.50". What is no currency code counts as US dollars. */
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
