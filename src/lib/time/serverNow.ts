/** Smaller differences say nothing: a cache may have kept the answer and its time for a while. */
const NOTICEABLE_MS = 10 * 60_000

/** How far this device's clock is ahead of the server's; 0 for one that is about right. */
let aheadMs = 0

/** Learns from an answer whether this device's clock is wrong. */
export function noteServerTime({ headers }: Response, askedAtMs = Date.now()): void {
  // The device has slept since it asked: the answer, and its time, may be hours old.
  if (Date.now() - askedAtMs > NOTICEABLE_MS) return
  const ahead = Date.now() - Date.parse(headers.get('Date') ?? '')
  if (Number.isFinite(ahead)) aheadMs = Math.abs(ahead) > NOTICEABLE_MS ? ahead : 0
}

/** The server's time, by which events begin, also on a device whose clock is hours off. */
export const serverNow = (): number => Date.now() - aheadMs
