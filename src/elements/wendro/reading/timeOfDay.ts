/*
 * Finds the date and time that a request names in English, Spanish or Portuguese, and cuts those
 * words out of it. findMoment first rewrites phrases such as "noon" or "half past six" into
 * digits, then searches the result with DAY and CLOCK. The readers take the groups of a match by
 * position, so patterns and readers must change together. The time is set first, then the day, and
 * only then is a moment that has passed pushed on.
 */
import { getUiLocale } from '@/lib/language/activeLocale'
import { withDigits } from './spokenNumbers'

/**
 * The index is the weekday number of Date.getDay, with Sunday at 0. Groups inside an entry must
 * not capture, or the positions in readDay would shift.
 */
const DAYS = [
  'sun(?:day)?|domingo',
  'mon(?:day)?|lunes|segunda',
  'tue(?:s|sday)?|martes|terça',
  'wed(?:nesday)?|mi[eé]rcoles|quarta',
  'thu(?:rs|rsday)?|jueves|quinta',
  'fri(?:day)?|viernes|sexta',
  'sat(?:urday)?|s[aá]bado',
]
const MONTHS = [
  'jan(?:uary|eiro)?|enero',
  'feb(?:ruary|rero)?|fevereiro',
  'mar(?:ch|zo)?|março',
  'apr(?:il)?|abril',
  'may|mayo|maio',
  'june?|junio|junho',
  'july?|julio|julho',
  'aug(?:ust)?|agosto',
  'sept?(?:ember)?|se[pt]t?iembre|setembro',
  'oct(?:ober|ubre)?|outubro',
  'nov(?:ember|iembre|embro)?',
  'dec(?:ember)?|diciembre|dezembro',
]
const TOMORROW = 'tomorrow|mañana|amanhã'
const MONTH = `(${MONTHS.join('|')})`
/**
 * The usual \b knows only ASCII letters and would end "mar" before the "ç" of "março". The Unicode
 * classes used instead need the u flag.
 */
const word = (source: string) => String.raw`(?<![\p{L}\d])(?:${source})(?![\p{L}\d])`

/** Words before a time of day. Without them "18:00" may also be a length. */
const LEADS =
  /(?:^|[\s,])(?:to|until|till?|by|at|before|on|ends?|starts?|hasta|antes de|até|para|às|al|a las?)(?: (?:the|our|next|this|el|la|las|los|as))?[\s,]*$/i

const DAY = new RegExp(
  [
    `(${TOMORROW})`,
    ...DAYS.map((day) => `(${day})`),
    String.raw`(\d{1,2})(?:st|nd|rd|th)?(?: of| de)? ${MONTH}`,
    String.raw`${MONTH}\.? (\d{1,2})(?:st|nd|rd|th)?`,
    String.raw`(\d{1,2})/(\d{1,2})`,
    "(new year)(?:['’]?s)?(?: day)?",
  ]
    .map(word)
    .join('|'),
  'iu',
)
/**
 * Groups 1 to 3 hold an hour with am or pm, 4 and 5 hours with minutes, 6 a whole hour.
 */
const CLOCK = new RegExp(
  [
    String.raw`(\d{1,2})(?:[:.](\d\d))? ?([ap])\.?m`,
    String.raw`(\d{1,2})(?:[:.]|h ?)(\d\d)(?![:.]\d)`,
    String.raw`(\d{1,2})(?:h|hs| o['’]clock)`,
  ]
    .map(word)
    .join('|'),
  'giu',
)

const withSpokenClock = (request: string) =>
  withDigits(
    request
      .replace(/\b(?:12 )?noon\b|\bmediod[ií]a\b|\bmeio-dia\b/i, '12:00 pm')
      .replace(/\b(?:12 )?midnight\b|\bmedianoche\b|\bmeia-noite\b/i, '12:00 am')
      .replace(/\b(half|quarter) (past|to) (\p{L}+|\d+)/iu, "$1 $2 $3 o'clock"),
  ).replace(
    /\b(half|quarter) (past|to) (\d{1,2}) o'clock/i,
    (_, part: string, side: string, hour: string) => {
      const minutes = part.toLowerCase() === 'half' ? 30 : 15
      // "quarter to 1" gives hour 0, which becomes 12, so the result is 12:45.
      return side.toLowerCase() === 'to' ? `${Number(hour) - 1 || 12}:${60 - minutes}` : `${hour}:${minutes}`
    },
  )

interface Clock {
  hours: number
  minutes: number
  /** "3:15" may be either half of the day. */
  isOpen: boolean
}

