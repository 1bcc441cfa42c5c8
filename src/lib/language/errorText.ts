import { text, type Translate, type TranslationValues } from './translate'

/** What servers and networks say: a text, or a sentence with the values of its placeholders. */
export type RawErrorMessage = string | { text: string; vars?: TranslationValues } | null | undefined

const UNREACHABLE = text('We couldn’t reach the server. Check your connection and try again.')
const TOO_SLOW = text('This is taking longer than it should. Please try again.')
const SIGNED_OUT = text('Your session has ended. Please sign in again.')
const OUR_FAULT = text('Something went wrong on our side. Please try again in a moment.')

/** Whole messages of browsers, proxies and servers that say nothing to a person, and what we say instead. */
const FRIENDLY_SENTENCES: readonly (readonly [pattern: RegExp, sentence: string])[] = [
  [/^(typeerror: )?failed to fetch$/, UNREACHABLE],
  [/^network ?error\b.*/, UNREACHABLE],
  [/^load failed$/, UNREACHABLE],
  [/^(the )?(network connection was lost|internet connection appears to be offline)$/, UNREACHABLE],
  [/^(the )?(request|operation|signal|connection)( has)? timed out$/, TOO_SLOW],
  [/^timeout( of \d+ ?ms)?( exceeded)?$/, TOO_SLOW],
  [/^(unauthori[sz]ed|not authenticated|authentication required|no token provided)$/, SIGNED_OUT],
  [/^(jwt|session)( has)? expired$/, SIGNED_OUT],
  [/^(forbidden|access denied|permission denied)$/, text('You don’t have permission to do this.')],
  [/^not found$/, text('We couldn’t find this. It may have been moved or deleted.')],
  [/^(too many requests|rate limit exceeded)$/, text('Too many attempts. Wait a moment and try again.')],
  [/^(payload|request entity|content) too large$/, text('This is too large to send.')],
  [/^(internal server error|bad gateway|service unavailable|gateway time-?out)$/, OUR_FAULT],
]

/** Messages written for engineers: better no text than one of these. */
const TECHNICAL_NOISE = [
  /^(api error|request failed with( status( code)?)?|http( error)?):? ?\d{3}$/i,
  /^\[object \w+\]$|^(undefined|null|error)$/i,
  /^\s*(<!doctype|<html|\{"|\[\{)/i,
  /^(\w*error: )?(cannot read propert|unexpected (token|end of)|\S+ is not (a function|defined|an object)\b)/i,
  /^(typeerror|syntaxerror|referenceerror|rangeerror|casterror|mongo\w*error|e11000)\b/i,
  /\b(econnrefused|econnreset|enotfound|etimedout|epipe)\b/i,
  /\n\s+at .+:\d+:\d+/,
]

/**
 * The text to show for a raw message: known ones become friendly, other sentences pass through the translator.
 * Empty for nothing and for technical noise; callers then show their own line.
 */
export function translateErrorMessage(t: Translate, message: RawErrorMessage): string {
  if (message && typeof message === 'object') return t(message.text, message.vars)
  const raw = typeof message === 'string' ? message.trim() : ''
  if (!raw) return ''
  const bare = raw.toLowerCase().replace(/[.!]+$/, '')
  const known = FRIENDLY_SENTENCES.find(([pattern]) => pattern.test(bare))
  if (known) return t(known[1])
  return TECHNICAL_NOISE.some((pattern) => pattern.test(raw)) ? '' : t(raw)
}
