import type { Clock } from '../../ground/clock'
import type { ChannelClient } from './ChannelClient'

/** Pages try a renewal up to four times within ten seconds. */
const WARNED_BEFORE_MS = 30_000
/** A last renewal may be under way when the token ends. */
const GRACE_MS = 5_000

/** Tells a client that its token is about to end and has ended, and calls `putOut` when no other one comes. */
export function watchToken(clock: Clock, client: ChannelClient, expiresAt: number, putOut: () => void) {
  client.dropTokenDates?.()
  const leftMs = expiresAt - clock.now()
  const dates = [
    clock.after(leftMs - WARNED_BEFORE_MS, () => client.socket?.emit('token', 'will-expire')),
    clock.after(leftMs, () => client.socket?.emit('token', 'did-expire')),
    clock.after(leftMs + GRACE_MS, putOut),
  ]
  client.dropTokenDates = () => dates.forEach((drop) => drop())
}
