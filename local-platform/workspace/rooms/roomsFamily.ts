import { textOf } from '@protocol/fields'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { USERS } from '../../accounts/users/users'
import { noneOf } from '../../ground/storage/conditions'
import { liveOf } from '../../live/live'
import type { Family, Platform } from '../../platform'
import { ROOMS } from './roomRecord'
import { roomRoutes } from './roomRoutes'
import { seedRooms } from './seedRooms'
import { studioRoomRoutes } from './studioRoomRoutes'

/**
 * Counts each room's sessions and participants. Each person counts once per session, however often
 * and with how many devices they come.
 */
function countUse(platform: Platform) {
  const { events, records } = platform
  const rooms = records.of(ROOMS)
  const counted = new Map<string, Set<unknown>>()
  events.on('room.started', ({ data, at }) => {
    const room = rooms.get(textOf(data.roomId))
    if (room) rooms.update(room.id, { lastLaunchedAt: at, launchCount: (room.launchCount ?? 0) + 1 })
  })
  events.on('participant.joined', ({ data }) => {
    const room = rooms.get(textOf(data.roomId))
    if (!room) return
    const state = liveOf(platform).rooms.byId(room.id)?.state
    const person = state?.personKeys[textOf(data.participantId)]?.[0] ?? data.participantId
    if (counted.get(room.id)?.has(person)) return
    counted.set(room.id, (counted.get(room.id) ?? new Set()).add(person))
    rooms.update(room.id, { participantCount: (room.participantCount ?? 0) + 1 })
  })
  events.on('room.ended', ({ data }) => counted.delete(textOf(data.roomId)))
  events.on('platform.reset', () => counted.clear())
}

/** Earlier versions made the quick meetings of clinics, whose links doctors have handed out for good, without a waiting room. */
function closeEarlierQuickRooms({ records }: Platform) {
  const rooms = records.of(ROOMS)
  const partners = records.of(USERS).list({ partnerProfile: noneOf([null]) })
  for (const { id: ownerId } of partners.filter(isClinicTelehealthAccount)) {
    const open = { ownerId, isStudioRoom: true, sessionType: 'meeting', waitingRoomEnabled: null } as const
    for (const { id } of rooms.list(open)) rooms.update(id, { waitingRoomEnabled: true })
  }
}

/** Rooms as records: made, changed, listed and deleted in the console. */
export const roomsFamily: Family = {
  routes(api, platform) {
    roomRoutes(api, platform)
    studioRoomRoutes(api, platform)
    countUse(platform)
    closeEarlierQuickRooms(platform)
  },
  seed: seedRooms,
}
