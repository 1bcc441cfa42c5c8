/*
 * Turns a failed join-link request into words for the host. Both message functions first pass the
 * unknown error through the same reader, then test its fields from specific to general, so the
 * first match wins. Copying a link also reports whether a retry is pointless; emailing one returns
 * only a sentence.
 */
import { numberOf, recordOf, textOf } from '@protocol/fields'
import { text, type Translate } from '@/lib/language/translate'

/**
 * Sentences are stored untranslated, because {who} is filled in only when a message is built.
 */
const REFUSALS: ReadonlyMap<string, string> = new Map([
  [
    'registrant_not_approved',
    text("{who} isn't approved for this webinar, so there's no join link to share."),
  ],
  [
    'registrant_link_unavailable',
    text("We can't make a working join link for {who}. Ask them to register again so they get a fresh one."),
  ],
  [
    'registrant_not_found',
    text("{who} is no longer on this webinar's registrant list, so there's no join link to share."),
  ],
])

const OFFLINE = text('You appear to be offline. Reconnect to the internet, then try again.')

/** What matters of a failed request about a join link. */
export function readLinkFailure(error: unknown) {
  const { code, status, retryAfter, isNetworkError } = recordOf(error)
  // Seconds are rounded up so nobody retries too early: 12.3 gives 13, while 0 or NaN falls back
  // to 60.
  return {
    code: textOf(code),
    status: numberOf(status),
    message: error instanceof Error ? error.message : '',
    seconds: Math.ceil(numberOf(retryAfter)) || 60,
    isRefusal: REFUSALS.has(textOf(code)),
    isNetworkError: isNetworkError === true,
    isOffline: isNetworkError === true && navigator.onLine === false,
  }
}

/** Why there is no link, and whether trying again is of no use. */
export function joinLinkErrorMessage(t: Translate, error: unknown, who: string) {
  const { code, status, message, seconds, isOffline } = readLinkFailure(error)
  const final = (sentence: string) => ({ message: t(sentence, { who }), isFinal: true })
  const passing = (sentence: string) => ({ message: t(sentence, { who, seconds }), isFinal: false })
  const refusal = REFUSALS.get(code)
  // Comes before the status checks, so a known code sent with a 403 still gets its own sentence.
  if (refusal) return final(refusal)
  if (status === 401) return final(text('Your sign-in expired. Sign in again to copy this join link.'))
  if (status === 403) return final(text("You don't have permission to copy join links for this webinar."))
  if (status === 429) return passing(text('Too many links were asked for. Try again in {seconds} seconds.'))
  if (isOffline) return passing(OFFLINE)
  // Only 4xx answers show their own message; that of a 500 is dropped for the general sentence
  // below.
  if (status >= 400 && status < 500 && message) return passing(message)
  return passing(
    text("Couldn't load {who}'s join link right now. Wait a moment and try again, or refresh the page."),
  )
}

/** Why the mail with the link did not go out, or may not have. */
export function joinLinkEmailErrorMessage(t: Translate, error: unknown): string {
  const { status, message, seconds, isOffline, isNetworkError } = readLinkFailure(error)
  if (status === 401) return t('Your sign-in expired. Sign in again to email this join link.')
  if (status === 403) return t("You don't have permission to email join links for this webinar.")
  if (status === 429) return t('Too many emails were sent. Try again in {seconds} seconds.', { seconds })
  if (isOffline) return t(OFFLINE)
  // Must follow the offline check, since being offline also counts as a network error. The mail
  // may have gone out, so an immediate retry could send it twice.
  if (isNetworkError)
    return t("Couldn't confirm whether the email went out. Wait a moment before trying again.")
  if (status >= 500) return t("Couldn't send the email right now. Wait a moment and try again.")
  return message ? t(message) : t("The email didn't go. Try again.")
}
