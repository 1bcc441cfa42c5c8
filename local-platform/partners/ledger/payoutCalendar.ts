import { DAY_MS } from '@protocol/durations'
import type { PayoutProgram, PayoutRun } from '@protocol/partners/payouts'
import { utcDayOf } from '@protocol/utcDays'

/** The Monday of a time's week, in UTC. */
export const weekOf = (timeMs: number): string =>
  utcDayOf(timeMs - ((new Date(timeMs).getUTCDay() + 6) % 7) * DAY_MS)

/** Sunday's payout is made on Monday, Saturday's on Friday. */
const WEEKEND_SHIFT_DAYS: Partial<Record<number, number>> = { 0: 1, 6: -1 }

function runOf(windowStart: number, windowEnd: number, runDate: number): PayoutRun {
  const payDate = runDate + (WEEKEND_SHIFT_DAYS[new Date(runDate).getUTCDay()] ?? 0) * DAY_MS
  return {
    runDate: utcDayOf(runDate),
    windowStart: utcDayOf(windowStart),
    windowEnd: utcDayOf(windowEnd),
    reviewStart: utcDayOf(windowEnd + DAY_MS),
    reviewEnd: utcDayOf(payDate - DAY_MS),
    payDate: utcDayOf(payDate),
  }
}

/** The run that pays a request made at this time. */
export function runFor(program: PayoutProgram, timeMs: number): PayoutRun {
  const time = new Date(timeMs)
  const day = time.getUTCDate()
  const month = time.getUTCMonth() + Number(day >= 27)
  const on = (dayOfMonth: number, monthsLater = 0) =>
    Date.UTC(time.getUTCFullYear(), month + monthsLater, dayOfMonth)
  // February has no 30th: its run is on 1 March.
  const thirtieth = Math.min(on(30), on(1, 1))
  if (program === 'studio') return runOf(on(27, -1), on(26), thirtieth)
  return day >= 13 && day <= 26 ? runOf(on(13), on(26), thirtieth) : runOf(on(27, -1), on(12), on(15))
}

/** The run that follows another. */
export const runAfter = (program: PayoutProgram, run: PayoutRun): PayoutRun =>
  runFor(program, Date.parse(run.windowEnd) + DAY_MS)
