import type { FastifyRequest } from 'fastify'
import type { Platform } from '../../platform'
import { networkOf } from '../effort'
import { RateLimit } from './rateLimit'

/**
 * The limit for one network. A full hall shares one, and everybody comes at once when a speaker
 * shows the address.
 */
const MAX_KEPT = { allowed: 600, windowMs: 10 * 60_000 }

/**
 * Limits how many visits are stored. Browsers choose their ids themselves and each visit stays
 * forever, so invented ones could fill the disk.
 * Calls `keep` and returns its result, or returns null when too many visits came from one network.
 */
export function openKeptVisits({ clock, events }: Pick<Platform, 'clock' | 'events'>) {
  const kept = new RateLimit(clock.now, MAX_KEPT)
  events.on('platform.reset', () => kept.clear())
  return ({ ip }: FastifyRequest, keep: () => object | null): object | null => {
    const network = networkOf(ip)
    const visit = kept.waitSeconds(network) > 0 ? null : keep()
    if (visit) kept.count(network)
    return visit
  }
}
