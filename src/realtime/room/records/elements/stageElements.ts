import { idText, isRecord, recordOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { canonicalElementKind } from '@/lib/elements/elementKinds'
import { normalizePublicHttpsUrl } from '@/lib/links/publicHttpsUrl'
import { isSameIdText } from '../fields'

/** An element as it arrives: by either id field, with its settings in one or two places. */
export interface LooseStageElement {
  id?: unknown
  _id?: unknown
  type?: string | null
  name?: unknown
  folder_id?: unknown
  folderId?: unknown
  data?: unknown
  [field: string]: unknown
}

/** Elements of these types carry the key of the page that presents them. */
export const PRESENTER_KEY_ELEMENT_TYPES: readonly string[] = ['presentation', 'timer', 'product_showcase']

/** A stored web page may hold its address in the field of plain links. */
function withWebAddress(data: Record<string, unknown>): Record<string, unknown> {
  if (normalizePublicHttpsUrl(data.url) || !idText(data.link)) return data
  return { ...data, url: normalizePublicHttpsUrl(data.link) }
}

function readData(element: LooseStageElement, type: unknown): Record<string, unknown> {
  const own = { ...recordOf(element.settings), ...recordOf(element.data) }
  // An element from a pack keeps the pack's settings in `config`. Later edits override them.
  const data = own.template_id ? { ...recordOf(own.config), ...own } : own
  const soundType = element.sound_type ?? element.soundType
  if (soundType && !data.sound_type) data.sound_type = soundType
  return type === 'web_overlay' ? withWebAddress(data) : data
}

export function normalizeStageElement(element: LooseStageElement | StageElement): StageElement
export function normalizeStageElement(element: unknown): unknown
/** The element in the one form that room and stage work with. */
export function normalizeStageElement(element: unknown): unknown {
  if (!isRecord(element)) return element
  const type = canonicalElementKind(idText(element.type)) || undefined
  const data = readData(element, type)
  const id = idText(element.id) || idText(element._id)
  const folders = [element.folder_id, element.folderId, data.folder_id, data.folderId]
  const folder = folders.find((candidate) => idText(candidate)) ?? null
  return { ...element, ...(id ? { id } : {}), type, folder_id: folder, folderId: folder, data }
}

export function normalizeStageElementList<Value>(
  value: Value,
): Value extends readonly unknown[] ? StageElement[] : Value
export function normalizeStageElementList(value: unknown): unknown {
  return Array.isArray(value) ? value.map((element: unknown) => normalizeStageElement(element)) : value
}

export function stageElementId(element: LooseStageElement | null | undefined): string | null {
  return idText(element?.id) || idText(element?._id) || null
}

/** Whether one takes the place of the other: a stage shows one element of each type. */
export function stageElementsMatch(
  element: LooseStageElement | null | undefined,
  other: LooseStageElement | string | number | null | undefined,
): boolean {
  if (!element || !other) return false
  const otherElement = typeof other === 'object' ? other : { id: other }
  return (
    isSameIdText(stageElementId(element), stageElementId(otherElement)) ||
    (!!element.type && element.type === otherElement.type)
  )
}

/** Whether a removal by id, or without one by type, means this element. */
export function elementMatchesIdOrType(
  element: LooseStageElement,
  id: string | number | null | undefined,
  type: string | null | undefined,
): boolean {
  const ownId = stageElementId(element)
  return idText(id) && ownId ? ownId === idText(id) : stageElementsMatch(element, { id, type })
}

/** The list with the element as its newest, in place of what it replaces. */
export function putStageElement<Element extends LooseStageElement>(
  elements: readonly Element[],
  element: Element,
): Element[] {
  return [...elements.filter((shown) => !stageElementsMatch(shown, element)), element]
}
