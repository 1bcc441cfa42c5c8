import { isSameUid, toUidKey, type MediaUid } from '@protocol/mediaUids'
import type { ConnectionState, MediaClient, RemoteUser } from '@/realtime/media/MediaClient'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { MediaType } from '@/realtime/media/tracks'
import { waitForClientConnected, withinTime } from './waits'

/*
 * Subscribes and unsubscribes of one client run one at a time, each with a deadline, and never throw. The latest
 * request for a remote's medium wins: older ones that have not finished end as "invalidated".
 */

export type SdkOpReason =
  | 'ok'
  | 'repeat'
  | 'timeout'
  | 'sdk_error'
  | 'invalidated'
  | 'user_gone'
  | 'not_connected'
  | 'client_stalled'
  | 'bad_args'

export interface SdkOpResult {
  ok: boolean
  reason: SdkOpReason
}

interface Queue {
  /** The latest request for each medium of each remote, while it is unfinished. */
  latest: Map<string, Request>
  tail: Promise<unknown>
  /** Set while a call that has passed its deadline is still out. */
  stalledSince: number | null
}

interface Request {
  keys: string[]
  connectWaitMs: number
  deadlineMs: number
  /** Why the request no longer makes sense, for example because the remote has left. */
  findObstacle: () => SdkOpReason | null
  call: () => Promise<unknown> | undefined
  judge: (outcome: Outcome, wasDisturbed: boolean) => SdkOpReason
  /** Gives up when its turn has not come by then. */
  queueWaitMs?: number
}

type Outcome = { reason: 'ok' | 'timeout' } | { reason: 'sdk_error'; message: string }
type MaybeClient = MediaClient | null | undefined

const CONNECT_WAIT_MS = 3_000
const ALREADY_SUBSCRIBED = /repeat subscribe|already.*subscrib/i
const NOT_SUBSCRIBED = /not\s*subscrib|no\s*subscri|already.*unsubscrib/i

const queues = new WeakMap<MediaClient, Queue>()

function queueOf(client: MediaClient): Queue {
  const queue = queues.get(client) ?? { latest: new Map(), tail: Promise.resolve(), stalledSince: null }
  queues.set(client, queue)
  return queue
}

const resultOf = (reason: SdkOpReason): SdkOpResult => ({
  ok: reason === 'ok' || reason === 'repeat',
  reason,
})
const failedWith = (outcome: Outcome, words: RegExp) =>
  outcome.reason === 'sdk_error' && words.test(outcome.message)
const keysOf = ({ uid }: RemoteUser, mediaType?: MediaType) =>
  (mediaType ? [mediaType] : ['audio', 'video']).map((type) => `media:${uid}:${type}`)

/** The client's own record of a remote user. */
export const findRemoteUser = (client: MaybeClient, uid: MediaUid): RemoteUser | undefined =>
  client?.remoteUsers.find((user) => isSameUid(user.uid, uid))

/** Retires every request made so far, and forgets a stall: its call belongs to a connection that is over. */
export function resetSdkCallQueue(client: MaybeClient) {
  if (!client) return
  queues.get(client)?.latest.clear()
  queues.delete(client)
}

/** For how long a call of this client has been overdue; 0 when none is. */
export function stalledForMs(client: MediaClient): number {
  const since = queues.get(client)?.stalledSince ?? null
  return since === null ? 0 : Date.now() - since
}

async function runSdkOpWithDeadline(queue: Queue, { call, deadlineMs }: Request): Promise<Outcome> {
  const completion = Promise.resolve()
    .then(call)
    .then(
      (): Outcome => ({ reason: 'ok' }),
      (error: unknown): Outcome => ({ reason: 'sdk_error', message: errorMessageOf(error) }),
    )
  const outcome = await withinTime(completion, deadlineMs, { reason: 'timeout' })
  if (outcome.reason === 'timeout') {
    queue.stalledSince = Date.now()
    void completion.then(() => (queue.stalledSince = null))
  }
  return outcome
}

async function takeTurn(client: MediaClient, queue: Queue, request: Request): Promise<SdkOpReason> {
  const isConnected = () => client.connectionState === 'CONNECTED'
  if (!isLatest(queue, request)) return 'invalidated'
  if (queue.stalledSince !== null) return 'client_stalled'
  if (!isConnected()) return 'not_connected'
  const obstacle = request.findObstacle()
  if (obstacle) return obstacle

  let wasDisturbed = false
  const noteState = (state: ConnectionState) => void (wasDisturbed ||= state !== 'CONNECTED')
  client.on('connection-state-change', noteState)
  const outcome = await runSdkOpWithDeadline(queue, request)
  client.off('connection-state-change', noteState)
  return isLatest(queue, request) ? request.judge(outcome, wasDisturbed || !isConnected()) : 'invalidated'
}

