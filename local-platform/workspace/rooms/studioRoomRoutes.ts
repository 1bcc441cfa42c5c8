/*
 * Lists, creates and deletes the rooms that carry isStudioRoom, under a single path. Each handler
 * first resolves the caller and then goes through the shared room helpers, so reach, permissions
 * and free names follow the same rules as in the rest of the room code. What is sent back for a
 * room passes through roomViewFor, which is built for one caller and must not be kept between
 * requests.
 */
import type { FastifyInstance } from 'fastify'
import { cutText } from '@protocol/fields'
import { normalizeSessionTypeKey } from '@protocol/roles'
import { needUnbooked } from '../../events/schedule/plannedInRoom'
import { bodyOf, type IdRequest } from '../../ground/http/fields'
import { sendList } from '../../ground/http/sendList'
import { notFound } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { needFreeName } from './readRoomChanges'
import { addRoom, needPermission, needRoom, removeRoom, roomsInReach } from './roomAccess'
import { ROOMS } from './roomRecord'
import { roomViewFor } from './showRooms'

const PATH = '/entities/event-folder'

/** The rooms of the quick launch. Pages know them as the entity `EventFolder`; here they are rooms without an address. */
export function studioRoomRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, records } = platform

  api.get(PATH, (request, reply) => {
    const caller = callers.need(request)
    const rooms = records.of(ROOMS)
    const show = roomViewFor(platform, caller)
    // The flag comes after the spread, so nothing in the caller's reach can widen the list to
    // ordinary rooms.
    const pieces = rooms.listPieces({ ...roomsInReach(caller), isStudioRoom: true })
    return sendList(reply, { pieces, read: (ids) => rooms.getAll(ids).map(show) })
  })

  api.post(PATH, (request, reply) => {
    const caller = callers.need(request)
    needPermission(caller, 'studio.manageSession')
    const body = bodyOf(request)
    const name = needFreeName(platform, caller.accountId, body.text('name'))
    // The fallback comes after normalizing and cutting, so a type that ends up empty is stored as
    // "meeting".
    const sessionType = cutText(normalizeSessionTypeKey(body.text('sessionType')), 40) || 'meeting'
    const room = addRoom(platform, caller, { name, sessionType, roomPermalink: '', isStudioRoom: true })
    void reply.code(201)
    return roomViewFor(platform, caller)(room)
  })

  api.delete(`${PATH}/:id`, (request: IdRequest) => {
    const caller = callers.need(request)
    const room = needRoom(platform, caller, request.params.id)
    // An ordinary room within reach gets the same refusal as an unknown id, so this path cannot
    // delete it.
    if (!room.isStudioRoom) throw notFound()
    // Whoever created the room may delete it without the permission; everybody else needs it.
    if (room.createdBy !== caller.user.id) needPermission(caller, 'rooms.delete')
    needUnbooked(platform, room)
    removeRoom(platform, room)
    return { success: true }
  })
}
