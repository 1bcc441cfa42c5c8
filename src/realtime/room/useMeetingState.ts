import { use } from 'react'
import { useLive } from '@/lib/live/useLive'
import type { MeetingStateValue } from './client/MeetingStateValue'
import { MeetingStateContext } from './MeetingStateContext'

const selectAll = (value: MeetingStateValue) => value

/**
 * The live room of the nearest provider; outside of one, a room in which nothing is and nothing happens. Select what a
 * screen shows, also as a fresh list or record: it is then drawn again only when that changes.
 *
 *     const { raisedHands, emitHandLower } = useMeetingState(({ raisedHands, emitHandLower }) => ({ raisedHands, emitHandLower }))
 */
export function useMeetingState(): MeetingStateValue
export function useMeetingState<Selected>(select: (value: MeetingStateValue) => Selected): Selected
export function useMeetingState(select: (value: MeetingStateValue) => unknown = selectAll): unknown {
  return useLive(use(MeetingStateContext), select)
}
