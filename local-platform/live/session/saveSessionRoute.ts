/*
 * Registers the route through which a host's page puts a session into the room's history. A
 * request has to pass the caller, the room, the caller's standing and the session id before
 * anything is written. What is written then depends on whether the platform already knows the
 * session.
 */
import type { FastifyInstance } from 'fastify'
import { cutText, listOf, recordOf, textOf } from '@protocol/fields'
import { bodyOf } from '../../ground/http/fields'
import { badRequest, forbidden, notFound } from '../../ground/refusal'
import { findSavedSession, keepSession } from '../../workspace/history/savedSessions'
import { standingIn } from '../doors/identifyAsker'
import { needLiveRoom } from '../doors/tokenRoutes'
import type { LivePlatform } from '../live'

const MAX_PARTICIPANTS = 40

/**
 * Cuts each field to a fixed length, since the list comes from the page as it was sent.
 */
function readParticipant(sent: unknown) {
  const { name, email, uid } = recordOf(sent)
  return {
    name: cutText(textOf(name), 160),
    email: cutText(textOf(email), 254),
    uid: cutText(textOf(uid), 128),
  }
}

/**
 * Keeps a session for the room's history. Each host's page sends it on leaving. Where the platform
 * has seen more itself, that counts.
 */
export function saveSessionRoute(api: FastifyInstance, live: LivePlatform) {
  api.post('/rooms/save-meeting-session', (request) => {
    const caller = live.platform.callers.need(request)
    const body = bodyOf(request)
    const found = needLiveRoom(live, body.text('roomId'))
    const { room } = found
    if (!standingIn(live, found, caller)) throw forbidden('Only a host of this room can save its session.')
    const sessionId = cutText(body.text('sessionId'), 128)
    if (!sessionId) throw badRequest('Name the session.')
    const { platform } = live
    const now = platform.clock.now()
    const key = { ownerId: room.ownerId, roomId: room.id, sessionId }
    const name = cutText(body.text('meetingName'), 500)
    const known = findSavedSession(platform, key)
    // Nobody makes up meetings that this room has never held.
    if (!known && room.state?.sessionId !== sessionId) throw notFound('There is no such session.')
    // A known session keeps its stored name, start and participants. Its `lastSeenAt` moves while
    // it is unsaved or still running, so a late repeat cannot stretch it. For a new one the start
    // is held between 0 and now: with now at 1000, 2500 becomes 1000, -5 becomes 0, and a missing
    // start becomes 1000.
    keepSession(platform, key, {
      isSaved: true,
      ...((!known?.isSaved || room.state?.sessionId === sessionId) && { lastSeenAt: now }),
      ...(!known && {
        ...(name && { name }),
        startedAt: Math.max(0, Math.min(now, Math.floor(body.number('startedAt') || now))),
        participants: listOf(body.all.participants).slice(0, MAX_PARTICIPANTS).map(readParticipant),
      }),
    })
    return { success: true, durable: true }
  })
}
