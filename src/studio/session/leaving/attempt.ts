import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'

/**
 * Runs a step for at most so long. Its failure or silence is logged, never thrown; returns whether
 * it went well.
 */
export async function attempt(failure: string, run: () => unknown, limitMs?: number): Promise<boolean> {
  try {
    const work = Promise.resolve(run())
    if ((await (limitMs === undefined ? work : withDeadline(work, limitMs))) !== TIMED_OUT) return true
    logger.warn(failure, `no answer within ${limitMs} ms`)
  } catch (error) {
    logger.warn(failure, error)
  }
  return false
}
