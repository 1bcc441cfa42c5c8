import { text } from '@/lib/language/text'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { type EventRecord, sessionsIn } from '../eventRecords'
import { readMailSettings } from '../eventSettings'
import type { Delivery } from '../mails/deliver'
import { mailRegistrant } from '../mails/registrantMails'
import { findEventState } from '../publicEvent'
import { type Decision, setRegistrationStatus } from './decisions'
import { type Admission, register } from './register'
import { hasSeat, type RegistrantDetails, registrationsIn, type StoredRegistration } from './registration'

const pageStateOf = (platform: Platform, sessionId: string) =>
  computeEventPageState(findEventState(platform, sessionId) ?? {}, platform.clock.now())

/** After the event seats don't count, because everybody can watch a replay. */
export const isOver = (platform: Platform, sessionId: string): boolean =>
  pageStateOf(platform, sessionId).is_ended

/**
 * Refuses to approve anybody while links don't work, because each approved person gets their link
 * by mail.
 */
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

/** Mails people their link into the event, and after it the one to the replay. */
export function mailWayIn(
  platform: Platform,
  registration: StoredRegistration,
  kind: 'approved' | 'link',
): Delivery | null {
  const { is_ended, can_watch_replay } = pageStateOf(platform, registration.webinarId)
  if (!is_ended) return mailRegistrant(platform, registration, kind)
  if (!can_watch_replay) return mailRegistrant(platform, registration, `${kind}TooLate`)
  // Also marks the person, so that they don't get the announcement of the replay, too.
  const timedMails = [...(registration.timedMails ?? []), 'replay']
  return mailRegistrant(platform, registrationsIn(platform).update(registration.id, { timedMails }), 'replay')
}

/**
 * Adds somebody to the list for a host. After the event this is for the replay, and no invitation
 * is sent.
 */
export function registerByHost(
  platform: Platform,
  session: EventRecord,
  person: RegistrantDetails,
): Admission {
  if (readMailSettings(session).sendsConfirmation) needWorkingLinks(session)
  const isForReplay = isOver(platform, session.id)
  const admission = register(platform, session, person, { isByHost: true, isForReplay })
  if (!isForReplay || admission.result !== 'created') return admission
  const { registration } = admission
  const mails =
    readMailSettings(session).sendsConfirmation && pageStateOf(platform, session.id).can_watch_replay
  return mails ? { ...admission, mail: mailWayIn(platform, registration, 'approved') } : admission
}

/** Gives a seat to somebody who waits for approval, is on the waitlist or was turned away, and mails the link. */
export function approveRegistration(platform: Platform, registration: StoredRegistration): Decision {
  if (hasSeat(registration)) return { outcome: 'skipped', registration, mail: null }
  needWorkingLinks(sessionsIn(platform).need(registration.webinarId))
  const seat = (more: Pick<StoredRegistration, 'type'>) =>
    setRegistrationStatus(platform, registration.id, 'registered', more)
  const isForReplay = isOver(platform, registration.webinarId)
  // A person who had no seat before the event can't have missed it.
  const wasExpected = !isForReplay || registration.attendedLive === true
  let approved = wasExpected ? seat({ type: 'pre' }) : null
  if (!approved && isForReplay) approved = seat({ type: 'replay' })
  if (!approved) return { outcome: 'no_seat', registration, mail: null }
  return { outcome: 'approved', registration: approved, mail: mailWayIn(platform, approved, 'approved') }
}
