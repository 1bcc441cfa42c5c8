/*
 * Serves the assistant's chat over HTTP: one route answers a message as an event stream, and the
 * others list, show, delete or confirm within stored conversations. `takeTurn` computes and stores
 * the whole answer before the stream is built, so the stream only replays a finished result.
 * Routes with an id go through `needOwn`, which looks a conversation up by id and owner together,
 * so somebody else's id gives the same 404 as an unknown one.
 */
import { Readable } from 'node:stream'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { cutText, numberOf } from '@protocol/fields'
import type { OxaChatStreamEvent } from '@protocol/oxa/records'
import { text } from '@/lib/language/text'
import { normalizeZoneName } from '@/lib/time/wallClock'
import { bodyOf, type IdRequest } from '../../ground/http/fields'
import { badRequest } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { answered, needOxaCaller } from '../oxaCallers'
import { CONVERSATIONS, showConversation } from './conversations'
import { decide, needConversation, takeTurn } from './turns'

const LONGEST_MESSAGE = 4_000
const MAX_LISTED = 50

function answerChat(platform: Platform, request: FastifyRequest): OxaChatStreamEvent[] {
  const caller = needOxaCaller(platform, request)
  const body = bodyOf(request)
  // Trimming comes before the check, so a message of spaces alone is refused as empty.
  const message = cutText(body.text('message').trim(), LONGEST_MESSAGE)
  if (!message) throw badRequest(text('Type a question first.'), { code: 'empty' })
  // If a page sends both ids, the session wins. `takeTurn` reads the subject only when it starts a
  // new conversation; a known one keeps what it was about.
  const [oxaSessionId, recordingId] = [body.text('oxaSessionId'), body.text('recordingId')]
  const recording = recordingId ? { recordingId } : null
  const { conversation, reply } = takeTurn(platform, caller, {
    message,
    questionId: cutText(body.text('questionId'), 64) || undefined,
    earlierQuestionId: cutText(body.text('earlierQuestionId'), 64),
    zone: normalizeZoneName(body.text('timezone')),
    conversationId: body.text('conversationId'),
    subject: oxaSessionId ? { oxaSessionId } : recording,
  })
  const { id, about, pendingAction } = showConversation(conversation)
  // An answer with two steps gives four events: thinking, two tools, done. Only the last one
  // carries the reply and the card to confirm.
  return [
    { type: 'step', kind: 'thinking' },
    ...(reply.steps ?? []).map(
      (step) => ({ type: 'step', kind: 'tool', text: step.text, vars: step.vars }) as const,
    ),
    { type: 'done', reply, conversation: { id, about }, pendingAction },
  ]
}

/** The conversations of the assistant's drawer. */
export function chatRoutes(api: FastifyInstance, platform: Platform) {
  const conversations = platform.records.of(CONVERSATIONS)
  const needOwn = (request: IdRequest) =>
    needConversation(platform, needOxaCaller(platform, request), request.params.id)

  api.post('/oxa/chat', (request, reply) => {
    const events = answerChat(platform, request)
    // A test can end the stream after some events, like a lost connection.
    const count = numberOf(platform.faults.switched('oxa.chat.cut')?.afterEvents, events.length)
    // A blank line ends each event, and JSON escapes line breaks, so a reply of several paragraphs
    // stays one event.
    const stream = Readable.from(events.slice(0, count).map((event) => `data: ${JSON.stringify(event)}\n\n`))
    return reply.type('text/event-stream').header('Cache-Control', 'no-store').send(stream)
  })

  api.get('/oxa/conversations', (request) => {
    const ownerId = needOxaCaller(platform, request).user.id
    const listed = conversations.list(
      { ownerId },
      { orderBy: 'lastMessageAt', descending: true, limit: MAX_LISTED },
    )
    return answered(
      listed.map(({ id, title, about, lastMessageAt }) => ({ id, title, about, lastMessageAt })),
    )
  })

  api.get('/oxa/conversations/:id', (request: IdRequest) => answered(showConversation(needOwn(request))))

  api.delete('/oxa/conversations/:id', (request: IdRequest) => {
    conversations.remove(needOwn(request).id)
    return answered(null)
  })

  api.post('/oxa/conversations/:id/confirm', (request: IdRequest) => {
    const [caller, body] = [needOxaCaller(platform, request), bodyOf(request)]
    // Anything but the exact word `confirm` drops the action.
    return answered(
      decide(platform, caller, needOwn(request), body.text('actionId'), body.text('decision') === 'confirm'),
    )
  })
}
