import { canPresentRole } from '@protocol/roles'
import type { PeopleListRow } from './PeopleListRow'

export const CORRECTION_LASTS_MS = 15_000

/** What a row shows after an action succeeded, until the room says so itself. */
export type ParticipantOverride = Partial<
  Pick<PeopleListRow, 'role' | 'isCameraOn' | 'controlsLocked' | 'unmuteRequested'> & { isRemoved: true }
>

export interface Correction {
  override: ParticipantOverride
  /** The row as the room had it when the action began. */
  before: PeopleListRow
  endsAt: number
}

/** A correction ends when the room changes this value. A new uid: they left and came back. */
const ENDED_BY = {
  role: 'role',
  isCameraOn: 'isCameraOn',
  controlsLocked: 'controlsLocked',
  unmuteRequested: 'isMuted',
  isRemoved: 'agoraUid',
} as const satisfies Record<keyof ParticipantOverride, keyof PeopleListRow>

/** The part of a correction that still applies, given the room's present row; null for none. */
export function settleCorrection(
  correction: Correction,
  row: PeopleListRow | undefined,
  now: number,
): Correction | null {
  if (!row || now >= correction.endsAt) return null
  const holding = Object.entries(correction.override).filter(([name]) => {
    const watched = ENDED_BY[name as keyof ParticipantOverride]
    return row[watched] === correction.before[watched]
  })
  return holding.length > 0 ? { ...correction, override: Object.fromEntries(holding) } : null
}

/** The row with its corrections, the latest on top; null for somebody who was removed. */
export function correctRow(row: PeopleListRow, corrections: readonly Correction[]): PeopleListRow | null {
  const overrides = corrections.filter(({ before }) => before.id === row.id).map(({ override }) => override)
  if (overrides.length === 0) return row
  const { isRemoved, ...fields }: ParticipantOverride = Object.assign({}, ...overrides)
  if (isRemoved) return null
  const isOnStage = canPresentRole(fields.role ?? row.role)
  return { ...row, ...fields, isOnStage, isAudience: row.isAudience && !isOnStage }
}
