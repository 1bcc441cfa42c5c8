/*
 * Flushes the pending transcript and then tells the room that the meeting's transcript has ended.
 * The order matters, since the words must arrive before the end is marked. Each step has its own
 * time limit, and its failure is only logged.
 */
import { logger } from '@/lib/logging/logger'
import { getUserId } from '@/lib/session/user'
import type { Studio } from '../../state/Studio'
import { attempt } from './attempt'

const FLUSH_LIMIT_MS = 10_000
const FENCE_LIMIT_MS = 5_000

/** Hands the last words to the room and waits until it holds them. A silent server delays this, but never stops it. */
export async function finishTranscript(studio: Studio, launchedAt: number | null = null): Promise<void> {
  const flush = () => studio.media.get().flushPendingTranscript({ awaitAdmission: true })
  // Both tries share the one limit of 10 seconds: if the first fails after 7, the second has 3
  // left.
  const flushTwice = () =>
    flush().catch((error: unknown) => {
      logger.warn('retrying final transcript admission before force-end', error)
      return flush()
    })
  await attempt('notetaker finalize failed', flushTwice, FLUSH_LIMIT_MS)

  const { name, user, room } = studio.entry.get()
  const { emitTranscriptMeetingEnded, liveSessionId = '', snapshot } = studio.room.get()
  const fence = async () => {
    const title = snapshot?.sessionName || room.name
    const options = { awaitFence: true, launchedAt }
    const { ok, error } = await emitTranscriptMeetingEnded(
      liveSessionId,
      name,
      title,
      getUserId(user),
      options,
    )
    // Thrown so that `attempt` logs a refusal just like a lost connection.
    if (!ok) throw new Error(error)
  }
  await attempt(
    'terminal transcript socket fence unavailable; using HTTP force-end fence',
    fence,
    FENCE_LIMIT_MS,
  )
}
