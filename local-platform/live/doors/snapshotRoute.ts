import type { FastifyInstance } from 'fastify'
import type { SnapshotReply } from '@protocol/room/records'
import { queryOf } from '../../ground/http/fields'
import { forbidden, notFound } from '../../ground/refusal'
import { isKeptOutside } from '../../workspace/rooms/pastMeetings'
import type { LivePlatform } from '../live'
import { roomOfRecorderPass } from '../people/joinAsRecorder'
import { isOutOfSight } from '../people/talks'
import { isShareBlocked } from '../rooms/rights'
import { roleOf } from '../rooms/roles'
import { snapshotFor } from '../rooms/snapshot'
import { readGrant } from './admissionGrants'
import { identifyAsker } from './identifyAsker'
import { grantIn } from './tokenRoutes'

/**
 * The whole state, as the caller may see it. A grant or an account proves who they are, never a
 * query.
 */
export function snapshotRoute(api: FastifyInstance, live: LivePlatform) {
  api.get<{ Params: { name: string } }>('/agora/meeting-state/:name', (request): SnapshotReply => {
    const { platform, rooms } = live
    const found = rooms.find(request.params.name)
    if (!found) throw notFound()
    const { room } = found
    const { state } = room
    const serverNow = platform.clock.now()
    const sentGrant = grantIn(request)
    const { caller, standing, grant } = identifyAsker(live, found, platform.callers.find(request), sentGrant)
    const held = readGrant(platform, sentGrant)
    const isOver = held?.roomId === room.id && held.sittingId !== room.sittingId
    if (isOver && !standing) return { exists: false, serverNow, controlEvent: { type: 'meeting_ended' } }

    const asked = queryOf(request).text('participantId')
    const place = [...room.participants.values()].find(({ person: { participantId, accountUserId } }) => {
      const isOfAccount = caller !== null && accountUserId === caller.user.id
      return participantId === grant?.participantId || (isOfAccount && participantId === asked)
    })
    const own = place && !isOutOfSight(room, place) ? place : undefined
    const isRecorder = roomOfRecorderPass(live, grantIn(request)) === room
    // People who were only let in read nothing yet. Their pages ask again after joining.
    if (!own && !standing && !isRecorder) throw forbidden()
    if (!state) return { exists: false, serverNow }
    if (!own && !isRecorder && caller && isKeptOutside(platform, caller, room)) throw forbidden()

    // People of the workspace may read everything from outside. A co-host from elsewhere only reads
    // talks in which they were.
    const outsider = caller?.accountId === room.ownerId ? null : caller?.user.id
    const readerId = own?.person.participantId ?? outsider ?? grant?.participantId ?? null
    const role = readerId === null ? null : roleOf(state, readerId)
    // For somebody in the room, their role there counts, and not their account.
    const runsRoom = role === 'owner' || role === 'admin' || (standing !== null && !own)
    return {
      exists: true,
      snapshot: snapshotFor(room, state, {
        participantId: readerId,
        runsRoom,
        runsRoomByAccount: runsRoom && standing !== null,
      }),
      serverNow,
      presenterKey: own?.presenterKey,
      controlEvent: null,
      localScreenShareBlocked: readerId !== null && isShareBlocked(state, readerId),
    }
  })
}
