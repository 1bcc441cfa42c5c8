/*
 * Folds several lists of elements into one, normalizing each entry before its key is taken. A
 * later copy overrides an earlier one, except that empty values inside `data` and a missing folder
 * leave the earlier ones in place. Lists that are not arrays and entries that are not records are
 * passed over.
 */
import { idText, isRecord, recordOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { normalizeStageElement, stageElementKey, type LooseStageElement } from './stageElements'

/**
 * Zero and false count as content, so a later 0 or false does override.
 */
function hasContent(value: unknown): boolean {
  if (value === null || value === undefined) return false
  if (typeof value === 'string') return value.trim() !== ''
  if (Array.isArray(value)) return value.length > 0
  return isRecord(value) ? Object.keys(value).length > 0 : true
}

/** The fields of both; an empty one never wipes out one with content. */
function fillEmptyFields(
  base: Readonly<Record<string, unknown>>,
  extra: Readonly<Record<string, unknown>>,
): Record<string, unknown> {
  const news = Object.entries(extra).filter(([name, value]) => hasContent(value) || !hasContent(base[name]))
  return { ...base, ...Object.fromEntries(news) }
}

function mergeStageElements<Element extends LooseStageElement>(
  earlier: Element | null | undefined,
  later: Element | null | undefined,
): Element | null {
  if (!earlier || !later) return later ?? earlier ?? null
  const folders = [later.folder_id, later.folderId, earlier.folder_id, earlier.folderId]
  // Normalized elements carry a null folder when they have none, so the spread alone would erase
  // the earlier folder.
  const folder = folders.find((candidate) => idText(candidate)) ?? null
  return {
    ...earlier,
    ...later,
    folder_id: folder,
    folderId: folder,
    data: fillEmptyFields(recordOf(earlier.data), recordOf(later.data)),
  }
}

/** One list of several, without doubles, in the order in which elements first appear. */
export function mergeStageElementLists(...lists: readonly unknown[]): StageElement[] {
  const merged = new Map<string, StageElement>()
  for (const entry of lists.flatMap((list): unknown[] => (Array.isArray(list) ? list : []))) {
    if (!isRecord(entry)) continue
    const element = normalizeStageElement(entry as LooseStageElement)
    const key = stageElementKey(element)
    // Setting a known key keeps its place in the map, which preserves the order of first
    // appearance.
    merged.set(key, mergeStageElements(merged.get(key), element) ?? element)
  }
  return [...merged.values()]
}
