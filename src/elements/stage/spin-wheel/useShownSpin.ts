/*
 * Turns a spin record into motion of the disc and into a winner. The caller filters the raw state
 * through one hook and hands the result, with the segments, to the other, whose layout effect
 * starts the move and records its phase. Phases carry their spin's id, so a phase left from an
 * earlier spin reads as idle.
 */
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { discRotation, spinWheelDisc } from '../../live/motion/spinWheelDisc'
import type { SpinWheelSegment } from '../../records/wheel/spinWheel'
import {
  nearestRest,
  normalizeSpinState,
  planSpinMove,
  segmentsSignature,
  winnerOf,
  type WheelSpinState,
} from '../../records/wheel/wheelSpin'

const BACK_TO_REST_S = 0.35

/** The last spin that could be read: a broken one leaves the wheel as it is. */
export function useValidSpin(spinState: unknown): WheelSpinState | null {
  const given = normalizeSpinState(spinState)
  const [kept, keep] = useState(given)
  const spin = given ?? (spinState ? kept : null)
  // Set during render; the id check stops the loop, since the next pass finds both ids equal.
  if (spin?.spinId !== kept?.spinId) keep(spin)
  return spin
}

/** Turns the disc that gets `discRef` as a spin says, and names the winner once it has landed. */
export function useShownSpin(spin: WheelSpinState | null, segments: readonly SpinWheelSegment[]) {
  const discRef = useRef<HTMLDivElement>(null)
  const [phase, setPhase] = useState<{ spinId: string; at: 'spinning' | 'settling' | 'landed' }>()
  const isOfOtherList = !!spin?.segmentsSig && spin.segmentsSig !== segmentsSignature(segments)

  const move = useEffectEvent(() => {
    const disc = discRef.current
    if (!disc || isOfOtherList) return undefined
    const rotation = discRotation(disc)
    // Without a spin the disc eases to the nearest rest; at rotation 0 the duration is 0 too.
    if (!spin)
      return spinWheelDisc(disc, rotation, nearestRest(rotation), rotation && BACK_TO_REST_S, () => {})
    const { spinId } = spin
    const { from, to, ms, isSpinning } = planSpinMove(spin, rotation, getServerNow())
    setPhase({ spinId, at: isSpinning ? 'spinning' : 'settling' })
    return spinWheelDisc(disc, from, to, ms / 1000, () => setPhase({ spinId, at: 'landed' }))
  })
  // Redraws with the same spin id leave a running move alone.
  useLayoutEffect(() => move(), [spin?.spinId, isOfOtherList])

  const at = spin && !isOfOtherList && phase?.spinId === spin.spinId ? phase.at : 'idle'
  return {
    discRef,
    isSpinning: at === 'spinning',
    winner: spin && at === 'landed' ? winnerOf(spin, segments) : null,
  }
}
