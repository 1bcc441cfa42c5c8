/*
 * Merges a received stage layout into the held one. Both sides are normalized first, so unknown
 * layouts become null and missing versions 0, and then two version counters are compared
 * independently. The result takes each part from the side whose counter is ahead.
 */
import { isRecord } from '@protocol/fields'
import type { SharedStageLayout, StageLayoutId } from '@protocol/room/records'
import { isShareLayout } from '@/stage/rules/layouts/shareLayouts'
import { textOrNull } from '../fields'

/**
 * Typed as unknown so that includes accepts any value, while satisfies still checks the ids.
 */
const STAGE_LAYOUT_IDS: readonly unknown[] = [
  'gallery',
  'speaker_top',
  'focus',
  'speaker_side',
] satisfies StageLayoutId[]

export const EMPTY_SHARED_STAGE_LAYOUT: Readonly<Required<SharedStageLayout>> = Object.freeze({
  layoutId: null,
  version: 0,
  shareLayoutId: null,
  shareLayoutVersion: 0,
  setByParticipantId: null,
  setAt: null,
})

export const isStageLayoutId = (value: unknown): value is StageLayoutId => STAGE_LAYOUT_IDS.includes(value)

const positive = (value: unknown) => (typeof value === 'number' && value > 0 ? value : null)

function normalizeSharedStageLayout(value: unknown): Readonly<Required<SharedStageLayout>> {
  if (!isRecord(value)) return EMPTY_SHARED_STAGE_LAYOUT
  const shareLayoutId = textOrNull(value.shareLayoutId)
  return {
    layoutId: isStageLayoutId(value.layoutId) ? value.layoutId : null,
    version: positive(value.version) ?? 0,
    shareLayoutId: isShareLayout(shareLayoutId) ? shareLayoutId : null,
    shareLayoutVersion: positive(value.shareLayoutVersion) ?? 0,
    setByParticipantId: textOrNull(value.setByParticipantId),
    setAt: positive(value.setAt),
  }
}

/**
 * The newer choice wins, separately for the people and for a shared screen. If nothing is newer,
 * the held record itself is returned. The layout in which a session opens has no version yet.
 */
export function mergeSharedStageLayout(
  current: Readonly<SharedStageLayout> | null | undefined,
  incoming: unknown,
): Readonly<SharedStageLayout> {
  const next = normalizeSharedStageLayout(incoming)
  const held = normalizeSharedStageLayout(current)
  // With version 0 on both sides a first layout still gets in, but only while none is held; a
  // second one at version 0 doesn't.
  const isOpening = held.version === 0 && held.layoutId === null && next.layoutId !== null
  const isNewer = next.version > held.version || isOpening
  const isShareNewer = next.shareLayoutVersion > held.shareLayoutVersion
  // Handing back the same reference lets a caller see by identity that nothing changed.
  if (!isNewer && !isShareNewer) return current ?? held
  const { shareLayoutId, shareLayoutVersion } = isShareNewer ? next : held
  // A newer share choice alone, say share version 1 over 0 at people version 2, keeps the held
  // layoutId, setByParticipantId and setAt.
  return { ...(isNewer ? next : held), shareLayoutId, shareLayoutVersion }
}
