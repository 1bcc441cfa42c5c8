import type { EventEmitter } from 'node:events'
import { siteOf } from './effort'

/**
 * Limits the number of connections. When there are too many, the newest is closed at the address that
 * has the most. Otherwise somebody could keep everybody out by connecting again and again.
 * The older ones stay: they may be people in a meeting who share the address with that person.
 */
export function shareSpace(most: number) {
  /** The functions that close connections, by address. */
  const networks = new Map<string, Set<() => void>>()
  let count = 0

  const findLargest = (first: Set<() => void>) => {
    let largest = first
    for (const own of networks.values()) if (own.size > largest.size) largest = own
    return largest
  }

  return {
    enter(address: string, connection: Pick<EventEmitter, 'once'>, close: () => void) {
      const network = siteOf(address)
      const own = networks.get(network) ?? new Set()
      networks.set(network, own.add(close))
      count += 1
      connection.once('close', () => {
        own.delete(close)
        if (own.size === 0) networks.delete(network)
        count -= 1
      })
      if (count <= most) return
      const closeNewest = [...findLargest(own)].at(-1)
      closeNewest?.()
    },
    closeAll: () => networks.forEach((own) => own.forEach((close) => close())),
  }
}
