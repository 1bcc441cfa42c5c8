import { numberOf, type AnyRecord } from '@protocol/fields'
import { ApiError, isTimeout, refusalIn } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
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
  /**
   * The room that the caller is in. In a breakout room, `channel` is another, and the room's grant
   * proves that the caller is inside.
   */
  roomKey?: string
  /** Captions were on before, as after a reload: that brings back no agent that a host has stopped. */
  isResumed?: boolean
}

/**
 * Makes sure that the channel's transcription agent runs. Returns the server's record, or null
 * without a channel.
 */
async function ensureSilentTranscription(
  channel: string,
  { signal, timeoutMs = 15_000, agoraUid, participantId, roomKey, isResumed }: AgentRequest = {},
): Promise<AnyRecord | null> {
  const channelName = channel.trim()
  if (!channelName) return null
  const roomPasswordToken =
    readStorageItem('sessionStorage', ROOM_PASSWORD_KEY_PREFIX + channelName) ?? undefined
  const request = requestJson('/agora/stt/ensure-auto', {
    method: 'POST',
    body: { channelName, agoraUid: agoraUid?.toString(), participantId, roomPasswordToken, isResumed },
    headers: admissionGrantHeaders(roomKey ?? channelName),
    signal,
    timeoutMs: timeoutMs > 0 ? timeoutMs : null,
    failsOn: 'status',
    fallbackText: 'Silent transcription start failed ({status})',
  })
  return request.catch((error: unknown) => {
    if (!(error instanceof ApiError) || !isTimeout(error)) throw error
    throw new ApiError(text('Silent transcription start timed out. Try again in a moment.'), error)
  })
}

/** How long the server asks to wait before another try; 0 when it doesn't say. */
function pauseAskedFor({ retryAfter = 0, payload }: ApiError): number {
  return (retryAfter || Math.max(0, numberOf(payload.retryAfterSeconds))) * 1_000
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
      const refusal = refusalIn(error)
      const mayPass = !refusal || refusal.status >= 500 || PASSING_STATUSES.includes(refusal.status)
      if (signal?.aborted || !mayPass || attempt >= maxAttempts) throw error
      const pauseMs = (refusal && pauseAskedFor(refusal)) || retryDelayMs
      await wait(Math.min(pauseMs, LONGEST_RETRY_WAIT_MS), signal)
    }
  }
}
