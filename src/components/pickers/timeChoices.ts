import { parseTimeText, toTimeText } from '@/lib/time/clockTexts'

export type Period = 'AM' | 'PM'

const MINUTES_PER_DAY = 1_440
const NOON = 720
const DEFAULT_STEP = 5
const DEFAULT_HOUR = 9

/** The hours of a 12-hour clock, in the order they pass. */
export const HOURS = [12, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11] as const

/** The half of the day that an hour of a 24-hour clock lies in. */
export const periodOf = (hour: number): Period => (hour < 12 ? 'AM' : 'PM')

/** What a time picker works with; all but `step` in minutes of the day. */
export interface TimeWindow {
  value?: number
  min?: number
  max?: number
  step: number
}

export interface TimeWindowTexts {
  value?: string
  min?: string
  max?: string
  minuteStep?: number
}

/** A step is a whole number of minutes from 1 to 60; anything else counts as 5. */
function normalizeStep(minuteStep: unknown): number {
  const step = Math.floor(Number(minuteStep))
  return step >= 1 && step <= 60 ? step : DEFAULT_STEP
}

export const readTimeWindow = ({ value, min, max, minuteStep }: TimeWindowTexts): TimeWindow => ({
  value: parseTimeText(value),
  min: parseTimeText(min),
  max: parseTimeText(max),
  step: normalizeStep(minuteStep),
})

export const getPeriod = ({ value = 0 }: TimeWindow): Period => (value < NOON ? 'AM' : 'PM')

export const getHour = ({ value }: TimeWindow): number | undefined =>
  value === undefined ? undefined : Math.floor(value / 60) % 12 || 12

const toHour24 = (hour: number, period: Period): number => (hour % 12) + (period === 'PM' ? 12 : 0)

/** Minutes to choose from; a value between them stays among them, so that it can be seen. */
export function listMinutes({ value, step }: TimeWindow): number[] {
  const minutes = Array.from({ length: Math.ceil(60 / step) }, (_, index) => index * step)
  const current = value === undefined ? 0 : value % 60
  return minutes.includes(current) ? minutes : [...minutes, current].sort((a, b) => a - b)
}

export function isHourDisabled(window: TimeWindow, hour: number, period = getPeriod(window)): boolean {
  const start = toHour24(hour, period) * 60
  return start + 59 < (window.min ?? 0) || start > (window.max ?? MINUTES_PER_DAY)
}

export function isMinuteDisabled(
  { value, min = 0, max = MINUTES_PER_DAY }: TimeWindow,
  minute: number,
): boolean {
  if (value === undefined) return false
  const time = value - (value % 60) + minute
  return time < min || time > max
}

export const isPeriodDisabled = ({ min = 0, max = MINUTES_PER_DAY }: TimeWindow, period: Period): boolean =>
  period === 'AM' ? min >= NOON : max < NOON

const clamp = (time: number, min = 0, max = MINUTES_PER_DAY - 1): number => Math.max(min, Math.min(max, time))

/** The time text after one part was chosen; the other parts stay, or start at 9:00 AM. */
export function chooseTime(
  window: TimeWindow,
  chosen: { hour?: number; minute?: number; period?: Period },
): string {
  const hour = chosen.hour ?? getHour(window) ?? DEFAULT_HOUR
  const minute = chosen.minute ?? (window.value ?? 0) % 60
  const time = toHour24(hour, chosen.period ?? getPeriod(window)) * 60 + minute
  return toTimeText(clamp(time, window.min, window.max))
}

/** Whether the system's own time input can keep to the step: it counts its steps from the lower limit. */
export function fitsNativeInput({ min = 0, max = 0, step }: TimeWindow): boolean {
  return 60 % step === 0 && min % step === 0 && max % step === 0
}

export interface NativeLimits {
  min: number
  max: number
  /** The step allows no time between the bounds. */
  isEmpty: boolean
}

/** The bounds moved onto the step grid. */
export function getNativeLimits({ min = 0, max = MINUTES_PER_DAY - 1, step }: TimeWindow): NativeLimits {
  const lower = Math.ceil(min / step) * step
  const upper = Math.floor(max / step) * step
  return { min: lower, max: upper, isEmpty: lower >= MINUTES_PER_DAY || lower > upper }
}

/** What the system's input gave, moved to the nearest time that may be chosen; undefined when it was cleared. */
export function readNativeTime(window: TimeWindow, text: string): string | undefined {
  const time = parseTimeText(text)
  if (time === undefined) return undefined
  const { min, max } = getNativeLimits(window)
  return toTimeText(clamp(Math.round(time / window.step) * window.step, min, max))
}
