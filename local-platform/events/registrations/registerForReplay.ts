import type { Platform } from '../../platform'
import type { EventRecord } from '../eventRecords'
import { setRegistrationStatus } from './decisions'
import { type Admission, register, statusWithSeat } from './register'
import { findRegistration, type RegistrantDetails, WAITING_STATUSES } from './registration'

/**
 * Registers somebody after the event. People from the waitlist get the same as strangers, because a
 * replay has no limited seats.
 */
export function registerForReplay(
  platform: Platform,
  session: EventRecord,
  person: RegistrantDetails,
): Admission {
  const known = findRegistration(platform, session.id, person.email)
  const status = statusWithSeat(session)
  if (!known || !WAITING_STATUSES.includes(known.status) || known.status === status)
    return register(platform, session, person, { isForReplay: true })
  const registration = setRegistrationStatus(platform, known.id, status, { type: 'replay' })
  return { result: 'duplicate', registration: registration ?? known }
}
