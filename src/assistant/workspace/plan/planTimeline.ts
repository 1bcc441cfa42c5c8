import { DAY_MS } from '@protocol/durations'
import type { OxaPlanItem } from '@protocol/oxa/workspace'

/** How far an arrow runs to the right before it turns, in percent of the width. */
const ARROW_STUB = 1.2

/** The local midnight of a day written as YYYY-MM-DD; null for anything else, and for a day that does not exist. */
export function parsePlanDate(text: string | undefined): number | null {
  const found = /^\d{4}-\d\d-(\d\d)$/.exec(text?.trim() ?? '')
  if (!found) return null
  const midnight = new Date(`${found[0]}T00:00`)
  return midnight.getDate() === Number(found[1]) ? midnight.getTime() : null
}

/** The local midnight some calendar days after a time's own day. */
function addLocalDays(time: number, days: number): number {
  const date = new Date(time)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days).getTime()
}

/** An item with its first and its last day. */
export interface PlanRow extends OxaPlanItem {
  from: number
  to: number
}

export interface PlanTimeline {
  rows: PlanRow[]
  min: number
  /** The day after the last one. */
  max: number
}

/** Null unless the plan has at least two items and each has a date. */
export function planTimelineRows(items: readonly OxaPlanItem[]): PlanTimeline | null {
  const rows = items.flatMap((item) => {
    const days = [parsePlanDate(item.start), parsePlanDate(item.end)].filter((day) => day !== null)
    return days.length > 0 ? { ...item, from: Math.min(...days), to: Math.max(...days) } : []
  })
  if (rows.length < 2 || rows.length < items.length) return null
  const last = Math.max(...rows.map(({ to }) => to))
  return { rows, min: Math.min(...rows.map(({ from }) => from)), max: addLocalDays(last, 1) }
}

/** Where everything of a timeline lies: across in percent of its width, down in pixels. */
export function layOutTimeline(
  { rows, min, max }: PlanTimeline,
  { rowHeight, divisor, now }: { rowHeight: number; divisor: number; now: number },
) {
  const positionOf = (time: number) => ((time - min) / (max - min)) * 100
  const middleOf = (day: number) => positionOf((day + addLocalDays(day, 1)) / 2)
  const marks = rows.map((row, index) => ({
    row,
    left: row.milestone ? middleOf(row.from) : positionOf(row.from),
    right: row.milestone ? middleOf(row.from) : positionOf(addLocalDays(row.to, 1)),
    middle: (index + 0.5) * rowHeight,
  }))
  const byId = new Map(marks.map((mark) => [mark.row.id, mark]))
  const arrows = marks.flatMap(({ row, left, middle }) =>
    (row.dependsOn ?? []).flatMap((id) => {
      const before = id === row.id ? undefined : byId.get(id)
      return before ? `M${before.right} ${before.middle}h${ARROW_STUB}V${middle}H${left}` : []
    }),
  )
  const step = Math.max(1, Math.ceil(Math.round((max - min) / DAY_MS) / divisor))
  const ticks = []
  for (let day = min; day < max; day = addLocalDays(day, step)) ticks.push({ day, left: positionOf(day) })
  const today = addLocalDays(now, 0)
  return { marks, arrows, ticks, today: today >= min && today < max ? middleOf(today) : null }
}
