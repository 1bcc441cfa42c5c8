/*
 * Turns the state of a handoff into one sentence or null. The first check that matches wins, so
 * their order is part of the result: staff leave before the sentences about the patient's decision
 * are reached.
 */
import type { WarmHandoff } from '@protocol/clinic'
import { text } from '@/lib/language/text'
import { SPECIALIST_WAITING_STATUSES } from '@/lib/studio/specialistRequest'

const JOINING_SHORTLY = text('A specialist will be joining shortly.')

/** How a request stands, in an English sentence; staff get the neutral ones only. Null when there is nothing to say. */
export function specialistRequestStatusLine(handoff: WarmHandoff | null, isStaff: boolean): string | null {
  if (!handoff) return null
  const { status, notificationPending, patientRequested, reopenCount = 0, admitted, doctorLeft } = handoff
  const isOpen = SPECIALIST_WAITING_STATUSES.includes(status)
  // A handoff that is waiting and already admitted is no longer awaited, so staff get null for it.
  // The patient can still be told that a specialist is joining if patientRequested is set, because
  // that check looks at isOpen instead.
  const isAwaited = isOpen && !(status === 'waiting' && admitted)
  if (status === 'pending' && notificationPending) return text("We're checking the specialist request.")
  if (isStaff) return isAwaited ? JOINING_SHORTLY : null
  if (status === 'patient_choice' || status === 'patient_retry')
    return text('The specialist disconnected. The patient is deciding what to do.')
  if (status === 'patient_ending') return text('The visit is ending.')
  if (patientRequested && isOpen) return JOINING_SHORTLY
  if (status === 'expired' && (reopenCount > 0 || doctorLeft))
    return text('No specialist claimed this request. Please contact your clinic.')
  // An awaited handoff with a reopenCount of 1 gets this sentence; with 0, or with no count at
  // all, it falls through to the plain one below.
  if (status === 'reconnecting' || (isAwaited && reopenCount > 0))
    return text('Reconnecting you with a specialist.')
  return isAwaited ? JOINING_SHORTLY : null
}
