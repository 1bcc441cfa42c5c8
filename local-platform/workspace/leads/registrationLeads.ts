/*
 * Shows event registrations in the shape of leads, so that they can share a list with leads from
 * forms. After a check of the caller's role, the ids are listed in pieces, newest first, and each
 * piece becomes a function. Calling it loads the sessions and earlier attendance for the whole
 * piece at once, and then builds the entries from these.
 */
import type { Caller } from '../../accounts/users/callers'
import { sessionsIn } from '../../events/eventRecords'
import { nounOf, titleOf } from '../../events/eventSettings'
import { sumEarlierAttendance } from '../../events/registrations/attendance'
import { registrationsIn, type StoredRegistration } from '../../events/registrations/registration'
import { oneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { mayByRole, reachOf } from '../entities/entityReach'
import { ENTITY_RULES, entityKind } from '../entities/entityRules'
import { describeEngagement } from './leadScore'

/** What somebody did at all meetings of an event. Empty if they never came. */
function engagementOf(
  { records }: Platform,
  registration: StoredRegistration,
  earlier?: { hasAttended: boolean; hasAsked: boolean; seconds: number },
) {
  const { ownerId, folderId, email, attendedLive, askedQuestion, totalDurationSeconds = 0 } = registration
  // Null adds nothing when it is spread into the entry, so somebody who never came has neither a
  // score nor a `roomId`.
  if (!attendedLive && !earlier?.hasAttended) return null
  const asked = { ownerId, folderId, askerEmail: email }
  const hasAsked = askedQuestion || earlier?.hasAsked
  // Questions are only counted for people who are marked as having asked, which saves a query for
  // the others.
  const questions = hasAsked ? records.of(entityKind('webinar-question')).count(asked) : 0
  // Adds up the time of all sessions: 600 seconds now and 1,200 earlier count as 1,800.
  return describeEngagement(totalDurationSeconds + (earlier?.seconds ?? 0), questions)
}

/** The newest registrations that the caller may see, as pieces of a list of leads. */
export function findRegistrationLeads(platform: Platform, caller: Caller, limit: number) {
  const rule = ENTITY_RULES.get('webinar-registration')
  // A caller without the right gets an empty list instead of a refusal, so their form leads still
  // show.
  if (!rule || !mayByRole(rule, caller, 'view')) return []
  const reach = reachOf(platform, rule, caller, 'view')
  const registrations = registrationsIn(platform)
  // Ordered by `registeredAt`, which the entries carry as `createdAt`. The limit and the later
  // sorting with form leads thus go by the same time.
  return registrations
    .listPieces(reach, { orderBy: 'registeredAt', descending: true, limit })
    .map((ids) => () => showAsLeads(platform, registrations.getAll(ids)))
}

/** The host's private note stays out. */
function showAsLeads(platform: Platform, registrations: readonly StoredRegistration[]) {
  const sessions = sessionsIn(platform).list({
    id: oneOf([...new Set(registrations.map(({ webinarId }) => webinarId))]),
  })
  const sessionsById = new Map(sessions.map((session) => [session.id, session]))
  const earlier = sumEarlierAttendance(
    platform,
    registrations.map(({ id }) => id),
  )
  return registrations.map((registration) => {
    const { id, name, email, phone, company, webinarId } = registration
    // The other answers go into `formData` first, so a custom field named `email` can't replace
    // the registration's own. A custom `phone` or `company` stays only if the registration has
    // none.
    const { host_note: _note, ...answers } = registration.customFields ?? {}
    const session = sessionsById.get(webinarId)
    const engagement = engagementOf(platform, registration, earlier.get(id))
    return {
      id,
      source: 'webinar_registration',
      createdAt: registration.registeredAt,
      webinarId,
      webinarTitle: session ? titleOf(session) : '',
      isOfMeeting: session !== undefined && nounOf(session) === 'meeting',
      replaySignup: registration.type === 'replay',
      formData: { ...answers, name, email, ...(phone && { phone }), ...(company && { company }) },
      ...(engagement && { ...engagement, roomId: session?.roomId }),
    }
  })
}
