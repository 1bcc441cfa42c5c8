/** Minutes of the day of a time text ("09:30", "9:30:00"); undefined for anything else. */
export function parseTimeText(text: string | null | undefined): number | undefined {
  const match = /^(\d{1,2}):(\d{2})(:\d{2}(\.\d+)?)?$/.exec(text?.trim() ?? '')
  if (!match) return undefined
  const [hours, minutes] = [Number(match[1]), Number(match[2])]
  return hours < 24 && minutes < 60 ? hours * 60 + minutes : undefined
}

export const twoDigits = (value: number): string => String(value).padStart(2, '0')

/** "HH:MM" for minutes of the day. */
export const toTimeText = (minutes: number): string =>
  `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`

/** The day of a date text ("2025-03-04") as midnight of the local calendar; undefined for a day that doesn't exist. */
export function parseDateText(text: string | null | undefined): Date | undefined {
  const match = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text?.trim() ?? '')
  if (!match) return undefined
  const [year, month, day] = [Number(match[1]), Number(match[2]), Number(match[3])]
  const date = new Date(year, month - 1, day)
  return date.getMonth() === month - 1 && date.getDate() === day ? date : undefined
}

/** "YYYY-MM-DD" of the local calendar day. */
export const toDateText = (date: Date): string =>
  `${String(date.getFullYear()).padStart(4, '0')}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`

/** The moment that a value names; null if it names none. 0 means a time that was never set. */
export function readMoment(value: unknown): Date | null {
  const isDateLike = typeof value === 'string' || typeof value === 'number' || value instanceof Date
  const date = new Date(isDateLike && value ? value : NaN)
  return Number.isNaN(date.getTime()) ? null : date
}

/** "YYYY-MM-DDTHH:MM" on the local clocks, as a date-and-time field holds it; empty if invalid. */
export function toLocalTimeText(instant: unknown): string {
  const moment = readMoment(instant)
  return moment ? `${toDateText(moment)}T${toTimeText(moment.getHours() * 60 + moment.getMinutes())}` : ''
}
