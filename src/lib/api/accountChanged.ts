import { text } from '@/lib/language/translate'

/** How the page itself refuses a write after another tab switched accounts. The status keeps callers from retrying. */
export const ACCOUNT_CHANGED = {
  status: 409,
  code: 'ACCOUNT_CHANGED',
  message: text('Your account changed. Refresh the page, then retry.'),
} as const
