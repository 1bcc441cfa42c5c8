/*
 * Admits a group of guests at once and boils the answers down to one result. Guests who no longer
 * wait are dropped first, the rest are tried in parallel, and failures are then counted.
 */
import { hasAlreadyLeft, type HostCommandResult } from '@/entry/waiting-room/host/HostCommandResult'
import { text } from '@/lib/language/translate'

type Admit = (odId: string) => Promise<HostCommandResult>

/**
 * Turns a rejection into a failed result, so `Promise.all` below waits for the other guests too.
 */
const tryToAdmit = (admit: Admit, id: string): Promise<HostCommandResult> =>
  admit(id).catch((error: unknown) => ({
    ok: false,
    message: (error instanceof Error && error.message) || text('Unable to admit the guest.'),
  }))

/** Lets in those of one wave of arrivals who still wait, and sums up how that went. */
export async function admitArrivals(
  ids: readonly string[],
  isPending: (id: string) => boolean,
  admit: Admit,
): Promise<HostCommandResult> {
  const tried = ids.filter(isPending)
  if (tried.length === 0)
    return ids.length === 1
      ? {
          ok: false,
          code: 'guest_not_waiting',
          message: text('This guest is no longer in the waiting room.'),
        }
      : { ok: false, code: 'no_guests_waiting', message: text('No guests are waiting right now.') }
  const results = await Promise.all(tried.map((id) => tryToAdmit(admit, id)))
  if (ids.length === 1) return results[0] ?? {}
  // Guests who left are no failures, but they stay in the total. With 3 tried, 1 gone and 2
  // refused, the message says 2 of 3.
  const failures = results.filter((result) => result.ok === false && !hasAlreadyLeft(result))
  const [first] = failures
  if (!first) return { ok: true }
  if (failures.length === tried.length)
    return { ...first, message: first.message ?? text('Unable to admit the waiting guests.') }
  return {
    ok: false,
    message: text('{count} of {total} guests could not be admitted. Open Attendees to retry.'),
    messageVars: { count: failures.length, total: tried.length },
  }
}
