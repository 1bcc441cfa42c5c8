/*
 * Turns a spin plan into motion on the disc and tells when it has landed. A late viewer joins
 * partway, as the time left is taken from the server clock.
 */
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { getServerNow, isServerClockFresh } from '@/realtime/room/socket/serverClock'
import { spinSecondsLeft, spinStartRotation, type SpinPlan } from '../../model/spinPlan'
import { discRotation, spinWheelDisc } from '../../motion/spinWheelDisc'

/** With no more than this left, a turn is not worth playing. */
const LANDED_WITHIN_S = 0.05

/** Plays what is left of a spin on the element that gets `discRef`. */
export function useSpinReplay(spin: SpinPlan | null) {
  const discRef = useRef<HTMLDivElement>(null)
  const replayedId = useRef<string | null>(null)
  const [landedId, setLandedId] = useState<string | null>(null)

  const replay = useEffectEvent(() => {
    const disc = discRef.current
    // Compared before the id is overwritten. If only the timing of a spin changed, the disc goes
    // on from where it is and does not leap back.
    const isSameSpin = spin?.spinId === replayedId.current
    replayedId.current = spin?.spinId ?? null
    if (!spin || !disc) return undefined
    const left = spinSecondsLeft(spin, getServerNow(), isServerClockFresh())
    const from = isSameSpin ? discRotation(disc) : spinStartRotation(spin, left)
    setLandedId(null)
    const seconds = left > LANDED_WITHIN_S ? left : 0
    return spinWheelDisc(disc, from, spin.targetRotation, seconds, () => setLandedId(spin.spinId))
  })
  // A string compares by value, so a new object with the same plan does not restart the turn.
  const timing = spin && [spin.spinId, spin.startedAt, spin.durationSeconds, spin.targetRotation].join('|')
  useLayoutEffect(() => replay(), [timing])

  // Already true in the render that brings a new spin, before the effect runs, so its winner does
  // not show early.
  return { discRef, isTurning: spin !== null && spin.spinId !== landedId }
}
