import { text } from '@/lib/language/text'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import type { Delivery } from '../mails/deliver'
import { mailRegistrant } from '../mails/registrantMails'
import { type EventRecord, sessionsIn } from '../eventRecords'
import { readMailSettings } from '../eventSettings'
import { findEventState } from '../publicEvent'
import { type Decision, setRegistrationStatus } from './decisions'
import { type Admission, register } from './register'
import { hasSeat, type Registrant, registrationsIn, type StoredRegistration } from './registration'

const pageStateOf = (platform: Platform, sessionId: string) =>
  computeEventPageState(findEventState(platform, sessionId) ?? {}, platform.clock.now())

/** After the event seats no longer count: a replay has room for all. */
export const isOver = (platform: Platform, sessionId: string): boolean =>
  pageStateOf(platform, sessionId).is_ended

/** Whoever gets a seat is mailed their link: it lets nobody into a draft, nor into what is called off. */
export function needWorkingLinks({ status }: EventRecord): void {
  if (status === 'cancelled') throw new Refusal(409, text('This event has been cancelled.'))
  if (status === 'draft')
    throw new Refusal(
      409,
      text(
        'Publish the event first: people are emailed their link at once, and before that it lets nobody in.',
      ),
    )
}

/** After the event there is nothing to join: whoever is approved then wants the replay. */
function mailApproved(platform: Platform, registration: StoredRegistration): Delivery | null {
  const { is_ended, can_watch_replay } = pageStateOf(platform, registration.webinarId)
  if (!is_ended) return mailRegistrant(platform, registration, 'approved')
  if (!can_watch_replay) return mailRegistrant(platform, registration, 'approvedTooLate')
  // Marked as those are to whom the replay was announced, so that nobody gets it twice.
  const timedMails = [...(registration.timedMails ?? []), 'replay']
  return mailRegistrant(platform, registrationsIn(platform).update(registration.id, { timedMails }), 'replay')
}

/** A host adds somebody to the list. After the event that is for the replay, and nobody is invited into what is over. */
export function registerByHost(platform: Platform, session: EventRecord, person: Registrant): Admission {
  if (readMailSettings(session).sendsConfirmation) needWorkingLinks(session)
  const isForReplay = isOver(platform, session.id)
  const admission = register(platform, session, person, { isByHost: true, isForReplay })
  if (!isForReplay || admission.result !== 'created') return admission
  const { registration } = admission
  const mails =
    readMailSettings(session).sendsConfirmation && pageStateOf(platform, session.id).can_watch_replay
  return mails ? { ...admission, mail: mailApproved(platform, registration) } : admission
}

/** Gives a seat to somebody who waits for approval, is on the waitlist or was turned away, and mails the link. */
export function approveRegistration(platform: Platform, registration: StoredRegistration): Decision {
  if (hasSeat(registration)) return { outcome: 'skipped', registration, mail: null }
  needWorkingLinks(sessionsIn(platform).need(registration.webinarId))
  const seat = (more?: Partial<StoredRegistration>) =>
    setRegistrationStatus(platform, registration.id, 'registered', more)
  const isForReplay = isOver(platform, registration.webinarId)
  // Whoever could not come has missed nothing.
  const wasExpected = !isForReplay || registration.attendedLive === true
  const approved = (wasExpected ? seat() : null) ?? (isForReplay ? seat({ type: 'replay' }) : null)
  if (!approved) return { outcome: 'no_seat', registration, mail: null }
  return { outcome: 'approved', registration: approved, mail: mailApproved(platform, approved) }
}
