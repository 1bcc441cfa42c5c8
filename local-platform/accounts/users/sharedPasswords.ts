import { RateLimit } from '../../ground/http/rateLimit'
import { tooManyTries } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { isPassword } from './passwords'

interface Check {
  typed: string
  hash: string | null
  answer: Promise<boolean>
}

/**
 * A network may type as many wrong passwords as this number of browsers, in a window that is as
 * many times longer.
 */
const BROWSERS_IN_A_NETWORK = 5

/** Who types a password: a browser, and its network, which a whole school may share. */
interface Asker {
  network: string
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
  const byBrowser = new RateLimit(clock.now, tries)
  const windowMs = tries.windowMs * BROWSERS_IN_A_NETWORK
  const byNetwork = new RateLimit(clock.now, { allowed: tries.allowed * BROWSERS_IN_A_NETWORK, windowMs })
  const guessed = new RateLimit(clock.now, { allowed: 1, windowMs })
  events.on('platform.reset', () => [byBrowser, byNetwork, guessed].forEach((limit) => limit.clear()))
  /** The check that was asked for last, by network. */
  const lastChecks = new Map<string, Check>()

  async function check({ network, browser }: Asker, typed: string, hash: string | null): Promise<boolean> {
    const [own, guess] = [`${network} ${browser}`, `${network} ${typed}`]
    const waitSeconds = Math.max(byBrowser.waitSeconds(own), byNetwork.waitSeconds(network))
    if (waitSeconds > 0)
      throw tooManyTries(waitSeconds, 'Too many tries. Wait a moment, then try again.', 'TOO_MANY_TRIES')
    const isRight = await isPassword(typed, hash)
    if (isRight) {
      byBrowser.forget(own)
      // In a full hall many people make typing errors, so a right password clears them.
      byNetwork.forget(network)
    } else {
      byBrowser.count(own)
      if (guessed.allow(guess)) byNetwork.count(network)
    }
    return isRight
  }

  return async (asker: Asker, typed: string, hash: string | null): Promise<boolean> => {
    const { network } = asker
    const last = lastChecks.get(network)
    if (last?.typed === typed && last.hash === hash) return last.answer
    const answer = Promise.allSettled([last?.answer]).then(() => check(asker, typed, hash))
    const own = { typed, hash, answer }
    lastChecks.set(network, own)
    try {
      return await answer
    } finally {
      if (lastChecks.get(network) === own) lastChecks.delete(network)
    }
  }
}
