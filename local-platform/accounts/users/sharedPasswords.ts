import { tooManyTries } from '../../ground/refusal'
import { TryLimit } from '../../ground/http/tryLimit'
import type { Platform } from '../../platform'
import { isPassword } from './passwords'

interface Check {
  typed: string
  hash: string | null
  answer: Promise<boolean>
}

/**
 * Checks a password that many people know, as that of a room or a link, and soon tires of wrong ones. The checks of one
 * place come one after the other: a hundred guesses at once would else be one try. A full hall behind one address types
 * the same at once: that is one check, and no guess if it is right.
 */
export function openSharedPasswords(
  { clock, events }: Platform,
  tries: { allowed: number; windowMs: number },
) {
  const limit = new TryLimit(clock.now, tries)
  events.on('platform.reset', () => limit.clear())
  /** The check that was asked for last, by place. */
  const lastChecks = new Map<string, Check>()

  async function check(place: string, typed: string, hash: string | null): Promise<boolean> {
    const waitSeconds = limit.waitSeconds(place)
    if (waitSeconds > 0)
      throw tooManyTries(waitSeconds, 'Too many tries. Wait a moment, then try again.', 'TOO_MANY_TRIES')
    const isRight = await isPassword(typed, hash)
    if (isRight) limit.succeeded(place)
    else limit.failed(place)
    return isRight
  }

  return async (place: string, typed: string, hash: string | null): Promise<boolean> => {
    const last = lastChecks.get(place)
    if (last?.typed === typed && last.hash === hash) return last.answer
    const answer = Promise.allSettled([last?.answer]).then(() => check(place, typed, hash))
    const own = { typed, hash, answer }
    lastChecks.set(place, own)
    try {
      return await answer
    } finally {
      if (lastChecks.get(place) === own) lastChecks.delete(place)
    }
  }
}
