import { appointmentHashOf } from '../../live/clinic/visitDoor'
import type { Platform } from '../../platform'
import { type EventRecord, readFirstText, sessionsIn } from '../eventRecords'
import { hasWaitingRoom, nounOf } from '../eventSettings'
import { registrationsIn, type StoredRegistration } from './registration'

const PURPOSE = 'registration'

/**
 * A list instead of a record keeps the token short. The server refuses parts of a path with more
 * than 100 characters.
 */
type TokenContent = [id: string, linkVersion: number]

/**
 * The personal link of a registrant. It is made from a sealed token and not stored, so that nobody
 * can find links in the records.
 */
export function personalLinkOf(platform: Platform, registration: StoredRegistration): string {
  const session = sessionsIn(platform).need(registration.webinarId)
  const token = platform.seals.seal(PURPOSE, [
    registration.id,
    registration.linkVersion ?? 0,
  ] satisfies TokenContent)
  const room = readFirstText(session, 'room_id')
  if (nounOf(session) === 'meeting') {
    const query = new URLSearchParams({ room, type: 'meeting', webinarId: session.id, r: token })
    // Registration for a clinic's visits no longer exists, but older registrants still get
    // reminders.
    return `${platform.origin}/Studio?${query}${appointmentHashOf(platform, session)}`
  }
  const query = new URLSearchParams({ room, type: 'webinar', webinarId: session.id, r: token })
  return `${platform.origin}/${hasWaitingRoom(session) ? 'WaitingRoom' : 'Viewer'}?${query}`
}

interface RegistrationLink {
  /** Null when the host has taken the person off the list, or the link was replaced by a newer one. */
  registration: StoredRegistration | null
  session: EventRecord | null
}

/** Whether a token was made for this registration, whatever has become of either since. */
export const isTokenOf = (platform: Platform, token: unknown, registrationId: string): boolean =>
  platform.seals.open<TokenContent>(PURPOSE, token)?.[0] === registrationId

/** The registration and session of a link. Null if the platform didn't make its token. */
export function openRegistrationLink(platform: Platform, token: unknown): RegistrationLink | null {
  const content = platform.seals.open<TokenContent>(PURPOSE, token)
  if (!Array.isArray(content)) return null
  const [id, linkVersion] = content
  const found = registrationsIn(platform).get(id)
  const registration = (found?.linkVersion ?? 0) === linkVersion ? found : null
  return { registration, session: registration && sessionsIn(platform).get(registration.webinarId) }
}
