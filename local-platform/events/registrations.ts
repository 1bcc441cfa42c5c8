import { letter } from '../ground/letters'
import type { Platform } from '../platform'
import type { Stored } from '../ground/storage/records'
import { type EventRecord, firstText, sessionsIn } from './eventRecords'
import { entityKind } from '../workspace/entities/entityRules'

/** One person's place at an event. Hosts see and change it as the entity `WebinarRegistration`. */
export interface Registration {
  webinarId: string
  email: string
  name: string
  /** "pending_approval", "waitlisted", "rejected" and "cancelled" have no seat; all others have one. */
  status: string
}

const WITHOUT_SEAT = ['pending_approval', 'waitlisted', 'rejected', 'cancelled', 'removed']

export const registrationsIn = ({ records }: Pick<Platform, 'records'>) =>
  records.of(entityKind<Registration>('webinar-registration'))

export const hasSeat = ({ status }: Registration): boolean => !WITHOUT_SEAT.includes(status)

const PURPOSE = 'registration'

/**
 * What a personal link carries. Nothing is stored of it, so no record gives a seat away. It must stay short: the server
 * takes no path whose parts are longer than 100 characters.
 */
export const registrationTokenOf = ({ seals }: Pick<Platform, 'seals'>, { id }: Stored<Registration>) =>
  seals.seal(PURPOSE, { id })

export interface RegistrationLink {
  /** Null when the host has taken the person off the list. */
  registration: Stored<Registration> | null
  session: EventRecord | null
}

/** Whose link it is; null for a token that the platform never made. */
export function openRegistrationLink(platform: Platform, token: unknown): RegistrationLink | null {
  const content = platform.seals.open<{ id: string }>(PURPOSE, token)
  if (!content) return null
  const registration = registrationsIn(platform).get(content.id)
  return { registration, session: registration && sessionsIn(platform).get(registration.webinarId) }
}

/** Mails the link that lets this person, and nobody else, into the event. */
export function mailPersonalLink(platform: Platform, registration: Stored<Registration>) {
  const session = sessionsIn(platform).need(registration.webinarId)
  const query = new URLSearchParams({
    room: firstText(session, 'room_id'),
    type: 'webinar',
    webinarId: session.id,
    r: registrationTokenOf(platform, registration),
  })
  const title = firstText(session, 'title')
  platform.outbox.send(
    letter({
      to: registration.email,
      subject: `Your link to ${title}`,
      lines: [
        `Hello ${registration.name},`,
        `this is your personal link to “${title}”. Please keep it to yourself.`,
      ],
      links: [{ label: 'Join', address: `${platform.origin}/Viewer?${query}` }],
    }),
  )
}
