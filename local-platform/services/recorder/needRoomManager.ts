import type { FastifyRequest } from 'fastify'
import { bodyOf } from '../../ground/http/fields'
import { notSignedIn, Refusal } from '../../ground/refusal'
import { identifyAsker } from '../../live/doors/identifyAsker'
import { grantIn } from '../../live/doors/tokenRoutes'
import { liveOf } from '../../live/live'
import type { Platform } from '../../platform'

/** The room that a request names, for somebody who runs it: by their account, or as a co-host of this sitting. */
export function needRoomManager(
  platform: Platform,
  request: FastifyRequest,
  roomName: string,
  codes: { missing?: string; forbidden?: string } = {},
) {
  const live = liveOf(platform)
  const caller = platform.callers.find(request)
  const sentGrant = grantIn(request, bodyOf(request))
  if (!caller && !sentGrant) throw notSignedIn()
  const found = live.rooms.find(roomName)
  if (!found) throw new Refusal(404, 'This room no longer exists.', { code: codes.missing })
  const { standing, role, grant, runsRoom, person } = identifyAsker(live, found, caller, sentGrant)
  if (!runsRoom) throw new Refusal(403, 'Only a host can do this.', { code: codes.forbidden })
  /** The present host or the room's owner, and no co-host. */
  const isHost = standing === 'owner' || role === 'owner'
  /** Tells the pages of several hosts apart. */
  const askedBy = grant?.participantId ?? caller?.user.id ?? ''
  return { ...found, standing, isHost, askedBy, person }
}
