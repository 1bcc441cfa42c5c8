import { text } from '@/lib/language/text'
import { mayMailRegistrant } from '../../accounts/invites/mailLimits'
import { normalizeEmail } from '../../ground/http/fields'
import { cleanPersonName } from '../../ground/personName'
import { badRequest } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { type EventRecord, isVisit } from '../eventRecords'
import { nounOf, readMailSettings, readRegistrationSettings } from '../eventSettings'
import type { Delivery } from '../mails/deliver'
import { mailRegistrant } from '../mails/registrantMails'
import { personalLinkOf } from './personalLinks'
import {
  approvalOf,
  findRegistration,
  hasSeat,
  type RegistrantDetails,
  registrationsIn,
  type StoredRegistration,
} from './registration'
import { raiseVersion } from './seats'
import { isFullForNewcomers, offerFreeSeats } from './waitlist'

/** The result of a registration. `mail` is null if none had to be sent. */
export type Admission =
  | { result: 'created'; registration: StoredRegistration; mail: Delivery | null }
  | { result: 'duplicate'; registration: StoredRegistration }
  | { result: 'full' }

interface Circumstances {
  /** The host adds the person, which is the approval. */
  isByHost?: boolean
  /** The event is over: seats no longer count, and no link is mailed. */
  isForReplay?: boolean
}

/** Whether somebody signed up for an earlier date's replay, and not for the event, which has dates to come. */
export const isOnlyForReplay = (known: StoredRegistration, { isForReplay = false }: Circumstances = {}) =>
  known.type === 'replay' && hasSeat(known) && !isForReplay

/**
 * Gives somebody a seat or a place on the waitlist. An address that is already registered keeps its
 * registration.
 */
export function register(
  platform: Platform,
  session: EventRecord,
  person: RegistrantDetails,
  circumstances: Circumstances = {},
): Admission {
  if (isVisit(platform, session))
    throw badRequest(text('Registration is not required. Please use the link from the host.'))
  const admission = platform.records.transaction((): Admission => {
    const known = findRegistration(platform, session.id, person.email)
    if (known && !isOnlyForReplay(known, circumstances)) return { result: 'duplicate', registration: known }
    const status = chooseStatus(platform, session, circumstances)
    if (!status) return { result: 'full' }
    const type = circumstances.isForReplay ? 'replay' : 'pre'
    const registration = known
      ? registerFromReplay(platform, known, person, status)
      : addRegistration(platform, session, { ...person, type }, status)
    if (status === 'waitlisted') offerFreeSeats(platform, session.id)
    return { result: 'created', registration, mail: null }
  })
  if (admission.result !== 'created') return admission

  const { registration } = admission
  announceRegistration(platform, 'registration.created', registration)
  announceRegistration(platform, `${nounOf(session)}.registrant.created`, registration)
  const { isForReplay, isByHost } = circumstances
  if (!isByHost && !mayMailRegistrant(platform, session.ownerId, registration.email)) {
    registrationsIn(platform).update(registration.id, { awaitsHostProof: true })
    return admission
  }
  if (isForReplay || !readMailSettings(session).sendsConfirmation) return admission
  const waitingMail = registration.status === 'waitlisted' ? 'waitlisted' : 'pending'
  return {
    ...admission,
    mail: mailRegistrant(platform, registration, hasSeat(registration) ? 'confirmation' : waitingMail),
  }
}

/** The status of a new registrant for whom there is a seat. */
export const statusWithSeat = (session: EventRecord, isByHost = false): string =>
  readRegistrationSettings(session).approvalMode === 'manual' && !isByHost ? 'pending_approval' : 'registered'

/** Null if the event is full and has no waitlist. */
function chooseStatus(platform: Platform, session: EventRecord, { isByHost, isForReplay }: Circumstances) {
  if (!isForReplay && isFullForNewcomers(platform, session))
    return readRegistrationSettings(session).hasWaitlist ? 'waitlisted' : null
  return statusWithSeat(session, isByHost)
}

function detailsOf(person: RegistrantDetails, status: string) {
  const [firstName, lastName] = [cleanPersonName(person.firstName), cleanPersonName(person.lastName)]
  return {
    ...person,
    email: normalizeEmail(person.email),
    firstName,
    lastName,
    name: `${firstName} ${lastName}`.trim(),
    status,
    approvalStatus: approvalOf(status),
  }
}

/**
 * Makes a sign-up for the replay of an earlier date one for the event. With a seat, people can still watch that replay.
 * They stay credited to the share link by which they came first, unless they come by another one now.
 */
function registerFromReplay(
  platform: Platform,
  known: StoredRegistration,
  person: RegistrantDetails,
  status: string,
): StoredRegistration {
  const { eventId, attributionType, attributionToken, attributionSrc } = known
  const isStillCredited = attributionToken && !person.attributionToken
  const registration = registrationsIn(platform).update(known.id, {
    ...detailsOf(person, status),
    ...(isStillCredited && { eventId, attributionType, attributionToken, attributionSrc }),
    // The host may have made a note on them.
    customFields: { ...known.customFields, ...person.customFields },
    type: 'pre',
    seatedAt: platform.clock.isoNow(),
    registrationVersion: known.registrationVersion + 1,
    timedMails: [],
  })
  raiseVersion(platform, registration)
  return registration
}

/**
 * Stores a registration with any status, without checking seats or sending mails. Only for sample
 * data.
 */
export function addRegistration(
  platform: Platform,
  session: EventRecord,
  person: RegistrantDetails & Partial<StoredRegistration>,
  status: string,
): StoredRegistration {
  const registration = registrationsIn(platform).create({
    type: 'pre',
    registeredAt: platform.clock.isoNow(),
    customFields: {},
    ...person,
    ...detailsOf(person, status),
    ownerId: session.ownerId,
    webinarId: session.id,
    folderId: session.id,
    registrationVersion: 1,
    linkVersion: 0,
  })
  raiseVersion(platform, registration)
  return registration
}

type RegistrationEvent =
  | `registration.${'created' | 'approved'}`
  | `${'meeting' | 'webinar'}.registrant.created`

/**
 * Sends a registration to webhooks and integrations. The link is only included if it works already.
 */
export function announceRegistration(
  platform: Platform,
  name: RegistrationEvent,
  registration: StoredRegistration,
) {
  const { id, ownerId, webinarId, email, firstName, lastName, phone, approvalStatus } = registration
  platform.events.announce(name, ownerId ?? '', {
    id,
    webinarId,
    email,
    firstName,
    lastName,
    phone,
    status: approvalStatus,
    joinLink: hasSeat(registration) ? personalLinkOf(platform, registration) : null,
  })
}
