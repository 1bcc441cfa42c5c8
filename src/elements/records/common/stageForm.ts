import { recordOf, type AnyRecord } from '@protocol/fields'
import { toCamelCase } from '@protocol/recordKeys'
import type { StageElement } from '@protocol/room/records'
import {
  ELEMENT_RUNTIME_SLOTS,
  elementKey,
  resolveElementTypeAlias,
  type LibraryElement,
} from './elementRecord'
import { withDesignStartedAt } from './liveElementList'

const isRuntimeSlot = (key: string) => (ELEMENT_RUNTIME_SLOTS as readonly string[]).includes(toCamelCase(key))

/** An element's content without what runs in it on stage. */
export const withoutRuntime = (data: unknown): AnyRecord =>
  Object.fromEntries(Object.entries(recordOf(data)).filter(([key]) => !isRuntimeSlot(key)))

/** What runs in an element on stage. */
export const runtimeOf = (data: AnyRecord): AnyRecord =>
  Object.fromEntries(Object.entries(data).filter(([key]) => isRuntimeSlot(key)))

/** An element as it goes to the room: nothing of its owner, its folder or its rights. */
export function broadcastShape(
  element: LibraryElement,
  data: AnyRecord = recordOf(element.data),
): StageElement {
  const id = elementKey(element)
  const { name, sharedSourceElementId } = element
  const type = resolveElementTypeAlias(element.type)
  return { id, _id: id, type, name, data, ...(sharedSourceElementId && { sharedSourceElementId }) }
}

const OPENING_RUNTIME = new Map<string, AnyRecord>([
  ['timer', { _timerRuntime: { status: 'idle' } }],
  ['presentation', { _presentationRuntime: { status: 'active', currentSlide: 1 } }],
])

/** A library element as it enters a stage at this moment of the server's clock. */
export function openOnStage(element: LibraryElement, now: number): StageElement {
  const runtime = OPENING_RUNTIME.get(resolveElementTypeAlias(element.type))
  return broadcastShape(element, withDesignStartedAt({ ...withoutRuntime(element.data), ...runtime }, now))
}

/** Equal for two elements that differ at most in what is running in them. */
export const stageElementSignature = ({ type, id, data }: StageElement): string =>
  `${type}:${id || 'none'}:${JSON.stringify(withoutRuntime(data))}`
