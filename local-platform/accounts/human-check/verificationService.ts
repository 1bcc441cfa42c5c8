import { newSecret } from '../../ground/oneTimeSecrets'
import type { Platform } from '../../platform'
import { type HumanCheckMood, isHumanCheckMood } from './moods'

export const SITE_KEY = 'halvo-local-site-key'
export const TOKEN_LIFE_MS = 5 * 60_000

interface Proof {
  action: string
  expiresAtMs: number
}

/** What the outside service knows: the tokens of people who have passed the check, and for which action. */
export class VerificationService {
  readonly #platform: Pick<Platform, 'clock' | 'faults' | 'humanCheck'>
  /** Lost with a restart: pages then get a fresh token by themselves. */
  readonly #proofs = new Map<string, Proof>()

  constructor(platform: Pick<Platform, 'clock' | 'faults' | 'humanCheck'>) {
    this.#platform = platform
  }

  get mood(): HumanCheckMood {
    const { faults, humanCheck } = this.#platform
    const asked = faults.switched('humanCheck')?.mood
    return isHumanCheckMood(asked) ? asked : humanCheck
  }

  prove(action: string): string {
    const nowMs = this.#platform.clock.now()
    for (const [token, { expiresAtMs }] of this.#proofs) {
      // Expired tokens are kept for a while, so that they aren't refused like invented ones.
      if (expiresAtMs + TOKEN_LIFE_MS < nowMs) this.#proofs.delete(token)
    }
    const token = newSecret()
    this.#proofs.set(token, { action, expiresAtMs: nowMs + TOKEN_LIFE_MS })
    return token
  }

  /** Checks a token. Each counts only once. */
  confirm(token: string, actions: readonly string[]): 'valid' | 'invalid' | 'expired' {
    const proof = this.#proofs.get(token)
    this.#proofs.delete(token)
    if (!proof || !actions.includes(proof.action)) return 'invalid'
    return proof.expiresAtMs > this.#platform.clock.now() ? 'valid' : 'expired'
  }

  forget() {
    this.#proofs.clear()
  }
}
