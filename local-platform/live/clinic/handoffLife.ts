import type { HandoffHistoryEvent, HandoffOutcome, HandoffStatus } from '@protocol/clinic'

/**
 * Where the specialist is who has claimed the request. "away" means that they were inside, and may
 * come back.
 */
export type Whereabouts = 'outside' | 'lobby' | 'denied' | 'admitted' | 'inside' | 'away' | 'left' | 'removed'

export interface VisitFacts {
  specialist: Whereabouts
  isDoctorPresent: boolean
  isPatientPresent: boolean
  /**
   * The doctor sees the next patient by now, and the specialist had lost their connection before
   * that.
   */
  isVisitOver: boolean
  /** The time that the status allows has run out. */
  isDue: boolean
}

/** A change of status, and the event under which the history keeps it. */
export type HandoffStep = readonly [status: HandoffStatus, event: string]

/** How long a request may stay in a status. */
export const STATUS_LIMITS_MS: Partial<Record<HandoffStatus, number>> = {
  pending: 60_000,
  waiting: 3 * 60_000,
  reconnecting: 30_000,
  patient_choice: 3 * 60_000,
}

const afterDrop = ({ isDoctorPresent }: VisitFacts): HandoffStep =>
  isDoctorPresent ? ['pending', 'reopened'] : ['patient_choice', 'patient_choice']

/** The next status of a request as people come and go and time passes. Null while it stays as it is. */
export function nextHandoffStep(status: HandoffStatus, facts: VisitFacts): HandoffStep | null {
  const { specialist, isDue } = facts
  // Nobody is called to a patient who has gone: the doctor sees the next one by now.
  const isGivenUp = status === 'reconnecting' ? isDue : specialist !== 'inside'
  if (!facts.isPatientPresent && isGivenUp && ['pending', 'waiting', 'reconnecting'].includes(status))
    return ['ended', 'patient_unidentified']
  // A specialist whose connection broke must not come back to another patient, for whom nobody has
  // called them.
  if (facts.isVisitOver && specialist === 'away' && ['hosting', 'reconnecting'].includes(status))
    return ['ended', 'disconnected']
  switch (status) {
    case 'pending':
      return isDue ? ['expired', 'expired'] : null
    case 'waiting':
      if (specialist === 'inside') return ['hosting', 'joined']
      return specialist === 'denied' || (isDue && specialist !== 'lobby')
        ? ['pending', 'claim_released']
        : null
    case 'hosting':
    case 'reconnecting':
      if (specialist === 'removed' && facts.isPatientPresent) return ['pending', 'removed_reopened']
      if (specialist === 'removed' || specialist === 'left') return ['ended', 'specialist_left']
      if (status === 'hosting') return specialist === 'inside' ? null : ['reconnecting', 'disconnected']
      if (specialist === 'inside') return ['hosting', 'reconnected']
      return isDue ? afterDrop(facts) : null
    case 'patient_choice':
      if (specialist === 'inside') return ['hosting', 'original_specialist_returned']
      if (facts.isDoctorPresent) return ['pending', 'doctor_returned']
      return isDue ? ['ended', 'patient_no_response'] : null
    default:
      return null
  }
}

/** How a request reads in the history. */
export function outcomeOf(
  status: HandoffStatus,
  events: readonly Pick<HandoffHistoryEvent, 'type'>[],
): HandoffOutcome {
  const types = events.map(({ type }) => type)
  const arrivals = types.filter((type) => type === 'joined').length
  if (status === 'expired') return arrivals > 0 ? 'Ended after a drop' : 'Expired unclaimed'
  if (status === 'cancelled') return 'Cancelled'
  if (status !== 'ended') return 'In progress'
  if (arrivals === 0) return 'Cancelled'
  // The last of these events tells whether the specialist was still there when the call ended.
  const lastSign = types.findLast((type) =>
    /joined|connected|specialist_(left|returned)|reopened$/.test(type),
  )
  if (lastSign === 'disconnected' || lastSign?.endsWith('reopened')) return 'Ended after a drop'
  return arrivals > 1 ? 'Claimed after a drop' : 'Completed'
}
