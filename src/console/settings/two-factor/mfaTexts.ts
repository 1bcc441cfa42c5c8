/*
 * Chooses the words for a change of second factors: its title, the notice after success and the
 * explanation of a failed step. Titles and notices come from tables keyed by action, where a flag
 * picks between adding and replacing. Failures are sorted by status and code, and those without
 * wording of their own go to the general describeFailure.
 */
import { numberOrNull } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { refusalIn } from '@/lib/api/ApiError'
import { text, type Translate } from '@/lib/language/translate'
import { UNREADABLE, type MfaAction, type MfaMethods, type MfaProof } from './mfaSettingsApi'

/** For each action: the first text when the method is new, the second when it replaces an active one. */
const TITLES: Record<MfaAction, string[]> = {
  set_sms: [text('Add text-message codes'), text('Change your phone number')],
  set_totp: [text('Set up an authenticator app'), text('Switch authenticator app to a new phone')],
  remove_sms: [text('Remove text-message codes')],
  remove_totp: [text('Remove authenticator app')],
}

const NOTICES: Record<MfaAction, string[]> = {
  set_sms: [
    text('Text-message codes added! We’ll text codes to your phone ending in {last4}.'),
    text('Phone number updated! Sign-in codes will now go to your phone ending in {last4}.'),
  ],
  set_totp: [
    text('Authenticator app added! You can now use it whenever you sign in.'),
    text('Authenticator app switched! Your new phone is ready for sign-in codes.'),
  ],
  remove_sms: [text('Text-message codes removed. You’ll sign in with your authenticator app.')],
  remove_totp: [text('Authenticator app removed. You’ll sign in with text-message codes.')],
}

/**
 * Index -1 is the last text and 0 the first. A list with one entry, as for the removals, gives the
 * same text either way.
 */
const pick = (texts: string[], isReplace: boolean) => texts.at(isReplace ? -1 : 0) ?? ''

/**
 * Whether this is a replacement is read from the current methods, as the change is not finished
 * yet. The removals also receive totp.active, but with one title each it makes no difference.
 */
export const titleOfChange = (action: MfaAction, { sms, totp }: MfaMethods) =>
  pick(TITLES[action], action === 'set_sms' ? sms.active : totp.active)

export const noticeOfChange = (action: MfaAction, replaced: boolean) => pick(NOTICES[action], replaced)

/** A failed step in words; `method` is the one whose code was entered. */
export function describeMfaSettingsError(t: Translate, error: unknown, method?: MfaProof): string {
  const refusal = refusalIn(error)
  if (!refusal) return describeFailure(t, error)
  const { status, code, payload } = refusal
  // An error with a success status stands for an answer that could not be read, so this check
  // comes before the codes.
  if (status < 300) return t(UNREADABLE)
  if (code === 'MFA_CHALLENGE_EXPIRED') return t('This change has expired. Please start again.')
  // A bare 429 counts as too many tries. One that carries some other code goes on to the checks
  // below.
  if (code === 'MFA_RATE_LIMITED' || (status === 429 && !code))
    return t('Too many tries. Please wait a little while.')
  if (code !== 'MFA_CODE_INVALID') return describeFailure(t, error)
  const wrong =
    method === 'totp'
      ? t('That code is not right. Enter the one that your app shows now.')
      : t('That code is not right. Enter the one from the newest text.')
  const count = numberOrNull(payload.attemptsRemaining)
  // The count is added only when the server sent a number; zero is a number too, so it is still
  // shown.
  return count === null ? wrong : `${wrong} ${t('Tries left: {count}.', { count })}`
}
