/*
 * Decides whether a person sent by another system gets into a webinar, and tells which webinars
 * can take such people. registerFromOutside obtains the session through a callback, admit checks
 * and registers, and outcomeOf chooses the status; a refusal at any of these steps becomes an
 * error answer. The list of open webinars and the check of a single one share upcomingOf, so a
 * webinar that is offered is also accepted as a target while its state stays the same.
 */
import { cutText, idText } from '@protocol/fields'
import type { InboundRegistrationAnswer, InboundTestResult, IntakeWebinar } from '@protocol/webhooks'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { countInvitation } from '../../accounts/invites/mailLimits'
import { type EventRecord, sessionsIn, STILL_TO_COME } from '../../events/eventRecords'
import { nounOf, readRegistrationSettings } from '../../events/eventSettings'
import { findEventState } from '../../events/publicEvent'
import { isOnlyForReplay, register } from '../../events/registrations/register'
import {
  findRegistration,
  registrationsIn,
  type StoredRegistration,
  TURNED_AWAY_STATUSES,
} from '../../events/registrations/registration'
import { needRegistrantEmail } from '../../events/visitors/readRegistrant'
import type { Fields } from '../../ground/http/fields'
import { inPieces } from '../../ground/inPieces'
import { Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { describeRegistrant, describeWebinar } from './eventPayloads'

/** The state of the webinar's own registration page. Open webinars accept registrations, too. */
const pageStateOf = (platform: Platform, session: EventRecord) =>
  computeEventPageState(
    { ...findEventState(platform, session.id), registration_not_required: false },
    platform.clock.now(),
  )

/**
 * `ended` depends on the clock, so it can turn true without a change to the record. It is also
 * true for cancelled webinars.
 */
export const describeIntakeWebinar = (platform: Platform, session: EventRecord): IntakeWebinar => ({
  ...describeWebinar(platform, session),
  approval_required: readRegistrationSettings(session).approvalMode === 'manual',
  ended: session.status === 'cancelled' || pageStateOf(platform, session).is_ended,
})

/** Each takes about a millisecond. */
const SHOWN_AT_ONCE = 10

/** Of these sessions, the future webinars with open registration. */
const upcomingOf = (platform: Platform, sessions: readonly EventRecord[]): IntakeWebinar[] =>
  sessions
    .filter((session) => nounOf(session) === 'webinar')
    // A past webinar counts as over, even if nobody ever started it.
    .filter((session) => pageStateOf(platform, session).registration_state !== 'closed')
    .map((session) => describeIntakeWebinar(platform, session))
    .filter(({ ended }) => !ended)

/**
 * Puts id and owner into one query, so a webinar of another workspace gives the same false as a
 * missing or finished one.
 */
export const isUpcomingWebinar = (platform: Platform, ownerId: string, id: string): boolean =>
  upcomingOf(platform, sessionsIn(platform).list({ ...STILL_TO_COME, id, ownerId })).length > 0

/** The webinars of a workspace whose registration is open, soonest first. Full ones are among them. */
export async function listOpenWebinars(platform: Platform, ownerId: string): Promise<IntakeWebinar[]> {
  const sessions = sessionsIn(platform)
  const upcoming: IntakeWebinar[] = []
  const show = (ids: readonly string[]) => upcomingOf(platform, sessions.getAll(ids))
  // The pieces hold only ids. The records are read when their turn comes, so a change made in the
  // meantime is taken into account.
  for (const ids of sessions.listPieces({ ...STILL_TO_COME, ownerId }))
    upcoming.push(...(await inPieces(ids, SHOWN_AT_ONCE, show)))
  // Compares the starts as text, which is time order as long as they share one ISO form. A webinar
  // without a start comes first.
  return upcoming.toSorted((one, other) => (one.starts_at ?? '').localeCompare(other.starts_at ?? ''))
}

function admit(platform: Platform, session: EventRecord, body: Fields): [StoredRegistration, isNew: boolean] {
  // Must come before the next check, which would report a cancelled webinar as ended.
  if (session.status === 'cancelled') throw new Refusal(409, 'This webinar was cancelled.')
  if (describeIntakeWebinar(platform, session).ended) throw new Refusal(409, 'This webinar has ended.')
  const person = {
    email: needRegistrantEmail(body),
    firstName: body.needText('firstName', 'A first name is required.'),
    lastName: body.text('lastName'),
    // Many systems send both as numbers.
    phone: cutText(idText(body.all.phone), 40),
    externalId: cutText(idText(body.all.externalId), 200) || undefined,
  }
  // Looked up before the page is asked whether it takes registrations, so a repeated request still
  // succeeds after registration has closed. Someone registered only for the replay goes on below
  // and is registered like a new person.
  const known = findRegistration(platform, session.id, person.email)
  if (known && TURNED_AWAY_STATUSES.includes(known.status))
    throw new Refusal(409, 'The host has taken this person off the list.')
  // A person who has registered before gets the other system's id, so that it can find them.
  if (known && !isOnlyForReplay(known))
    return [
      registrationsIn(platform).update(known.id, { externalId: person.externalId ?? known.externalId }),
      false,
    ]
  const page = pageStateOf(platform, session)
  if (!page.can_register) throw new Refusal(409, page.registration_message)
  // Reached only by people who are about to be registered, so repeats for known ones don't use up
  // the count. It has already been counted if the webinar then turns out to be full.
  countInvitation(platform, session.ownerId, person.email, { isListed: true })
  const admission = register(platform, session, person)
  // The page state doesn't settle this; register has the last word. People on a waiting list don't
  // end here, but come back as a registration with the status waitlisted.
  if (admission.result === 'full') throw new Refusal(409, 'This webinar is full.')
  return [admission.registration, true]
}

function outcomeOf(
  { status }: StoredRegistration,
  isNew: boolean,
): [number, InboundRegistrationAnswer['status']] {
  // Checked before isNew, because somebody still waiting gets 202 on every repeat. An admitted
  // person gets 201 the first time and 200 after that.
  if (status === 'pending_approval' || status === 'waitlisted') return [202, status]
  return isNew ? [201, 'registered'] : [200, 'already_registered']
}

/** Registers a person for another system. Refusals have the same form as successful answers. */
export function registerFromOutside(
  platform: Platform,
  needSession: () => EventRecord,
  body: Fields,
): InboundTestResult {
  try {
    // Called inside the try, so that a wrong secret or a deleted webinar is answered like any
    // other refusal.
    const session = needSession()
    const [registration, isNew] = admit(platform, session, body)
    const [httpStatus, status] = outcomeOf(registration, isNew)
    const registrant = describeRegistrant(platform, registration)
    return {
      http_status: httpStatus,
      response: { status, registrant, webinar: describeWebinar(platform, session) },
    }
  } catch (error) {
    // Only a refusal has a status and a message to pass on. Other errors go up to the caller
    // unchanged.
    if (!(error instanceof Refusal)) throw error
    return { http_status: error.status, response: { status: 'error', message: error.message } }
  }
}
