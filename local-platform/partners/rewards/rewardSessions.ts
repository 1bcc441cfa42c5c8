import { textOf } from '@protocol/fields'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { USERS } from '../../accounts/users/users'
import { shareLinksIn } from '../../events/campaigns/campaignRecords'
import { isSessionOf, sessionsIn } from '../../events/eventRecords'
import { registrationsIn } from '../../events/registrations/registration'
import { normalizeEmail } from '../../ground/http/fields'
import { recordKind } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import type { Standing } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { rewardActivity } from './grants'

/** Somebody who was in the session that a room holds now. It is stored, so that a restart costs nobody a reward. */
interface Presence {
  roomId: string
  /** The same for one person on two devices, as far as that can be told. */
  person: string
  /** Null for a guest. */
  userId: string | null
  standing: Standing
  inviterId: string | null
}

const PRESENCES = recordKind<Presence>('reward-presence', [['roomId', 'person']])

/** Who brought somebody that is registered for an event in this room: the holder of their share link, else its owner. */
function findInviter(platform: Platform, ownerId: string, roomId: string, email: string): string | null {
  const registration = registrationsIn(platform)
    .list({ ownerId, email }, { descending: true })
    .find(({ webinarId }) => {
      const session = sessionsIn(platform).get(webinarId)
      return session && !session.endedAt && isSessionOf(platform, session, roomId)
    })
  if (!registration) return null
  const { eventId, attributionToken: token } = registration
  const link = eventId && token ? shareLinksIn(platform).find({ eventId, token, status: 'active' }) : null
  const holder = link && platform.records.of(USERS).find({ email: normalizeEmail(link.holderEmail) })
  return holder && hasProvedAddress(holder) ? holder.id : ownerId
}

function notePresence(platform: Platform, roomId: string, participantId: string) {
  const room = liveOf(platform).rooms.byId(roomId)
  const place =
    room?.audience.seats.get(participantId)?.place ??
    [...(room?.places.values() ?? [])].find(({ person }) => person.participantId === participantId)
  if (!room || !place) return
  const userId = place.person.accountUserId ?? null
  const email = normalizeEmail(place.email ?? '')
  const key = { roomId, person: email || userId || participantId }
  const presences = platform.records.of(PRESENCES)
  const known = presences.find(key)
  const { standing } = place
  if (known) {
    if (userId && !known.userId) presences.update(known.id, { userId, standing })
    return
  }
  const inviterId = email && !standing ? findInviter(platform, room.ownerId, roomId, email) : null
  presences.create({ ...key, ownerId: room.ownerId, userId, standing, inviterId })
}

function rewardSession(platform: Platform, roomId: string, sessionId: string) {
  const { records } = platform
  const people = records.of(PRESENCES).list({ roomId })
  records.of(PRESENCES).removeWhere({ roomId })
  if (people.length < 2) return
  const host = people.find(({ standing }) => standing === 'owner') ?? people.find(({ standing }) => standing)
  const isUser = (id: string | null): id is string => id !== null && records.of(USERS).get(id) !== null
  for (const presence of people) {
    const { userId, inviterId } = presence
    if (isUser(userId)) rewardActivity(platform, userId, presence === host ? 'host' : 'attend', sessionId)
    if (isUser(inviterId) && inviterId !== userId) rewardActivity(platform, inviterId, 'invite', sessionId)
  }
}

/** When a session ends in which people met, rewards its host, those who attended and those who invited them. */
export function rewardSessions(platform: Platform) {
  const { events, records } = platform
  events.on('participant.joined', ({ data }) =>
    notePresence(platform, textOf(data.roomId), textOf(data.participantId)),
  )
  events.on('room.ended', ({ data }) =>
    records.together(() => rewardSession(platform, textOf(data.roomId), textOf(data.sessionId))),
  )
}
