/*
 * Turns the kind of an alert into translated text, where a rate limit gets two further sentences
 * and the others a single fixed text.
 */
import type { Translate } from '@/lib/language/translate'
import { CODE_TEXTS } from '../../doorTexts'
import type { PhoneAlert } from './PhoneCheck'

/**
 * The satisfies check stops the build when a PhoneAlert has no text here, so a new kind needs its
 * entry first.
 */
const ALERTS = {
  rateLimited: CODE_TEXTS.textLimit,
  tooEarly: CODE_TEXTS.resendNotReady,
  sendUnconfirmed: CODE_TEXTS.sendUnconfirmed,
  resendUnconfirmed: CODE_TEXTS.resendUnconfirmed,
  sendFailed: CODE_TEXTS.sendFailed,
  verifyFailed: CODE_TEXTS.verifyFailed,
  verifyRateLimited: CODE_TEXTS.tooManyTries,
} as const satisfies Record<PhoneAlert, string>

/** What an alert says. After a rate limit it also says what waiting changes, and what doesn't help. */
export function describePhoneAlert(alert: PhoneAlert, hasWaitEnded: boolean, t: Translate): string {
  // From here on only the rate limit is left, and hasWaitEnded picks the middle sentence.
  if (alert !== 'rateLimited') return t(ALERTS[alert])
  const wait = hasWaitEnded
    ? t('The wait has ended. Try again, or start a fresh verification if this one has expired.')
    : t('Please wait before trying again. If this verification expires, start a fresh one after the wait.')
  const warning = t('Starting a fresh verification or changing numbers does not reset this limit.')
  return [t(ALERTS.rateLimited), wait, warning].join(' ')
}