function readClock([phrase, hour, minute, half, hour24, minute24, wholeHour]: RegExpExecArray): Clock | null {
  const hours = Number(hour ?? hour24 ?? wholeHour)
  const minutes = Number(minute ?? minute24 ?? 0)
  if (hours > (half ? 12 : 23) || minutes > 59) return null
  // The remainder turns 12 into 0, so 12 am is 0, 12 pm is 12 and 3 pm is 15.
  if (half) return { hours: (hours % 12) + (half.toLowerCase() === 'p' ? 12 : 0), minutes, isOpen: false }
  return { hours, minutes, isOpen: hours > 0 && hours < 12 && !/^0|h/i.test(phrase) }
}

/** "Friday at 6" is in the evening, "Friday at 9" in the morning. */
function readBareHour(digits: string | undefined): Clock | null {
  const hour = Number(digits)
  if (digits === undefined || hour > 23) return null
  return { hours: hour > 0 && hour < 8 ? hour + 12 : hour, minutes: 0, isOpen: false }
}

interface Day {
  /** Sets the date to the next such day. */
  move: (date: Date) => void
  /** Moves a moment that has passed to its next occurrence. */
  again: (date: Date) => void
}

const inDays = (count: number) => (date: Date) => void date.setDate(date.getDate() + count)
const nextYear = (date: Date) => void date.setFullYear(date.getFullYear() + 1)
const monthOf = (name: string) => MONTHS.findIndex((month) => new RegExp(`^(?:${month})$`, 'i').test(name))

function readDay(match: RegExpExecArray): Day {
  const [, tomorrow, ...others] = match
  const weekday = others.slice(0, 7).findIndex(Boolean)
  const [dayBefore, monthAfter, monthBefore, dayAfter, one, other] = others.slice(7)
  if (tomorrow) return { move: inDays(1), again: inDays(1) }
  if (weekday >= 0)
    return { move: (date) => inDays((weekday - date.getDay() + 7) % 7)(date), again: inDays(7) }
  const onDate = (day: unknown, month: number): Day => ({
    move: (date) => void date.setMonth(month, Number(day)),
    again: nextYear,
  })
  // New Year fills none of these groups, so the defaults make it January 1.
  if (!one) return onDate(dayBefore ?? dayAfter ?? 1, monthOf(monthAfter ?? monthBefore ?? 'january'))
  // 25/12 must start with the day and 3/25 with the month. 3/4 is March 4 in an English interface,
  // else April 3.
  const isDayFirst = Number(one) > 12 || (Number(other) <= 12 && getUiLocale() !== 'en')
  return isDayFirst ? onDate(one, Number(other) - 1) : onDate(other, Number(one) - 1)
}

/**
 * The next moment that a request names by the host's clock, such as "Friday 18:00" or "March 3",
 * and the rest of the request. Null when it names none.
 */
export function findMoment(request: string, now = new Date()): { at: Date; rest: string } | null {
  const words = withSpokenClock(request)
  const day = DAY.exec(words)
  // Without a day this is NaN, which makes the comparison in followsDay false.
  const dayEnd = day ? day.index + day[0].length : NaN
  const isLed = (start: number) => LEADS.test(words.slice(Math.max(0, start - 30), start))
  const followsDay = (start: number) =>
    start >= dayEnd && /^(?:,? ?(?:at|a las?|às?|@)?) ?$/i.test(words.slice(dayEnd, start))
  // With am or pm a match is surely a time. Others need a lead word before them or a day directly
  // before.
  const clockMatch = [...words.matchAll(CLOCK)].find(
    (match) => match[3] ?? (isLed(match.index) || followsDay(match.index)),
  )
  const afterDay = day ? words.slice(dayEnd) : ''
  // The lookahead also bars a digit, so "Friday at 20% off" yields neither 20 nor 2.
  const [, bareHour] = /^,? (?:at|a las?|às) (\d{1,2})(?![\d:.%])/i.exec(afterDay) ?? []
  const clock = clockMatch ? readClock(clockMatch) : readBareHour(bareHour)
  const isDayMeant = day !== null && isLed(day.index)
  if (!clock && !isDayMeant) return null

  const { move, again } = day ? readDay(day) : { move: () => {}, again: inDays(1) }
  const at = new Date(now)
  at.setHours(clock?.hours ?? 0, clock?.minutes ?? 0, 0, 0)
  move(at)
  // At 14:00, "at 3:15" has passed as 3:15 and becomes 15:15 today. At 16:00 that has passed too,
  // and the next step moves it to 15:15 tomorrow.
  if (at <= now && !day && clock?.isOpen) at.setHours(at.getHours() + 12)
  // On a Friday, "next Friday" means a week later, even if the time is still ahead today.
  const isNext =
    !!day && /\bnext $/i.test(words.slice(0, day.index)) && at.toDateString() === now.toDateString()
  if (at <= now || isNext) again(at)
  // The phrases are cut from the rewritten words, so the rest holds digits where the request had
  // number words. Lead words such as "until" stay.
  const rest = [day?.[0], clockMatch?.[0]].reduce<string>(
    (left, phrase) => left.replace(phrase ?? '', ''),
    words,
  )
  return { at, rest }
}
