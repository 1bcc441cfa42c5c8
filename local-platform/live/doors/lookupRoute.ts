import type { FastifyInstance } from 'fastify'
import { badRequest } from '../../ground/refusal'
import { queryOf } from '../../ground/http/fields'
import type { Live } from '../live'
import { standingOf } from '../rooms/roomRecords'
import { readGrant } from './admissionGrants'
import { grantIn } from './tokenRoutes'

/** Finds a room by the name in a link, and says what a page needs to know before anybody enters. */
export function lookupRoute(api: FastifyInstance, live: Live) {
  api.get('/element/meeting-by-name', (request) => {
    const { platform, rooms } = live
    const found = rooms.find(queryOf(request).text('name'))
    // Pages read 400, and only that, as "there is no such room".
    if (!found) throw badRequest('There is no room of that name.', { code: 'ROOM_NOT_FOUND' })
    const { record, room } = found
    const { key } = room
    const standing = standingOf(platform.callers.find(request), record)
    const grant = readGrant(platform, grantIn(request))
    const isOver = grant?.roomId === room.id && grant.sittingId !== room.sittingId
    const { passwordHash: _, ownerId: __, createdAt: ___, updatedAt: ____, ...shown } = record
    return {
      meeting: {
        ...shown,
        _id: record.id,
        roomId: key,
        meetingId: key,
        roomPermalink: key,
        roomName: record.name,
        source: 'meeting',
        kind: record.kind ?? 'room',
        ownerBrand: null,
        isNow: room.state !== null,
        meetingEnded: isOver && room.state === null,
        previousSessionEnded: isOver,
        role: standing === 'owner' ? 'host' : standing === 'admin' ? 'cohost' : 'guest',
        requirePassword: Boolean(record.requirePassword),
        waitingRoomEnabled: room.state?.hostControls.waitingRoomEnabled ?? Boolean(record.waitingRoomEnabled),
      },
      notStarted: room.state === null,
    }
  })
}
