import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { MfaChallenge, ShownChallenge } from './MfaChallenge'

export interface ChallengeState {
  readonly challenge: ShownChallenge | null
  readonly open: (challenge: MfaChallenge) => void
  readonly close: () => void
}

/**
 * The second factor that a page asks for. Each challenge gets a number of its own, so that its step
 * starts from the beginning. `onClosed` runs after the step has closed, to place the focus.
 */
export function useChallenge(onClosed: () => void): ChallengeState {
  const lastId = useRef(0)
  const wasOpen = useRef(false)
  const [challenge, setChallenge] = useState<ShownChallenge | null>(null)
  const handleClosed = useEffectEvent(onClosed)

  useEffect(() => {
    if (wasOpen.current && !challenge) handleClosed()
    wasOpen.current = challenge !== null
  }, [challenge])

  return {
    challenge,
    open: (next) => {
      lastId.current += 1
      setChallenge({ ...next, id: lastId.current })
    },
    close: () => setChallenge(null),
  }
}
