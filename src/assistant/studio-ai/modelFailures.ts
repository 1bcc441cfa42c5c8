/*
 * Turns a caught model error into a sentence that a user can read. Both exported functions join
 * the error's status and message into one string, look for the first rule whose pattern fits it,
 * and use a general text when none does. The order within a rule table therefore decides when
 * several patterns would fit.
 */
import { statusOf } from '@/lib/api/ApiError'
import { text } from '@/lib/language/text'

export const SUMMARY_SIGNED_OUT = text(
  'Summary is unavailable until this session is signed in again. Refresh and try once more.',
)

const ROOM_ASSISTANT_FAILURES: readonly [RegExp, string][] = [
  [
    /401|403|unauthorized|forbidden/i,
    text(
      'The assistant needs a valid signed-in session right now. Please refresh this page and sign in again.',
    ),
  ],
  [
    /network error|unable to reach the server/i,
    text('The assistant could not reach the server. Please check your connection and try again.'),
  ],
  [/too long to respond/i, text('The assistant took too long to respond. Please try a shorter question.')],
  [
    /service not configured|api key|gemini/i,
    text('The assistant service is not configured yet for this environment.'),
  ],
]

/**
 * The word boundaries keep a number such as 1401 from counting as a 401. "Too long to respond" is
 * a timeout and not an oversized chat, so the lookahead lets it fall through to the general text.
 */
const SUMMARY_FAILURES: readonly [RegExp, string][] = [
  [/\b40[13]\b|unauthorized|forbidden/i, SUMMARY_SIGNED_OUT],
  [
    /network error|unable to reach the server|failed to fetch|load failed/i,
    text('Summary could not reach the server. Please check your connection and try again.'),
  ],
  [
    /^413 |too long(?! to respond)|max length|payload too large/i,
    text('This conversation is too long to summarize in one request. Please try again.'),
  ],
]

/**
 * Anything thrown that is not an Error gives an empty message, so its status alone is left to
 * match.
 */
const messageOf = (error: unknown) => (error instanceof Error ? error.message : '')

/** The first rule that fits the error's status and message. */
function findFailure(rules: typeof SUMMARY_FAILURES, error: unknown): string | undefined {
  // The status leads and a space always follows it, so a 413 with no message reads "413 " and
  // still fits /^413 /.
  const said = `${statusOf(error)} ${messageOf(error)}`
  return rules.find(([pattern]) => pattern.test(said))?.[1]
}

export function roomAssistantErrorText(error: unknown): string {
  // A message such as "Input too long" is shown in its own words, but only when no rule fits. "Too
  // long to respond" has a rule and gets that text instead.
  const otherwise = /too long/i.test(messageOf(error))
    ? messageOf(error)
    : text(
        'Sorry, the assistant is unavailable right now. Please try again in a moment or ask the host directly.',
      )
  return findFailure(ROOM_ASSISTANT_FAILURES, error) ?? otherwise
}

export const chatSummaryErrorText = (error: unknown): string =>
  findFailure(SUMMARY_FAILURES, error) ?? text('Failed to generate summary. Please try again.')
