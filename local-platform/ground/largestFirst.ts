import { siteOf } from './effort'

/**
 * The connections at the address that needs the most, the largest first. Whoever fills the memory
 * may use many connections, so the largest one alone could be somebody else's.
 */
export function largestFirst<Connection>(
  sizes: ReadonlyMap<Connection, number>,
  addressOf: (connection: Connection) => string | undefined,
): Connection[] {
  const networks = new Map<string, { sum: number; own: [Connection, number][] }>()
  for (const [connection, size] of sizes) {
    const address = siteOf(addressOf(connection) ?? '')
    const network = networks.get(address) ?? { sum: 0, own: [] }
    network.sum += size
    network.own.push([connection, size])
    networks.set(address, network)
  }
  const [largest] = [...networks.values()].toSorted((one, other) => other.sum - one.sum)
  const own = largest?.own.toSorted(([, one], [, other]) => other - one) ?? []
  return own.map(([connection]) => connection)
}
