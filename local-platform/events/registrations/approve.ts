import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import type { Platform } from '../../platform'
import type { Delivery } from '../mails/deliver'
import { mailRegistrant } from '../mails/registrantMails'
import { findEventState } from '../publicEvent'
import { type Decision, setRegistrationStatus } from './decisions'
import { hasSeat, registrationsIn, type StoredRegistration } from './registration'

/** After the event there is nothing to join: whoever is approved then wants the replay. */
function mailApproved(platform: Platform, registration: StoredRegistration): Delivery | null {
  const event = findEventState(platform, registration.webinarId) ?? {}
  const { is_ended, can_watch_replay } = computeEventPageState(event, platform.clock.now())
  if (!is_ended) return mailRegistrant(platform, registration, 'approved')
  if (!can_watch_replay) return mailRegistrant(platform, registration, 'approvedTooLate')
  // Marked as those are to whom the replay was announced, so that nobody gets it twice.
  const timedMails = [...(registration.timedMails ?? []), 'replay']
  return mailRegistrant(platform, registrationsIn(platform).update(registration.id, { timedMails }), 'replay')
}

/** Gives a seat to somebody who waits for approval, is on the waitlist or was turned away, and mails the link. */
export function approveRegistration(platform: Platform, registration: StoredRegistration): Decision {
  if (hasSeat(registration)) return { outcome: 'skipped', registration, mail: null }
  const approved = setRegistrationStatus(platform, registration.id, 'registered')
  if (!approved) return { outcome: 'no_seat', registration, mail: null }
  return { outcome: 'approved', registration: approved, mail: mailApproved(platform, approved) }
}
