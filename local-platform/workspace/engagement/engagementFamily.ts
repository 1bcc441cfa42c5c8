import { eventPagesIn, sessionsIn } from '../../events/eventRecords'
import { isOfLatestMeeting } from '../../events/registrations/attendance'
import { bodyOf } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { badRequest, forbidden } from '../../ground/refusal'
import { isId } from '../../ground/storage/ids'
import { recordKind } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import type { Family, Platform } from '../../platform'

/**
 * How active a person was in an event, or in one meeting of a series. Their page sends this
 * regularly.
 */
export interface Engagement {
  eventId: string
  userId: string
  joinedAt: string
  leftAt: string | null
  speakerSeconds: number
  chatMessages: number
  reactionsGiven: number
  reactionsReceived: number
}

export const ENGAGEMENTS = recordKind<Engagement>('engagement', [['eventId', 'userId'], 'userId'])

const COUNTS = ['speakerSeconds', 'chatMessages', 'reactionsGiven', 'reactionsReceived'] as const
/**
 * More than anybody does between two reports, also when their connection was gone for some minutes.
 */
const MAX_AT_ONCE = 1_000

/**
 * An event's id is public, because it is in the address of its page. So only people in its room can
 * take part.
 */
const isInRoomOf = (platform: Platform, eventId: string, userId: string): boolean =>
  liveOf(platform)
    .rooms.all()
    .some(({ state }) => state?.eventId === eventId && Object.values(state.identities).includes(userId))

export const engagementFamily: Family = {
  routes(api, platform) {
    const { callers, records, events, clock } = platform
    const engagements = records.of(ENGAGEMENTS)

    api.post('/functions/trackEngagement', OPEN_TO_VISITORS, (request) => {
      const { user, accountId } = callers.need(request)
      const body = bodyOf(request)
      const eventId = body.text('eventId')
      if (!isId(eventId)) throw badRequest('This is not the id of an event.')
      const ownerId = ownerOf(platform, eventId) ?? accountId
      const session = sessionsIn(platform).get(eventId)
      const last = engagements.find({ eventId, userId: user.id }, { descending: true })
      const isCurrent = last && (!session || isOfLatestMeeting(session, Date.parse(last.createdAt)))
      const known = isCurrent ? last : null
      // The last report comes after they have left.
      if (!known && !isInRoomOf(platform, eventId, user.id)) throw forbidden()
      const reported = (name: string) =>
        Math.min(MAX_AT_ONCE, Math.max(0, Math.round(body.number(name) ?? 0)))
      const counts = Object.fromEntries(
        COUNTS.map((name) => [name, (known?.[name] ?? 0) + reported(name)]),
      ) as Pick<Engagement, (typeof COUNTS)[number]>
      const leftAt = body.flag('isFinal') ? clock.isoNow() : null
      if (known) engagements.update(known.id, { ...counts, leftAt })
      else {
        const joinedAt = body.text('joinTime') || clock.isoNow()
        engagements.create({ ownerId, eventId, userId: user.id, joinedAt, leftAt, ...counts })
      }
      events.announce('engagement.updated', ownerId, { eventId, userId: user.id, ...counts })
      return { success: true }
    })
  },
}

/** The host's account, because the figures belong to the host and not to the person. */
const ownerOf = (platform: Platform, eventId: string) =>
  (sessionsIn(platform).get(eventId) ?? eventPagesIn(platform).get(eventId))?.ownerId
