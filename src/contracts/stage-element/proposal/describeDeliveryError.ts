/*
 * Turns a failed delivery into one sentence for a person. Being offline is checked first, then a
 * status of 500 or more gives the fallback, and otherwise the error's own text is used if it is
 * short and does not look technical.
 */
import { recordOf, textOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'

const LONGEST_SHOWN = 200

/**
 * Joining the sources drops their flags, so only the final i counts. It also lets the pattern for
 * codes match lower case, such as not_found.
 */
const TECHNICAL_ERROR_PATTERN = new RegExp(
  [
    /network ?error|failed to fetch|load failed|timeout of \d+ms|timed out|request failed with status code/,
    /socket hang up|\bECONN[A-Z]+\b|\bERR_[A-Z_]+\b|xhr poll error|websocket error|AgoraRTCError/,
    /\b[A-Z][A-Z0-9]+(?:_[A-Z0-9]+)+\b|^(?:Type|Reference|Syntax|Range)Error\b|\n\s*at /,
    /unexpected token|is not a function|cannot read propert|undefined|null/,
    /\bE11000\b|duplicate key|mongo|cast to \w+ failed|validation failed|internal server error/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'i',
)

/** What to tell a person about a failed delivery: the server's sentence where it is one for people, else the fallback. */
export function describeDeliveryError(error: unknown, fallback: string): string {
  if (globalThis.navigator?.onLine === false)
    return translate("You're offline. Check your connection and try again.")
  const { status, response, message } = recordOf(error)
  // Without a status this compares NaN, which is false, so the error's text is still considered.
  if (Number(status ?? recordOf(response).status) >= 500) return fallback
  const said = (textOf(error) || textOf(recordOf(recordOf(response).data).message) || textOf(message)).trim()
  return !said || said.length > LONGEST_SHOWN || TECHNICAL_ERROR_PATTERN.test(said)
    ? fallback
    : translate(said)
}
