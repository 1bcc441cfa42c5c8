import { textOf } from '@protocol/fields'
import type {
  OxaChatMessage,
  OxaChatStreamEvent,
  OxaConversation,
  OxaConversationDigest,
  OxaDecision,
  OxaDoneEvent,
  OxaRecapDigest,
  OxaSessionRecap,
  OxaStepEvent,
} from '@protocol/oxa/records'
import { ApiError } from '@/lib/api/ApiError'
import { readEventStream } from '@/lib/api/eventStream'
import { type JsonRequest, requestJson, requestStream } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { getBrowserTimeZone } from '@/lib/time/timeZones'

async function oxaRequest<Data>(path: string, request: JsonRequest = {}): Promise<Data | null> {
  const fallbackText = text('Oxa request failed ({status})')
  return (await requestJson<{ data?: Data }>(`/oxa${path}`, { ...request, fallbackText })).data ?? null
}

const conversationPath = (id: string) => `/conversations/${encodeURIComponent(id)}`
const autoJoinPath = (roomId: string) => `/rooms/${encodeURIComponent(roomId)}/auto-join`

export const listOxaConversations = () => oxaRequest<OxaConversationDigest[]>('/conversations')

export const getOxaConversation = (id: string) => oxaRequest<OxaConversation>(conversationPath(id))

export const deleteOxaConversation = (id: string) => oxaRequest(conversationPath(id), { method: 'DELETE' })

/** Confirms or declines the action that a conversation waits for. */
export const confirmOxaAction = (conversationId: string, actionId: string, decision: OxaDecision) =>
  oxaRequest<{ ok: boolean; reply?: OxaChatMessage; message?: string }>(
    `${conversationPath(conversationId)}/confirm`,
    { method: 'POST', body: { actionId, decision, timezone: getBrowserTimeZone() } },
  )

/** Whether the assistant joins a room by herself when its host arrives. */
export const getOxaAutoJoin = (roomId: string) => oxaRequest<{ enabled: boolean }>(autoJoinPath(roomId))

export const setOxaAutoJoin = (roomId: string, enabled: boolean) =>
  oxaRequest<{ enabled: boolean }>(autoJoinPath(roomId), { method: 'PUT', body: { enabled } })

export const getOxaSession = (id: string) =>
  oxaRequest<OxaSessionRecap>(`/sessions/${encodeURIComponent(id)}`)

export const listOxaRecaps = () => oxaRequest<OxaRecapDigest[]>('/recaps')

/** The assistant's visits to one session of a meeting, or to all of them. */
export function listOxaSessions({ meetingId, sessionId }: { meetingId: string; sessionId?: string }) {
  const query = new URLSearchParams({ meetingId, ...(sessionId && { sessionId }) })
  return oxaRequest<OxaSessionRecap[]>(`/sessions?${query}`)
}

export interface OxaChatTurn {
  message: string
  /** Stays the same when the question is sent again, so that the server doesn't answer it twice. */
  questionId?: string
  /**
   * The question before this one. If there is no `conversationId` yet, the server finds the
   * conversation by it.
   */
  earlierQuestionId?: string
  conversationId?: string | null
  oxaSessionId?: string | null
  recordingId?: string | null
  onStep?: (step: OxaStepEvent) => void
  signal?: AbortSignal
}

const CHAT = { path: '/oxa/chat', method: 'POST' }
const WENT_WRONG = text('Something went wrong. Try again?')

/** An answer can fail after it has begun, so the status is 200 all the same. */
const chatFailure = (message: string, code: string) => new ApiError(message, { ...CHAT, status: 200, code })

async function openChatStream(turn: OxaChatTurn): Promise<ReadableStream<Uint8Array> | null> {
  const { message, questionId, earlierQuestionId, signal } = turn
  const { conversationId = null, oxaSessionId = null, recordingId = null } = turn
  const { body } = await requestStream(CHAT.path, {
    method: CHAT.method,
    headers: { Accept: 'text/event-stream' },
    body: {
      message,
      questionId,
      earlierQuestionId,
      conversationId,
      oxaSessionId,
      recordingId,
      timezone: getBrowserTimeZone(),
    },
    signal,
    fallbackText: WENT_WRONG,
  })
  return body
}

/** One turn of a conversation: reports each step as it arrives, and returns the "done" event. */
export async function streamOxaChat(turn: OxaChatTurn): Promise<OxaDoneEvent> {
  const body = await openChatStream(turn)
  if (!body) throw chatFailure(WENT_WRONG, 'failed')
  let done: OxaDoneEvent | undefined
  for await (const events of readEventStream(body)) {
    let failure: ApiError | undefined
    for (const event of events as (OxaChatStreamEvent | null)[]) {
      if (event?.type === 'step') turn.onStep?.(event)
      else if (event?.type === 'done') done = event
      else if (event?.type === 'error')
        failure = chatFailure(textOf(event.message) || WENT_WRONG, textOf(event.code) || 'failed')
    }
    if (failure) throw failure
  }
  if (!done) throw chatFailure(text('The connection dropped. Try again?'), 'dropped')
  return done
}
