/*
 * Turns a request's status into translated text for the status box and the closing view. Open
 * states have their own sentences, with dates where they are known, and the remaining ones are
 * looked up among the endings.
 */
import type { Translate } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import { RECOVERY_ENDINGS } from '../../doorTexts'
import type { MfaRecoveryStatus } from '../challenge/recovery'
import { formatRecoveryDate } from './formatRecoveryDate'

/** Where a recovery request stands, in a sentence or two. */
export function describeRecoveryStatus(status: MfaRecoveryStatus, t: Translate, locale: string): string {
  const { state, waitUntil, expiresAt } = status
  const date = formatRecoveryDate(expiresAt, locale)
  // Drops empty parts, so a request without an expiry date gets just its first sentence, with no
  // stray space.
  const join = (...sentences: string[]) => sentences.filter(Boolean).join(' ')
  switch (state) {
    case 'requested':
      return join(
        t('Waiting for you to confirm. Open the email we sent and press Confirm.'),
        date && t("The request expires {date} if it isn't confirmed.", { date }),
      )
    case 'waiting':
      // Compared with server time, and strictly: at the very moment of waitUntil the wait counts
      // as over, as it does when no time is given.
      return waitUntil !== null && waitUntil > serverNow()
        ? t('Confirmed. There is a waiting period until {date}, then a review.', {
            date: formatRecoveryDate(waitUntil, locale),
          })
        : t('Confirmed. The waiting period is over and the request is waiting for review.')
    case 'approved':
      return join(
        t('Approved. Press Continue to add your new phone.'),
        date && t('Finish before {date}.', { date }),
      )
    case 'completing':
      return t(
        'A phone check for this request is in progress. If it was interrupted, check again in a few minutes.',
      )
    default:
      return t(RECOVERY_ENDINGS[state])
  }
}
