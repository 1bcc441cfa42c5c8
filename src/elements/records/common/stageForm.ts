import { numberOrNull, recordOf, type AnyRecord } from '@protocol/fields'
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

/** An element's content without its runtime, such as that of a timer. */
export const withoutRuntime = (data: unknown): AnyRecord =>
  Object.fromEntries(Object.entries(recordOf(data)).filter(([key]) => !isRuntimeSlot(key)))

/** The runtime after an edit. A running countdown changes by the difference in length. */
export function runtimeAfterEdit(shown: AnyRecord, edited: AnyRecord): AnyRecord {
  const runtime = Object.fromEntries(Object.entries(shown).filter(([key]) => isRuntimeSlot(key)))
  const [before, after] = [shown, edited].map(({ durationSeconds }) => numberOrNull(durationSeconds))
  if (!before || !after || before === after || !runtime._timerRuntime) return runtime
  const run = { ...recordOf(runtime._timerRuntime) }
  for (const left of ['baseRemaining', 'remaining'])
    if (left in run) run[left] = Math.max(0, Number(run[left]) + after - before)
  return { ...runtime, _timerRuntime: run }
}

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

/** Equal for two elements that differ at most in their runtime. */
export const stageElementSignature = ({ type, id, data }: StageElement): string =>
  `${type}:${id || 'none'}:${JSON.stringify(withoutRuntime(data))}`
