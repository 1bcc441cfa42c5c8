import type { FastifyInstance } from 'fastify'
import type { Socket } from 'socket.io'
import { cutText, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { bodyOf, queryOf } from '../../ground/http/fields'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { badRequest, notFound } from '../../ground/refusal'
import { holding } from '../../ground/storage/conditions'
import { readGrant } from '../doors/admissionGrants'
import { grantIn, needLiveRoom } from '../doors/tokenRoutes'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { findRoomRecord, standingOf } from '../rooms/roomRecords'
import { FEEDBACK } from './feedback'
import { findNextSession } from './findNextSession'
import { hasHadSeveralTalks, listRunning, type EndedRun, RUNS, watchersOf } from './runs'

/**
 * The start of the run that still goes on under this session id; null when there is none. Without
 * `startedAt` the webinar is meant: it is over even if its hosts stay in the room after it.
 */
function findRunning({ state }: LiveRoom, sessionId: string, startedAt: number | null): number | null {
  if (state?.sessionId !== sessionId || (startedAt === null && state.webinarEndedAt)) return null
  return listRunning(state).find((running) => startedAt === null || running === startedAt) ?? null
}

/** A session's id cannot be guessed: knowing it shows that somebody took part. */
function findEnded({ platform }: LivePlatform, room: LiveRoom, sessionId: string, startedAt: number | null) {
  const match = { roomId: room.id, sessionIds: holding([sessionId]) }
  const runs = platform.records.of(RUNS).list(match, { orderBy: 'startedAt' })
  return runs.find((run) => run.startedAt === startedAt) ?? runs.at(-1) ?? null
}

/** Rounded as in the meeting history; 0 is "under a minute". */
const minutesOf = ({ startedAt, endedAt }: EndedRun) =>
  endedAt - startedAt < 60_000 ? 0 : Math.round((endedAt - startedAt) / 60_000)

/** What the exit page asks: the numbers of a run, the room's next session, and a place for feedback. */
export function recapRoutes(api: FastifyInstance, live: LivePlatform) {
  const { callers, clock, records, events } = live.platform
  const feedbackLimit = new RateLimit(clock.now, { allowed: 2_000, windowMs: 3_600_000 })
  events.on('platform.reset', () => feedbackLimit.clear())

  api.get('/meeting/session-recap', (request) => {
    const query = queryOf(request)
    const { room, record } = needLiveRoom(live, query.text('roomKey'))
    const asked = [query.text('sessionId'), query.number('runStartMs')] as const
    const liveSinceMs = findRunning(room, ...asked)
    const caller = callers.find(request)
    const isHost = standingOf(caller, record) !== null
    if (liveSinceMs !== null && room.state)
      return {
        recap: {
          status: 'live',
          liveSinceMs,
          liveElapsedMs: clock.now() - liveSinceMs,
          watchSupported: true,
          ...(!isHost && hasHadSeveralTalks(room.state, liveSinceMs) && { isOfSeveral: true }),
        },
      }

    const run = findEnded(live, room, ...asked)
    if (!run) throw notFound('There is no such session.')
    const grant = readGrant(live.platform, grantIn(request))
    const isOwnEnd =
      (caller !== null && caller.user.id === run.endedByUserId) ||
      (grant?.roomId === room.id && grant.participantId === run.endedByParticipantId)
    const { audience, chatMessages } = run
    const recap = {
      status: 'ready',
      liveSinceMs: run.startedAt,
      durationMinutes: minutesOf(run),
      endedByYou: isOwnEnd,
      endedByNobody: !run.endedByUserId && !run.endedByParticipantId,
    }
    if (isHost) return { recap: { ...recap, forHost: true, audience, chatMessages } }
    return { recap: { ...recap, ...(run.hadSeveralTalks && { isOfSeveral: true }) } }
  })

  api.get('/meeting/next-session', async (request) => {
    const query = queryOf(request)
    const { record } = needLiveRoom(live, query.text('roomKey'))
    const caller = callers.find(request)
    // A co-host from outside has no part in what the workspace plans next.
    const forHost = caller?.accountId === record.ownerId && standingOf(caller, record) !== null
    const next = await findNextSession(live.platform, record, {
      hostId: forHost ? caller.user.id : null,
      leftId: query.text('webinarId'),
    })
    // Co-hosts see their sessions on the first page of the console; its schedule is closed to them.
    return { next, forHost, hasSchedule: forHost && caller.role !== 'cohost' }
  })

  api.post('/meeting/submit-feedback', (request) => {
    const body = bodyOf(request)
    const { room } = needLiveRoom(live, body.text('roomId'))
    const rating = body.number('meetingExperience') ?? 0
    if (![1, 2, 3, 4, 5].includes(rating)) throw badRequest('Choose a rating before submitting feedback.')
    countTry(feedbackLimit, room.id, 'Feedback could not be saved.', 'RATE_LIMITED')
    records.of(FEEDBACK).create({
      ownerId: room.ownerId,
      roomId: room.id,
      sessionId: cutText(body.text('sessionId'), 200),
      rating,
      name: cutText(body.text('name'), 160),
      comment: cutText(body.text('feedback'), 2_000),
    })
    return { success: true }
  })
}

/** Lets an exit page hear of the end of the run that its person has left. */
export function answerRecapWatchers(live: LivePlatform, socket: Socket) {
  socket.on('session-recap:watch', async (payload: unknown, answer: unknown) => {
    const { roomKey, sessionId, runStartMs } = recordOf(payload)
    const room = findRoomRecord(live.platform, textOf(roomKey)) && needLiveRoom(live, textOf(roomKey)).room
    const asked = [textOf(sessionId), numberOrNull(runStartMs)] as const
    const running = room ? findRunning(room, ...asked) : null
    if (room && running !== null) await socket.join(watchersOf(room.id, running))
    // A run that has just ended is confirmed too: the page then asks for its numbers at once.
    const ok = !!room && (running !== null || findEnded(live, room, ...asked) !== null)
    if (typeof answer === 'function') answer({ ok })
  })
}