const isLatest = (queue: Queue, request: Request) =>
  request.keys.every((key) => queue.latest.get(key) === request)

async function send(client: MediaClient, request: Request): Promise<SdkOpResult> {
  const queue = queueOf(client)
  for (const key of request.keys) queue.latest.set(key, request)
  try {
    if (queue.stalledSince !== null) return resultOf('client_stalled')
    const isConnected =
      client.connectionState === 'CONNECTED' || (await waitForClientConnected(client, request.connectWaitMs))
    if (!isConnected) return resultOf('not_connected')
    const before = queue.tail
    const turn = before.then(() => takeTurn(client, queue, request))
    queue.tail = turn
    const { queueWaitMs } = request
    const gaveUp = queueWaitMs !== undefined && (await withinTime(before, queueWaitMs, 'late')) === 'late'
    return resultOf(gaveUp ? 'timeout' : await turn)
  } finally {
    for (const key of request.keys) if (queue.latest.get(key) === request) queue.latest.delete(key)
  }
}

/** `timeoutMs` is the wait for the connection, `subscribeTimeoutMs` the deadline of the call. */
export function subscribeQueued(
  client: MaybeClient,
  user: RemoteUser | null | undefined,
  mediaType: MediaType,
  { timeoutMs = CONNECT_WAIT_MS, subscribeTimeoutMs = 5_000 } = {},
): Promise<SdkOpResult> {
  if (!client || !user) return Promise.resolve(resultOf('bad_args'))
  return send(client, {
    keys: keysOf(user, mediaType),
    connectWaitMs: timeoutMs,
    deadlineMs: subscribeTimeoutMs,
    findObstacle: () => (findRemoteUser(client, user.uid) ? null : 'user_gone'),
    call: () => client.subscribe(findRemoteUser(client, user.uid) ?? user, mediaType),
    judge: (outcome) => (failedWith(outcome, ALREADY_SUBSCRIBED) ? 'repeat' : outcome.reason),
  })
}

/** Without a media type both go. Somebody who has left and come back is not unsubscribed. */
export function unsubscribeQueued(
  client: MaybeClient,
  user: RemoteUser | null | undefined,
  mediaType?: MediaType,
  { timeoutMs = 3_000 } = {},
): Promise<SdkOpResult> {
  if (!client || !user) return Promise.resolve(resultOf('bad_args'))
  const findObstacle = () => (findRemoteUser(client, user.uid) === user ? null : 'invalidated')
  return send(client, {
    keys: keysOf(user, mediaType),
    connectWaitMs: CONNECT_WAIT_MS,
    deadlineMs: timeoutMs,
    findObstacle,
    call: () => client.unsubscribe(user, mediaType),
    judge(outcome, wasDisturbed) {
      if (wasDisturbed) return 'not_connected'
      return findObstacle() ?? (failedWith(outcome, NOT_SUBSCRIBED) ? 'ok' : outcome.reason)
    },
  })
}

/** Unsubscribes many in one call. Of two entries for one uid the later counts. */
export function massUnsubscribeQueued(
  client: MaybeClient,
  entries: readonly { user: RemoteUser; mediaType?: MediaType }[],
  { timeoutMs = 10_000, queueTimeoutMs = 3_000 } = {},
): Promise<SdkOpResult> {
  if (!client?.massUnsubscribe) return Promise.resolve(resultOf('bad_args'))
  const list = [...new Map(entries.map((entry) => [toUidKey(entry.user.uid), entry])).values()]
  if (list.length === 0) return Promise.resolve(resultOf('ok'))
  const findObstacle = () =>
    list.every(({ user }) => findRemoteUser(client, user.uid) === user) ? null : 'invalidated'
  return send(client, {
    keys: list.flatMap(({ user, mediaType }) => keysOf(user, mediaType)),
    connectWaitMs: CONNECT_WAIT_MS,
    deadlineMs: timeoutMs,
    queueWaitMs: queueTimeoutMs,
    findObstacle,
    call: () => client.massUnsubscribe?.(list),
    judge({ reason }, wasDisturbed) {
      if (wasDisturbed) return 'not_connected'
      return reason === 'ok' ? (findObstacle() ?? 'ok') : reason
    },
  })
}
