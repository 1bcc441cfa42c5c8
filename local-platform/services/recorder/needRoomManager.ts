import { isManagerRole } from '@protocol/roles'
import type { FastifyRequest } from 'fastify'
import { bodyOf } from '../../ground/http/fields'
import { notSignedIn, Refusal } from '../../ground/refusal'
import { readGrant } from '../../live/doors/admissionGrants'
import { grantIn } from '../../live/doors/tokenRoutes'
import { liveOf } from '../../live/live'
import { roleOf } from '../../live/rooms/roles'
import { standingOf } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'

/** The room that a request names, for somebody who runs it: by their account, or as a co-host of this sitting. */
export function needRoomManager(
  platform: Platform,
  request: FastifyRequest,
  roomName: string,
  codes: { missing?: string; forbidden?: string } = {},
) {
  const caller = platform.callers.find(request)
  const grant = readGrant(platform, grantIn(request, bodyOf(request)))
  if (!caller && !grant) throw notSignedIn()
  const found = liveOf(platform).rooms.find(roomName)
  if (!found) throw new Refusal(404, 'This room no longer exists.', { code: codes.missing })
  const { room, record } = found
  const standing = standingOf(caller, record)
  const isOfThisSitting = grant?.roomId === room.id && grant.sittingId === room.sittingId
  const role = room.state && isOfThisSitting ? roleOf(room.state, grant.participantId) : null
  if (!standing && !isManagerRole(role))
    throw new Refusal(403, 'Only a host can do this.', { code: codes.forbidden })
  /** The present host or the room's owner, and no co-host. */
  const isHost = standing === 'owner' || role === 'owner'
  /** Tells the pages of several hosts apart. */
  const askedBy = grant?.participantId ?? caller?.user.id ?? ''
  return { ...found, isHost, askedBy }
}
