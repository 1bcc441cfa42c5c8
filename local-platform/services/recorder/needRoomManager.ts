import type { FastifyRequest } from 'fastify'
import { bodyOf } from '../../ground/http/fields'
import { notSignedIn, Refusal } from '../../ground/refusal'
import type { PersonAtDoor } from '../../live/doors/describeEntrant'
import { identifyAsker, stillRunsRoom } from '../../live/doors/identifyAsker'
import { grantIn } from '../../live/doors/tokenRoutes'
import { type LivePlatform, liveOf } from '../../live/live'
import { standingOfAccount } from '../../live/people/standingOfAccount'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Platform } from '../../platform'

/**
 * The room that a request names. The caller must run it, by their account or as a co-host during
 * this sitting.
 */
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

/** Whether a person who was admitted before still runs the room, by their current rights. */
export function mayStillManage(live: LivePlatform, room: LiveRoom, person: PersonAtDoor): boolean {
  const { standing, accountUserId } = person
  const present = standing && accountUserId ? standingOfAccount(live, room, accountUserId) : null
  return stillRunsRoom(live, room, { ...person, standing: present })
}
