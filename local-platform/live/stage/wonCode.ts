import { listOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { normalizeSpinWheel } from '@/elements/records/wheel/spinWheel'
import { normalizeSpinState, winnerOf } from '@/elements/records/wheel/wheelSpin'

/**
 * Changed slots of an element; those of a wheel with the coupon that its spin has won. Guests hold no other code, and
 * this one only once the result is announced.
 */
export function withWonCode({ type, data }: StageElement, slots: Record<string, unknown>) {
  if (type !== 'spin_wheel') return slots
  const after: Record<string, unknown> = { ...data, ...slots }
  const { segments, display, eligibility } = normalizeSpinWheel(after)
  const spin = normalizeSpinState(after._spinState)
  const isAnnounced = spin && (!eligibility.requireApproval || after._approvedSpinId === spin.spinId)
  const isForSegments = listOf(spin?.entrants).length === 0
  const won = isAnnounced && isForSegments && display.showWinnerCode && winnerOf(spin, segments)
  return { ...slots, _wonCode: won ? (won.code ?? '') : '' }
}
