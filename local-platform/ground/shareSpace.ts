import type { EventEmitter } from 'node:events'
import { placeOf } from './effort'

/**
 * Knows who is connected. When more are than there is space for, one gives way of the address that has the most: somebody who
 * connects without end would else keep everybody from coming in. Whoever comes from that address itself is turned away, for
 * those who are there may be in a meeting.
 */
export function shareSpace(most: number) {
  /** What closes each connection, by their addresses. */
  const places = new Map<string, Set<() => void>>()
  let count = 0

  const findLargest = (first: Set<() => void>) => {
    let largest = first
    for (const own of places.values()) if (own.size > largest.size) largest = own
    return largest
  }

  return {
    enter(address: string, connection: Pick<EventEmitter, 'once'>, close: () => void) {
      const place = placeOf(address)
      const own = places.get(place) ?? new Set()
      places.set(place, own.add(close))
      count += 1
      connection.once('close', () => {
        own.delete(close)
        if (own.size === 0) places.delete(place)
        count -= 1
      })
      if (count <= most) return
      const largest = findLargest(own)
      const [closeOldest = close] = largest
      if (largest === own) close()
      else closeOldest()
    },
    closeAll: () => places.forEach((own) => own.forEach((close) => close())),
  }
}
