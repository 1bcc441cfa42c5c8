import { cutText, capitalize } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { readTimer } from '../../records/timer/timer'
import {
  parseNamedLengths,
  parseWendroDuration,
  squeezeSpaces,
  withoutCommand,
} from '../reading/requestWords'
import { withLengthsInDigits } from '../reading/spokenNumbers'
import { findMoment } from '../reading/timeOfDay'
import { WENDRO_DEFAULT_PALETTE } from './brandColors'

const LONGEST_LABEL = 48
const TIMER_WORDS =
  /(?<!\p{L})(?:timer|count ?down|temporizador|cron[óô]metro|cuenta (?:atr[áa]s|regresiva)|contagem regressiva)(?!\p{L}):?/giu
const PURPOSE =
  /(?:\b(?:timer|count ?down|minutes?|mins?|seconds?|secs?|hours?)|:\d\d) (?:for (?:the |an? |our )?|((?:to|until|till) ))(.+)$/i
/** The leftover end of a request whose timer was cut out: ", and start a". */
const ORDER_END = /[,.]? (?:please )?(?:put|add|show|start|set|run)(?: up| on)? (?:an?|the)$/i

/** The next moment that a request names, by the host's clock, in seconds since the epoch. */
function targetOf(request: string): number | null {
  const moment = findMoment(request)
  return moment && parseNamedLengths(moment.rest) === 0 ? moment.at.getTime() / 1000 : null
}

/** The text over the digits: "Q&A" for "5 minute countdown for Q&A", else a plain word. */
function timerLabelOf(request: string): string {
  const [, until = '', purpose = ''] = PURPOSE.exec(request) ?? []
  const words =
    purpose && parseNamedLengths(purpose) === 0 ? `${until && 'until '}${purpose}` : withoutCommand(request)
  const label = squeezeSpaces(words.replaceAll(TIMER_WORDS, ''))
    .replace(/^to /i, 'until ')
    .replace(ORDER_END, '')
    .replaceAll(' ,', ',')
    .replace(/[,;:]$/, '')
  const isOnlyLength =
    /^(?:for|from|of|de) |^[\d.:]+[ -]?\w*$/i.test(withLengthsInDigits(label)) &&
    parseWendroDuration(label) > 0
  if (!label || isOnlyLength) return translate('Countdown')
  return cutText(capitalize(label), LONGEST_LABEL)
}

/** A stopwatch, a countdown to a time of day, or a countdown of the length that the request names. */
export function buildWendroTimer(request: string, name: string) {
  const targetTimestamp = targetOf(request)
  const countdown = targetTimestamp ? 'countdown_datetime' : 'countdown_duration'
  return readTimer({
    name,
    timer_type: /\bcount\s*up\b|stopwatch/i.test(request) ? 'countup' : countdown,
    targetTimestamp,
    durationSeconds: targetTimestamp ? 0 : parseWendroDuration(request) || undefined,
    labelText: timerLabelOf(request),
    position: 'bottom_right',
    theme: { backgroundColor: WENDRO_DEFAULT_PALETTE.primary, borderColor: WENDRO_DEFAULT_PALETTE.accent },
  })
}
