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
 * A network may make this many times the wrong tries of one browser, in this many times as long.
 */
const BROWSERS_IN_A_PLACE = 5

/** Who types a password: a browser, and its network, which a whole school may share. */
interface Asker {
  place: string
  browser: string
}

/**
 * Checks a password that many people know, such as that of a room or a link, and limits wrong
 * tries.
 * Each browser has a limit, so that one pupil can't lock out a class, and its network has a higher
 * one. Equal wrong passwords, such as last week's, count once for a network.
 * Checks of one network run one after another: otherwise a hundred requests at once would count as
 * one try. Equal passwords at the same time share one check.
 */
export function openSharedPasswords(
  { clock, events }: Platform,
  tries: { allowed: number; windowMs: number },
) {
  const byBrowser = new TryLimit(clock.now, tries)
  const windowMs = tries.windowMs * BROWSERS_IN_A_PLACE
  const byPlace = new TryLimit(clock.now, { allowed: tries.allowed * BROWSERS_IN_A_PLACE, windowMs })
  const guessed = new TryLimit(clock.now, { allowed: 1, windowMs })
  events.on('platform.reset', () => [byBrowser, byPlace, guessed].forEach((limit) => limit.clear()))
  /** The check that was asked for last, by place. */
  const lastChecks = new Map<string, Check>()

  async function check({ place, browser }: Asker, typed: string, hash: string | null): Promise<boolean> {
    const [own, guess] = [`${place} ${browser}`, `${place} ${typed}`]
    const waitSeconds = Math.max(byBrowser.waitSeconds(own), byPlace.waitSeconds(place))
    if (waitSeconds > 0)
      throw tooManyTries(waitSeconds, 'Too many tries. Wait a moment, then try again.', 'TOO_MANY_TRIES')
    const isRight = await isPassword(typed, hash)
    if (isRight) {
      byBrowser.succeeded(own)
      // In a full hall many people make typing errors, so a right password clears them.
      byPlace.succeeded(place)
    } else {
      byBrowser.failed(own)
      if (guessed.waitSeconds(guess) === 0) byPlace.failed(place)
      guessed.failed(guess)
    }
    return isRight
  }

  return async (asker: Asker, typed: string, hash: string | null): Promise<boolean> => {
    const { place } = asker
    const last = lastChecks.get(place)
    if (last?.typed === typed && last.hash === hash) return last.answer
    const answer = Promise.allSettled([last?.answer]).then(() => check(asker, typed, hash))
    const own = { typed, hash, answer }
    lastChecks.set(place, own)
    try {
      return await answer
    } finally {
      if (lastChecks.get(place) === own) lastChecks.delete(place)
    }
  }
}
