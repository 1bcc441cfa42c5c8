import { parseJson, recordOf } from '@protocol/fields'
import { readRetryAfter } from '@/lib/api/readRetryAfter'
import { wait } from '@/lib/async/wait'

/** The room's door: requests for media tokens wait here while the room's server cannot answer. */

const DOOR_TIMEOUT_MS = 130_000
const DOOR_IN_CALL_TIMEOUT_MS = 15_000
const LONGEST_RETRY_AFTER_MS = 60_000

interface Door {
  readonly inFlight: number
  readonly isFinishing: boolean
}

const CLOSED: Door = { inFlight: 0, isFinishing: false }
const doors = new Map<string, Door>()

function changeDoor(channel: string, change: Partial<Door>): void {
  const door = { ...(doors.get(channel) ?? CLOSED), ...change }
  if (door.inFlight > 0) doors.set(channel, door)
  else doors.delete(channel)
}

/** Whether a request waits at the channel's door because the last session is still being closed. */
export function isRoomDoorFinishing(channel: string): boolean {
  return doors.get(channel)?.isFinishing === true
}

interface Attempt {
  readonly signal: AbortSignal
  readonly end: () => void
}

function startAttempt(caller: AbortSignal | null | undefined, timeoutMs: number): Attempt {
  const attempt = new AbortController()
  const passOn = () => attempt.abort(caller?.reason)
  const timer = setTimeout(
    () => attempt.abort(new DOMException('No answer in time', 'TimeoutError')),
    timeoutMs,
  )
  caller?.addEventListener('abort', passOn)
  const end = () => {
    clearTimeout(timer)
    caller?.removeEventListener('abort', passOn)
  }
  return { signal: attempt.signal, end }
}

/** Browsers report a broken connection as a type error. */
const mayRetryAfter = (error: unknown): boolean =>
  error instanceof TypeError || (error instanceof DOMException && error.name === 'TimeoutError')

type Outcome = { response: Response } | { retryInMs: number }

async function tryDoor(url: string, init: RequestInit, channel: string, inCall: boolean): Promise<Outcome> {
  const attempt = startAttempt(init.signal, inCall ? DOOR_IN_CALL_TIMEOUT_MS : DOOR_TIMEOUT_MS)
  let answered: Response | null = null
  try {
    answered = await fetch(url, { ...init, signal: attempt.signal })
    const body = await answered.text()
    const { status, statusText, headers } = answered
    const refusal = status === 503 ? recordOf(parseJson(body)) : {}
    if (refusal.code !== 'ROOM_DOOR_UNAVAILABLE') {
      // Read here, within the time limit, and wrapped again for the caller.
      return { response: new Response(body || null, { status, statusText, headers }) }
    }
    const isFinishing = refusal.reason === 'room_finishing'
    if (isFinishing !== isRoomDoorFinishing(channel)) changeDoor(channel, { isFinishing })
    return { retryInMs: 0 }
  } catch (error) {
    if (init.signal?.aborted || !mayRetryAfter(error)) throw error
    if (!answered) return { retryInMs: 0 }
    if (inCall) return { response: new Response(null, { status: answered.status }) }
    const retryAfterMs = (readRetryAfter(answered.headers) ?? 0) * 1_000
    return { retryInMs: Math.min(retryAfterMs, LONGEST_RETRY_AFTER_MS) }
  } finally {
    attempt.end()
  }
}

/**
 * Sends a request until the room's server answers it, whatever it answers. Only the caller's signal ends the asking.
 * Inside a call each attempt gets less time.
 */
export async function fetchThroughRoomDoor(
  url: string,
  init: RequestInit,
  channel: string,
  inCall = false,
): Promise<Response> {
  const caller = init.signal ?? undefined
  for (;;) {
    caller?.throwIfAborted()
    const outcome = await tryDoor(url, init, channel, inCall)
    caller?.throwIfAborted()
    if ('response' in outcome) return outcome.response
    await wait(outcome.retryInMs + 1_000 + Math.random() * 1_000, caller)
  }
}

/** The same, and counts the request, so that `isRoomDoorFinishing` can tell why it waits. */
export async function countedDoorFetch(
  url: string,
  init: RequestInit,
  channel: string,
  inCall = false,
): Promise<Response> {
  const count = (step: 1 | -1) =>
    changeDoor(channel, { inFlight: (doors.get(channel)?.inFlight ?? 0) + step })
  count(1)
  try {
    return await fetchThroughRoomDoor(url, init, channel, inCall)
  } finally {
    count(-1)
  }
}
