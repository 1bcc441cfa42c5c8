import type { FastifyRequest } from 'fastify'
import type { Platform } from '../../platform'
import { placeOf } from '../effort'
import { TryLimit } from './tryLimit'

/** From one place on the net: a full hall shares it, and comes at once when a speaker shows the address. */
const MOST_KEPT = { allowed: 600, windowMs: 10 * 60_000 }

/**
 * Counts what is kept of visits. Browsers choose their ids themselves and each visit is kept for good, so made-up ones would
 * fill the disk: `keep` is not called once too many have come from a place. It answers what is new, or null.
 */
export function openKeptVisits({ clock, events }: Pick<Platform, 'clock' | 'events'>) {
  const kept = new TryLimit(clock.now, MOST_KEPT)
  events.on('platform.reset', () => kept.clear())
  return ({ ip }: FastifyRequest, keep: () => object | null): object | null => {
    const place = placeOf(ip)
    const visit = kept.waitSeconds(place) > 0 ? null : keep()
    if (visit) kept.failed(place)
    return visit
  }
}
