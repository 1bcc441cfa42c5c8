import { use, useRef, useSyncExternalStore } from 'react'
import type { MeetingStateValue } from './client/MeetingStateValue'
import { MeetingStateContext } from './MeetingStateProvider'

const isPlainRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype

/** Whether two selections show the same: records are compared by their members. */
function isSameSelection(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true
  if (!isPlainRecord(one) || !isPlainRecord(other)) return false
  const names = Object.keys(one)
  return (
    names.length === Object.keys(other).length &&
    names.every((name) => Object.hasOwn(other, name) && Object.is(one[name], other[name]))
  )
}

const selectAll = (value: MeetingStateValue) => value

/**
 * The live room of the nearest provider; outside of one, a room in which nothing is and nothing happens. Select what a
 * screen shows: it is then drawn again only when that changes.
 *
 *     const { raisedHands, emitHandLower } = useMeetingState(({ raisedHands, emitHandLower }) => ({ raisedHands, emitHandLower }))
 */
export function useMeetingState(): MeetingStateValue
export function useMeetingState<Selected>(select: (value: MeetingStateValue) => Selected): Selected
export function useMeetingState(select: (value: MeetingStateValue) => unknown = selectAll): unknown {
  const source = use(MeetingStateContext)
  const last = useRef<{ selected: unknown } | null>(null)
  return useSyncExternalStore(source.subscribe, () => {
    const selected = select(source.get())
    if (!last.current || !isSameSelection(last.current.selected, selected)) last.current = { selected }
    return last.current.selected
  })
}
