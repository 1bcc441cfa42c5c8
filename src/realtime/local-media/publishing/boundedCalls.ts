import type { MediaUid } from '@protocol/mediaUids'
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import { JOIN_TIMEOUT_MS, LEAVE_TIMEOUT_MS } from '@/realtime/engine/timings'
import type { ClientRole, MediaClient } from '@/realtime/media/MediaClient'
import { errorMessageOf } from '@/realtime/media/mediaErrors'

const ROLE_TIMEOUT_MS = 5_000
const SCREEN_TEARDOWN_TIMEOUT_MS = 3_000

const JOIN_TIMEOUT_MARKER = 'HALVO_JOIN_TIMEOUT'

/** The join never answered: its client may still be joining, so the next try needs a fresh one. */
export const isJoinTimeout = (error: unknown): boolean => errorMessageOf(error).includes(JOIN_TIMEOUT_MARKER)

/** Whether a failed join leaves the client unusable: still joining, or in its last channel. */
export const isClientStuck = (client: MediaClient, error: unknown): boolean =>
  isJoinTimeout(error) || client.connectionState !== 'DISCONNECTED'

/** Joins within a time limit. A join that completes later is left again at once. */
export async function joinWithTimeout(
  client: MediaClient,
  appId: string,
  channel: string,
  token: string | null,
  uid: MediaUid | null,
  timeoutMs = JOIN_TIMEOUT_MS,
): Promise<MediaUid> {
  const joining = client.join(appId, channel, token, uid)
  const joined = await withDeadline(joining, timeoutMs, () => bestEffortLeave(client))
  if (joined !== TIMED_OUT) return joined
  throw new Error(
    `Agora join did not complete within ${timeoutMs}ms; aborting so it can be retried. (${JOIN_TIMEOUT_MARKER})`,
  )
}

/** Returns false only when the time ran out; a failure is logged. */
async function settlesInTime(label: string, operation: () => unknown, timeoutMs: number): Promise<boolean> {
  const running = Promise.resolve()
    .then(operation)
    .catch((error: unknown) => logger.warn(`[Agora] ${label} failed:`, errorMessageOf(error)))
  return (await withDeadline(running, timeoutMs)) !== TIMED_OUT
}

/** Leaves the channel; never fails and never hangs. */
export async function bestEffortLeave(client: MediaClient | null | undefined): Promise<void> {
  if (!client || (await settlesInTime('bestEffortLeave', () => client.leave(), LEAVE_TIMEOUT_MS))) return
  logger.warn(
    `[Agora] client.leave() did not settle within ${LEAVE_TIMEOUT_MS}ms; continuing so the join lock is not stranded by a wedged teardown call.`,
  )
}

/** One step of taking a screen share down; never fails and never hangs. */
export async function boundedScreenTeardown(label: string, operation?: () => unknown): Promise<void> {
  if (!operation || (await settlesInTime(label, operation, SCREEN_TEARDOWN_TIMEOUT_MS))) return
  logger.warn(
    `[Agora] ${label} did not settle within ${SCREEN_TEARDOWN_TIMEOUT_MS}ms; continuing so the screen-share lock is not stranded by a wedged Agora teardown call.`,
  )
}

/** Sets the role in a live channel. Fails when the network refuses or does not answer. */
export async function setClientRoleSafely(client: MediaClient, role: ClientRole): Promise<void> {
  if ((await withDeadline(client.setClientRole(role), ROLE_TIMEOUT_MS)) === TIMED_OUT) {
    throw new Error(`The role "${role}" was not set within ${ROLE_TIMEOUT_MS}ms.`)
  }
}
