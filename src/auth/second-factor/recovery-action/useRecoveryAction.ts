/*
 * Drives the page behind an emailed recovery link. The first render takes the link and judges it
 * ready or invalid, and nothing is sent until submit is called. The answer is turned into a phase,
 * which in turn decides whether another press is accepted: retry and rate keep the link held,
 * while done, expired and closed release it.
 */
import { useEffect, useRef, useState } from 'react'
import { limitSignal } from '@/lib/async/limitSignal'
import { releaseMfaRecoveryLink, takeMfaRecoveryLink } from './mfaRecoveryLink'
import {
  postRecoveryAction,
  readRecoveryActionAnswer,
  type RecoveryAction,
  type RecoveryOutcome,
} from './recoveryAction'

const ANSWER_TIMEOUT_MS = 15_000

/** "expiredMaybe": the link is used up, perhaps by an earlier press whose answer never came. */
export type RecoveryPhase = RecoveryOutcome['phase'] | 'ready' | 'invalid' | 'submitting' | 'expiredMaybe'

interface Link {
  readonly action: RecoveryAction
  readonly token: string
}

function readLink(): Link | null {
  const { action, token, valid } = takeMfaRecoveryLink()
  if (!valid || !token) return null
  return action === 'confirm' || action === 'cancel' ? { action, token } : null
}

/** Carries out what an emailed recovery link stands for, once somebody presses the button. */
export function useRecoveryAction() {
  const [link] = useState(readLink)
  const [phase, setPhase] = useState<RecoveryPhase>(link ? 'ready' : 'invalid')
  const [waitUntil, setWaitUntil] = useState<number>()
  const running = useRef<AbortController>(null)
  // Survives from one press to the next. When a confirm ends in retry and the second press is
  // answered with expired, the first may have gone through, so the page shows expiredMaybe. A rate
  // answer in between leaves the flag as it was.
  const hadNoAnswer = useRef(false)

  useEffect(
    () => () => {
      if (!running.current) return
      running.current.abort()
      // The request may have arrived, which uses up the link.
      releaseMfaRecoveryLink()
    },
    [],
  )

  const submit = async () => {
    if (!link || running.current || !['ready', 'retry', 'rate'].includes(phase)) return
    const { action, token } = link
    const request = new AbortController()
    running.current = request
    setPhase('submitting')
    const outcome = await postRecoveryAction(
      action,
      token,
      limitSignal(request.signal, ANSWER_TIMEOUT_MS),
    ).then(
      (answer) => readRecoveryActionAnswer(action, answer),
      (): RecoveryOutcome => ({ phase: 'retry' }),
    )
    // Aborted here means the page was unmounted and its cleanup has released the link already. A
    // timeout leaves this signal alone and arrives as retry.
    if (request.signal.aborted) return
    running.current = null
    const isDoubtful = outcome.phase === 'expired' && hadNoAnswer.current
    if (outcome.phase === 'retry') hadNoAnswer.current = action === 'confirm'
    else if (outcome.phase !== 'rate') releaseMfaRecoveryLink()
    if (outcome.phase === 'done') setWaitUntil(outcome.waitUntil)
    setPhase(isDoubtful ? 'expiredMaybe' : outcome.phase)
  }

  return { action: link?.action ?? null, phase, waitUntil, submit: () => void submit() }
}
