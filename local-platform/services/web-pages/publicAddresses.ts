import type { LookupAddress } from 'node:dns'
import { Resolver } from 'node:dns/promises'
import { BlockList, isIP, type LookupFunction } from 'node:net'
import { callbackify } from 'node:util'
import { isLoopbackHost } from '@protocol/loopback'

function ranges(family: 'ipv4' | 'ipv6', subnets: readonly string[]): BlockList {
  const list = new BlockList()
  for (const subnet of subnets) {
    const [network = '', bits] = subnet.split('/')
    list.addSubnet(network, Number(bits), family)
  }
  return list
}

const RESERVED_V4 = ranges('ipv4', [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.0.0.0/24',
  '192.0.2.0/24',
  '192.88.99.0/24',
  '192.168.0.0/16',
  '198.18.0.0/15',
  '198.51.100.0/24',
  '203.0.113.0/24',
  '224.0.0.0/3',
])
const GLOBAL_V6 = ranges('ipv6', ['2000::/3'])
/** Ranges for examples, and tunnels that carry an IPv4 address inside. */
const RESERVED_V6 = ranges('ipv6', ['2001::/23', '2001:db8::/32', '2002::/16', '3fff::/20'])

/** Whether an IP address lies on the open internet, and not on this machine or in a private network. */
export function isPublicAddress(address: string): boolean {
  if (isIP(address) === 4) return !RESERVED_V4.check(address, 'ipv4')
  return isIP(address) === 6 && GLOBAL_V6.check(address, 'ipv6') && !RESERVED_V6.check(address, 'ipv6')
}

/** The page, or a redirect from it, is at an address that the proxy must not open. */
export class UnsafeTarget extends Error {}

/** Whether an address may be asked at all. Where its name leads is checked by `lookupPublic`. */
export function isPublicPageUrl({ protocol, username, password, hostname }: URL): boolean {
  const host = hostname.replace(/^\[(.*)\]$/, '$1')
  const isPublicHost = isIP(host) === 0 ? !isLoopbackHost(host) : isPublicAddress(host)
  return protocol === 'https:' && !username && !password && isPublicHost
}

/**
 * Asks name servers directly. The system's own lookup handles only two names at a time, so a few that
 * no server answers for would keep the pages of all others waiting.
 */
const names = new Resolver({ timeout: 2_500, tries: 2 })

const findAddresses = callbackify(async (hostname: string, family: unknown): Promise<LookupAddress[]> => {
  const [v4, v6] = await Promise.allSettled([names.resolve4(hostname), names.resolve6(hostname)])
  if (v4.status === 'rejected' && v6.status === 'rejected') throw v4.reason
  const found = [
    ...(v4.status === 'fulfilled' ? v4.value : []).map((address) => ({ address, family: 4 })),
    ...(v6.status === 'fulfilled' ? v6.value : []).map((address) => ({ address, family: 6 })),
  ]
  return found.filter((one) => !family || one.family === family)
})

/**
 * Looks up a name and returns only public addresses. The connection uses exactly these, so a name
 * can't change between check and request.
 */
export const lookupPublic: LookupFunction = (hostname, options, done) =>
  findAddresses(hostname, options.family, (error, found) => {
    if (error) return done(error, [])
    const [first] = found
    if (!first || !found.every(({ address }) => isPublicAddress(address))) return done(new UnsafeTarget(), [])
    return options.all ? done(null, found) : done(null, first.address, first.family)
  })
