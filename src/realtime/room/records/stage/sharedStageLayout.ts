import { isRecord } from '@protocol/fields'
import type { SharedStageLayout, StageLayoutId } from '@protocol/room/records'
import { textOrNull } from '../fields'

const STAGE_LAYOUT_IDS: readonly unknown[] = [
  'gallery',
  'speaker_top',
  'focus',
  'speaker_side',
] satisfies StageLayoutId[]

export const EMPTY_SHARED_STAGE_LAYOUT: Readonly<SharedStageLayout> = Object.freeze({
  layoutId: null,
  version: 0,
  setByParticipantId: null,
  setAt: null,
})

export const isStageLayoutId = (value: unknown): value is StageLayoutId => STAGE_LAYOUT_IDS.includes(value)

const positive = (value: unknown) => (typeof value === 'number' && value > 0 ? value : null)

function normalizeSharedStageLayout(value: unknown): Readonly<SharedStageLayout> {
  if (!isRecord(value)) return EMPTY_SHARED_STAGE_LAYOUT
  return {
    layoutId: isStageLayoutId(value.layoutId) ? value.layoutId : null,
    version: positive(value.version) ?? 0,
    setByParticipantId: textOrNull(value.setByParticipantId),
    setAt: positive(value.setAt),
  }
}

/**
 * The later choice wins; the held record keeps its identity when nothing is newer. The layout that a session opens in
 * has no version yet.
 */
export function mergeSharedStageLayout(
  current: Readonly<SharedStageLayout> | null | undefined,
  incoming: unknown,
): Readonly<SharedStageLayout> {
  const next = normalizeSharedStageLayout(incoming)
  const held = normalizeSharedStageLayout(current)
  const isOpening = held.version === 0 && held.layoutId === null && next.layoutId !== null
  return next.version > held.version || isOpening ? next : (current ?? held)
}
