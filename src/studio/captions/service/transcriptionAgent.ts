import { numberOf, textOf, type AnyRecord } from '@protocol/fields'
import { requestReply } from '@/lib/api/requestJson'
import { limitSignal } from '@/lib/async/limitSignal'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/text'
import { readStorageItem } from '@/lib/platform/storage'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import { ROOM_PASSWORD_KEY_PREFIX } from '@/realtime/room/credentials/entryKeys'

const LONGEST_RETRY_WAIT_MS = 15_000
const PASSING_STATUSES = [408, 409, 425, 429]

interface AgentRequest {
  signal?: AbortSignal
  timeoutMs?: number
  agoraUid?: string | number
  participantId?: string
  /** The room whose grant proves that the caller is inside, where the channel is that of a breakout room. */
  roomKey?: string
}

/** Why the transcription agent did not start. */
class TranscriptionError extends Error {
  readonly status: number
  readonly code: string | null
  readonly retryAfterMs: number | null

  constructor(
    message: string,
    status: number,
    code: string | null = null,
    retryAfterMs: number | null = null,
  ) {
    super(message)
    this.status = status
    this.code = code
    this.retryAfterMs = retryAfterMs
  }
}

/** Makes sure that the channel's transcription agent runs. Answers the server's record, or null without a channel. */
async function ensureSilentTranscription(
  channel: string,
  { signal, timeoutMs = 15_000, agoraUid, participantId, roomKey }: AgentRequest = {},
): Promise<AnyRecord | null> {
  const channelName = channel.trim()
  if (!channelName) return null
  const roomPasswordToken =
    readStorageItem('sessionStorage', ROOM_PASSWORD_KEY_PREFIX + channelName) ?? undefined
  const limit = limitSignal(signal, timeoutMs > 0 ? timeoutMs : null)
  const { status, body, retryAfterMs } = await requestReply('/agora/stt/ensure-auto', {
    method: 'POST',
    body: { channelName, agoraUid: agoraUid?.toString(), participantId, roomPasswordToken },
    headers: admissionGrantHeaders(roomKey ?? channelName),
    signal: limit,
    timeoutMs: null,
  }).catch((error: unknown) => {
    if (!limit?.aborted) throw error
    throw new TranscriptionError(text('Silent transcription start timed out. Try again in a moment.'), 408)
  })
  if (status >= 200 && status < 300) return body ?? {}
  throw new TranscriptionError(
    textOf(body?.error) || `Silent transcription start failed (${status})`,
    status,
    textOf(body?.code) || null,
    retryAfterMs || Math.max(0, numberOf(body?.retryAfterSeconds)) * 1_000 || null,
  )
}

/** The same, tried again after failures that may pass. */
export async function ensureSilentTranscriptionWithRetry(
  channel: string,
  {
    maxAttempts = 3,
    retryDelayMs = 2_000,
    ...request
  }: AgentRequest & { maxAttempts?: number; retryDelayMs?: number } = {},
): Promise<AnyRecord | null> {
  const { signal } = request
  for (let attempt = 1; ; attempt++) {
    if (signal?.aborted) throw new DOMException('Cancelled', 'AbortError')
    try {
      return await ensureSilentTranscription(channel, request)
    } catch (error) {
      const refusal = error instanceof TranscriptionError ? error : null
      const mayPass = !refusal || refusal.status >= 500 || PASSING_STATUSES.includes(refusal.status)
      if (signal?.aborted || !mayPass || attempt >= maxAttempts) throw error
      await wait(Math.min(refusal?.retryAfterMs || retryDelayMs, LONGEST_RETRY_WAIT_MS), signal)
    }
  }
}
