import { useRef, useSyncExternalStore } from 'react'
import type { Live } from './Live'

const isPlainRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype

/** Deep enough for a record of fresh lists, or a fresh list of fresh records. */
const COMPARED_LEVELS = 2

function isSameSelection(one: unknown, other: unknown, levels: number): boolean {
  if (Object.is(one, other)) return true
  if (levels === 0) return false
  const isSame = (mine: unknown, theirs: unknown) => isSameSelection(mine, theirs, levels - 1)
  if (Array.isArray(one) && Array.isArray(other))
    return one.length === other.length && one.every((entry, index) => isSame(entry, other[index]))
  if (!isPlainRecord(one) || !isPlainRecord(other)) return false
  const names = Object.keys(one)
  return (
    names.length === Object.keys(other).length &&
    names.every((name) => Object.hasOwn(other, name) && isSame(one[name], other[name]))
  )
}

/**
 * Shows a live value. With a selector the component is drawn again only when its selection changes; the selector may
 * return a fresh list or record.
 *
 *     const names = useLive(roster, ({ people }) => people.map((person) => person.name))
 */
export function useLive<Value>(live: Live<Value>): Value
export function useLive<Value, Selected>(live: Live<Value>, select: (value: Value) => Selected): Selected
export function useLive<Value>(live: Live<Value>, select?: (value: Value) => unknown): unknown {
  const last = useRef<{ value: Value; select: unknown; selected: unknown } | null>(null)
  return useSyncExternalStore(live.subscribe, () => {
    const value = live.get()
    if (!select) return value
    const before = last.current
    if (before && Object.is(before.value, value) && before.select === select) return before.selected
    const fresh = select(value)
    const isUnchanged = before && isSameSelection(before.selected, fresh, COMPARED_LEVELS)
    last.current = { value, select, selected: isUnchanged ? before.selected : fresh }
    return last.current.selected
  })
}
