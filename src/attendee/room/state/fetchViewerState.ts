/*
 * Serves the separate polls of a room's viewer state from one request and cuts each caller's part
 * out of the answer. The fetcher first checks the busy pause, then joins or starts the shared
 * request, and turns to one path per kind once the server proves not to know the combined one. The
 * request, the pause and that switch live in the factory's closure, so callers share them by using
 * the same fetcher.
 */
import { type AnyRecord, numberOrNull, recordOf } from '@protocol/fields'
import { admissionRetryDelay } from '@/entry/event-gate/admissionPolling'
import { type Reply, requestReply } from '@/lib/api/requestJson'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import { recordServerClockSample } from '@/realtime/room/socket/serverClock'
import { isBusyStatus } from '../../join/admission'

const VIEWER_STATE_SHARE_MS = 2_500
const VIEWER_STATE_TIMEOUT_MS = 15_000

/** Each kind of poll, and the part of the combined answer that is its own. */
export const VIEWER_STATE_KINDS = {
  'live-polls': 'polls',
  'active-elements': 'elements',
  'brand-kit': 'brandKit',
  'raised-hands': 'raisedHands',
  spotlight: 'spotlight',
} as const

export type ViewerStateKind = keyof typeof VIEWER_STATE_KINDS

type Answer = Pick<Reply, 'status' | 'body'>

const busy = () => new Error('The server is busy; asking again shortly')

/**
 * `brand-kit` yields `{ brandKit: … }`, but `spotlight` yields the record itself, because the
 * poller reads that body without a key.
 */
const partOf = (kind: ViewerStateKind, body: AnyRecord): AnyRecord =>
  kind === 'spotlight'
    ? recordOf(body.spotlight)
    : { [VIEWER_STATE_KINDS[kind]]: body[VIEWER_STATE_KINDS[kind]] }

function ask(roomId: string, path: string): Promise<Reply> {
  const request = { headers: admissionGrantHeaders(roomId), timeoutMs: VIEWER_STATE_TIMEOUT_MS }
  return requestReply(`/agora/meeting-state/${encodeURIComponent(roomId)}/${path}`, request)
}

/** Answers all kinds of polls from one shared request. If the server is busy, all of them wait. */
export function createViewerStateFetcher() {
  // `landedAt` stays 0 while the request is under way, so callers join it however long it takes;
  // the 2,500 ms run from the answer.
  let shared: { key: string; landedAt: number; answer: Promise<Reply> } | null = null
  let busyUntil = 0
  let busyAnswers = 0
  /** The server does not know the combined path. */
  let asksSingly = false

  async function askForAll(roomId: string, path: string): Promise<Reply> {
    const startedAt = Date.now()
    const reply = await ask(roomId, path)
    const { status, body, retryAfterMs } = reply
    // The first busy answer in a row passes attempt 0, the next 1; another status starts the row
    // again.
    if (isBusyStatus(status))
      busyUntil = Date.now() + admissionRetryDelay({ retryAfterMs, attempt: busyAnswers++ })
    else busyAnswers = 0
    if (status === 404 && body?.error !== 'Meeting not found') asksSingly = true
    const serverNow = status === 200 ? numberOrNull(body?.serverNow) : null
    if (serverNow)
      recordServerClockSample(serverNow, startedAt, numberOrNull(body?.requestReceivedAt) ?? undefined)
    return reply
  }

  function share(roomId: string, params: URLSearchParams): Promise<Reply> {
    const path = `viewer-state?${new URLSearchParams([...params].filter(([name]) => name !== 'types'))}`
    const key = `${roomId}/${path}`
    const isOld = !!shared?.landedAt && Date.now() - shared.landedAt > VIEWER_STATE_SHARE_MS
    if (shared?.key === key && !isOld) return shared.answer
    const request = { key, landedAt: 0, answer: askForAll(roomId, path) }
    shared = request
    // A failed request is dropped so that the next poll asks anew, unless a request with another
    // key has already taken its place.
    request.answer.then(
      () => (request.landedAt = Date.now()),
      () => shared === request && (shared = null),
    )
    return request.answer
  }

  return async (kind: ViewerStateKind, roomId: string, params: URLSearchParams): Promise<Answer> => {
    if (!asksSingly && Date.now() < busyUntil) throw busy()
    const reply = asksSingly ? null : await share(roomId, params)
    // Read again after the wait, since that very reply may have set `asksSingly`; the poll then
    // still gets its answer in this round.
    if (!reply || asksSingly) return ask(roomId, `${kind}?${params}`)
    const { status, body } = reply
    if (isBusyStatus(status)) throw busy()
    if (status === 200 && body) return { status, body: partOf(kind, body) }
    // A 200 without a body becomes 502, so that callers don't take it for a state.
    return { status: status === 200 ? 502 : status, body: body ?? {} }
  }
}

export const fetchViewerState = createViewerStateFetcher()
