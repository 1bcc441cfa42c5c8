import type { Translate } from '@/lib/language/translate'

/** The sentence for somebody who tried too many passwords; null when the answer says something else. */
export function formatSignInRateLimit(answer: Record<string, unknown>, t: Translate): string | null {
  const seconds = Number(answer.retryAfterSeconds)
  if (answer.code !== 'SIGN_IN_RATE_LIMITED' || !(seconds > 0)) return null
  const count = Math.ceil(seconds / 60)
  const wait = count === 1 ? t('Try again in 1 minute.') : t('Try again in {count} minutes.', { count })
  return `${t('Too many incorrect sign-in attempts from this connection.')} ${wait}`
}
