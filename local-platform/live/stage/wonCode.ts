import { listOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { normalizeSpinWheel } from '@/elements/records/wheel/spinWheel'
import { normalizeSpinState, winnerOf } from '@/elements/records/wheel/wheelSpin'
import { runsRoomByAccount } from '../rooms/roles'
import type { RoomCaller } from '../socket/roomCaller'

/**
 * Changed slots of an element. Those of a wheel get the coupon that its spin has won, once the
 * result is announced. Guests hold no other code. A guest who was made co-host may turn the wheel
 * and announce, but gives away nothing: alone on a stage, they would win every code.
 */
export function withWonCode(
  { state, participant }: Pick<RoomCaller, 'state' | 'participant'>,
  { type, data }: StageElement,
  slots: Record<string, unknown>,
) {
  if (type !== 'spin_wheel') return slots
  if (!runsRoomByAccount(state, participant)) return { ...slots, _wonCode: '' }
  const after: Record<string, unknown> = { ...data, ...slots }
  const { segments, display, eligibility } = normalizeSpinWheel(after)
  const spin = normalizeSpinState(after._spinState)
  const isAnnounced = spin && (!eligibility.requireApproval || after._approvedSpinId === spin.spinId)
  const isForSegments = listOf(spin?.entrants).length === 0
  const won = isAnnounced && isForSegments && display.showWinnerCode && winnerOf(spin, segments)
  return { ...slots, _wonCode: won ? (won.code ?? '') : '' }
}
