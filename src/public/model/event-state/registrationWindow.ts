/*
 * Decides from a record's opening and closing instants, in epoch milliseconds, whether
 * registration is open at `now`, and returns both instants as ISO texts, or null where the record
 * has none.
 */
import { serverNow } from '@/lib/time/serverNow'
import { fieldsOf, firstInstant, type EventLike } from '../eventFields'

export interface RegistrationWindowState {
  state: 'open' | 'closed' | 'not_open'
  opens_at: string | null
  closes_at: string | null
}

const toIso = (instant: number | null) => (instant === null ? null : new Date(instant).toISOString())

/** Whether people can register now. A stored state counts only for events without such times. */
export function registrationWindow(event: EventLike = {}, now = serverNow()): RegistrationWindowState {
  const fields = fieldsOf(event)
  const opensAt = firstInstant(fields, 'registration_opens_at', 'registrationOpensAt')
  const closesAt = firstInstant(fields, 'registration_closes_at', 'registrationClosesAt')
  const judge = (): RegistrationWindowState['state'] => {
    // Closing is tested first, so it wins even if it lies before the opening. At the exact closing
    // instant the state is already 'closed'; at the exact opening instant it is no longer
    // 'not_open'.
    if (closesAt !== null && now >= closesAt) return 'closed'
    if (opensAt !== null && now < opensAt) return 'not_open'
    const stored = fields.registration_state
    const isStoredUsed = opensAt === null && closesAt === null
    return isStoredUsed && (stored === 'closed' || stored === 'not_open') ? stored : 'open'
  }
  return { state: judge(), opens_at: toIso(opensAt), closes_at: toIso(closesAt) }
}
