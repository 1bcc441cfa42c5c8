import type { FastifyInstance } from 'fastify'
import { cutText, listOf, recordOf, textOf } from '@protocol/fields'
import { bodyOf } from '../../ground/http/fields'
import { badRequest, forbidden } from '../../ground/refusal'
import { recordKind } from '../../ground/storage/records'
import { needRoom } from '../doors/tokenRoutes'
import type { Live } from '../live'
import { standingOf } from '../rooms/roomRecords'

const MOST_PARTICIPANTS = 40

/** A session as the page of one of its hosts saw it when they left. */
export interface SavedSession {
  roomId: string
  sessionId: string
  name: string
  startedAt: number | null
  participants: { name: string; email: string; uid: string }[]
}

export const SAVED_SESSIONS = recordKind<SavedSession>('saved-session', ['sessionId'])

function readParticipant(sent: unknown) {
  const { name, email, uid } = recordOf(sent)
  return {
    name: cutText(textOf(name), 160),
    email: cutText(textOf(email), 254),
    uid: cutText(textOf(uid), 128),
  }
}

/** Keeps a session for the room's history. Each host's page sends it on leaving; the last word counts. */
export function saveSessionRoute(api: FastifyInstance, live: Live) {
  api.post('/rooms/save-meeting-session', (request) => {
    const caller = live.platform.callers.need(request)
    const body = bodyOf(request)
    const { room, record } = needRoom(live, body.text('roomId'))
    if (!standingOf(caller, record)) throw forbidden('Only a host of this room can save its session.')
    const sessionId = cutText(body.text('sessionId'), 128)
    if (!sessionId) throw badRequest('Name the session.')
    const session = {
      name: cutText(body.text('meetingName'), 500),
      startedAt: body.number('startedAt'),
      participants: listOf(body.all.participants).slice(0, MOST_PARTICIPANTS).map(readParticipant),
    }
    const sessions = live.platform.records.of(SAVED_SESSIONS)
    const saved = sessions.find({ sessionId, roomId: room.id })
    if (saved) sessions.update(saved.id, session)
    else sessions.create({ ...session, sessionId, roomId: room.id, ownerId: room.ownerId })
    return { success: true, durable: true }
  })
}
