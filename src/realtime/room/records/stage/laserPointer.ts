/*
 * Reads whatever arrives as a laser pointer into a complete record, then decides whether it
 * replaces the held one. Values that don't fit become null, false or the default color, so the
 * merge compares records of one shape. The empty pointer goes through the same reading.
 */
import { numberOrNull, recordOf } from '@protocol/fields'
import type { LaserPointerState } from '@protocol/room/records'
import { textOrNull } from '../fields'
import { toEpochMs } from '../session/recordingState'

/** The colors a laser pointer can have, in the order of the picker. How each looks is the stage's matter. */
export const LASER_COLOR_IDS = [
  'pink',
  'red',
  'orange',
  'yellow',
  'green',
  'blue',
  'purple',
  'white',
] as const

export type LaserColorId = (typeof LASER_COLOR_IDS)[number]

export const DEFAULT_LASER_COLOR_ID: LaserColorId = 'pink'

export function normalizeLaserColorId(id: unknown): LaserColorId {
  // ' PINK ' is trimmed and lowered to 'pink'; a name outside the list, or no text at all, gives
  // the default.
  const name = typeof id === 'string' ? id.trim().toLowerCase() : ''
  return LASER_COLOR_IDS.find((known) => known === name) ?? DEFAULT_LASER_COLOR_ID
}

/**
 * Number('') is 0, so blank text must not be converted, or it would count as position 0.
 */
const toCoordinate = (value: unknown) =>
  typeof value === 'string' && value.trim() !== '' ? numberOrNull(Number(value)) : numberOrNull(value)

export function normalizeLaserPointerState(value: unknown): LaserPointerState {
  const pointer = recordOf(value)
  const { target, page } = pointer
  return {
    isActive: !!pointer.isActive,
    disabled: !!pointer.disabled,
    visible: pointer.visible === true,
    ownerParticipantId: textOrNull(pointer.ownerParticipantId),
    ownerAgoraUid: textOrNull(pointer.ownerAgoraUid),
    ownerName: textOrNull(pointer.ownerName),
    target: target === 'contract' || target === 'screen' ? target : null,
    targetShareId: textOrNull(pointer.targetShareId),
    page: Number.isInteger(page) && Number(page) >= 0 ? Number(page) : null,
    x: toCoordinate(pointer.x),
    y: toCoordinate(pointer.y),
    color: normalizeLaserColorId(pointer.color),
    startedAt: toEpochMs(pointer.startedAt),
    updatedAt: toEpochMs(pointer.updatedAt),
  }
}

export const NO_LASER_POINTER: Readonly<LaserPointerState> = Object.freeze(
  normalizeLaserPointerState({ isActive: false }),
)

/** Ignores a copy of the same claim that is not newer: it would move the dot back. */
export function mergeLaserPointerState(
  current: LaserPointerState,
  incoming: LaserPointerState,
): LaserPointerState {
  // Both must be active, so a release by the same owner gets through even with an older time.
  const isSameClaim =
    current.isActive &&
    incoming.isActive &&
    current.ownerParticipantId === incoming.ownerParticipantId &&
    current.startedAt === incoming.startedAt
  // A missing time counts as 0 and a tie keeps the held record: with 5 held, 3 and 5 are ignored
  // and 9 is taken.
  return isSameClaim && (current.updatedAt ?? 0) >= (incoming.updatedAt ?? 0) ? current : incoming
}
