import { recordOf, textOf } from '@protocol/fields'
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
import { ACCOUNT_CHANGED } from '@/lib/api/accountChanged'
import { readEventStream } from '@/lib/api/eventStream'
import { ApiError } from '@/lib/api/ApiError'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { getAuthToken, isWriteForOtherAccount } from '@/lib/session/tokenStore'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { getBrowserTimeZone } from '@/lib/time/timeZones'

/** A failure of the assistant's API. Its message is for people; `status` is there when the server answered one. */
export class OxaError extends Error {
  override readonly name = 'OxaError'
  readonly code: string | null
  readonly status: number | undefined

  constructor(message: string, code: string | null, status?: number) {
    super(message)
    this.code = code
    this.status = status
  }
}

async function oxaRequest<Data>(path: string, request: JsonRequest = {}): Promise<Data | null> {
  try {
    const fallbackText = text('Oxa request failed ({status})')
    return (await requestJson<{ data?: Data }>(`/oxa${path}`, { ...request, fallbackText })).data ?? null
  } catch (error) {
    const isRefusal = error instanceof ApiError && error.status > 0
    throw isRefusal ? new OxaError(error.message, error.code ?? null, error.status) : error
  }
}

const conversationPath = (id: string) => `/conversations/${encodeURIComponent(id)}`
const autoJoinPath = (roomId: string) => `/rooms/${encodeURIComponent(roomId)}/auto-join`

export const listOxaConversations = () => oxaRequest<OxaConversationDigest[]>('/conversations')

export const getOxaConversation = (id: string) => oxaRequest<OxaConversation>(conversationPath(id))

export const deleteOxaConversation = (id: string) => oxaRequest(conversationPath(id), { method: 'DELETE' })

/** Gives or refuses the go-ahead for the action that a conversation waits on. */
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
  /** The same for each try: what was answered, though the answer got lost, is not asked twice. */
  questionId?: string
  /** The one before. Without a `conversationId`, this one goes on with the chat that the server has begun for it. */
  earlierQuestionId?: string
  conversationId?: string | null
  oxaSessionId?: string | null
  recordingId?: string | null
  onStep?: (step: OxaStepEvent) => void
  signal?: AbortSignal
}

function chatFailure(answer: unknown, status?: number): OxaError {
  const { message, code } = recordOf(answer)
  return new OxaError(
    textOf(message) || text('Something went wrong. Try again?'),
    textOf(code) || 'failed',
    status,
  )
}

async function openChatStream(turn: OxaChatTurn): Promise<ReadableStream<Uint8Array>> {
  const { message, questionId, earlierQuestionId, signal } = turn
  const { conversationId = null, oxaSessionId = null, recordingId = null } = turn
  const token = getAuthToken()
  if (isWriteForOtherAccount('POST', token)) throw chatFailure(ACCOUNT_CHANGED, ACCOUNT_CHANGED.status)
  const response = await fetch(`${API_BASE_URL}/oxa/chat`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Accept: 'text/event-stream',
      ...(token && { Authorization: `Bearer ${token}` }),
    },
    body: JSON.stringify({
      message,
      questionId,
      earlierQuestionId,
      conversationId,
      oxaSessionId,
      recordingId,
      timezone: getBrowserTimeZone(),
    }),
    signal,
  })
  if (response.ok && response.body) return response.body
  throw chatFailure(await response.json().catch(() => null), response.status)
}

/** One turn of a conversation: reports each step as it arrives, and answers the "done" event. */
export async function streamOxaChat(turn: OxaChatTurn): Promise<OxaDoneEvent> {
  let done: OxaDoneEvent | undefined
  for await (const events of readEventStream(await openChatStream(turn))) {
    let failure: OxaError | undefined
    for (const event of events as (OxaChatStreamEvent | null)[]) {
      if (event?.type === 'step') turn.onStep?.(event)
      else if (event?.type === 'done') done = event
      else if (event?.type === 'error') failure = chatFailure(event)
    }
    if (failure) throw failure
  }
  if (!done) throw new OxaError(text('The connection dropped. Try again?'), 'dropped')
  return done
}
