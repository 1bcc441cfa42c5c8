import { cutText } from '@protocol/fields'
import { readTimer } from '../../records/timer/timer'
import {
  parseNamedLengths,
  parseWendroDuration,
  squeezeSpaces,
  withoutCommand,
} from '../reading/requestWords'
import { WENDRO_DEFAULT_PALETTE } from './brandColors'

const LONGEST_LABEL = 48
const TIMER_WORDS = /\b(?:timer|count ?down|temporizador|cron[óô]metro)\b:?/gi
const PURPOSE = /\b(?:timer|countdown|minutes?|mins?|seconds?|secs?|hours?) for (?:the |an? |our )?(.+)$/i
const TIME_OF_DAY = /\b(1[0-2]|0?[1-9])(?::([0-5]\d))? ?([ap])\.?m\b/i

/** When the host's clock next shows the time that a request names, in seconds since the epoch. */
function targetOf(request: string): number | null {
  const [named, hour, minute = 0, half = ''] = TIME_OF_DAY.exec(request) ?? []
  if (!named || parseNamedLengths(request) > 0) return null
  const target = new Date()
  target.setHours((Number(hour) % 12) + (half.toLowerCase() === 'p' ? 12 : 0), Number(minute), 0, 0)
  if (target.getTime() <= Date.now() || /\btomorrow\b/i.test(request)) target.setDate(target.getDate() + 1)
  return target.getTime() / 1000
}

/** What stands over the digits: "Q&A" for "5 minute countdown for Q&A", and the plain word where only a length is named. */
function timerLabelOf(request: string): string {
  const purpose = PURPOSE.exec(request)?.[1] ?? ''
  const words = purpose && parseNamedLengths(purpose) === 0 ? purpose : withoutCommand(request)
  const label = squeezeSpaces(words.replaceAll(TIMER_WORDS, '')).replace(/^to /i, 'until ')
  const isOnlyLength = /^(?:for|of|de) |^[\d.:]+[ -]?\w*$/i.test(label) && parseWendroDuration(label) > 0
  if (!label || isOnlyLength) return 'Countdown'
  return cutText(label.charAt(0).toUpperCase() + label.slice(1), LONGEST_LABEL)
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
