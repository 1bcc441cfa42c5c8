import { firstField, idText, textOf } from '@protocol/fields'

interface Element {
  type?: string
  name?: string
  data?: unknown
  config?: unknown
}

/** The prompter opens on its reader's screen only. */
const NEVER_MIRRORED_TYPES: ReadonlySet<string> = new Set(['prompter'])

function toJson(value: unknown): string {
  try {
    return JSON.stringify(value)
  } catch {
    return ''
  }
}

/** Identifies an element: by its id or, if it has none, by its whole content. */
function elementIdentityKey(element: Element): string {
  const id = idText(firstField({ ...element }, 'id', '_id'))
  if (id) return `id:${id}`
  return `fingerprint:${textOf(element.type) || 'unknown'}:${textOf(element.name)}:${toJson(element.data ?? element.config ?? null)}`
}

interface Mirror<Item> {
  /** What this page has on its stage, by type. */
  currentElements: Readonly<Record<string, Item>>
  /** What the room has on stage. Of several of one type the last counts. */
  sharedElements: readonly Item[]
  previousMirroredElementKeys?: ReadonlyMap<string, string>
  ignoredTypes?: ReadonlySet<string>
}

/** Brings the room's elements onto this page's stage. An element that the host has put up for themselves stays. */
export function mirrorSharedElements<Item extends Element>({
  currentElements,
  sharedElements,
  previousMirroredElementKeys: before = new Map<string, string>(),
  ignoredTypes = NEVER_MIRRORED_TYPES,
}: Mirror<Item>) {
  const shared = new Map(sharedElements.map((element) => [textOf(element.type), element]))
  for (const type of ['', ...ignoredTypes]) shared.delete(type)
  const active = new Map(Object.entries(currentElements))
  const keyOnStage = (type: string) => currentElements[type] && elementIdentityKey(currentElements[type])
  const removedTypes = [...before.keys()].filter(
    (type) => !ignoredTypes.has(type) && !shared.has(type) && keyOnStage(type) === before.get(type),
  )
  for (const type of removedTypes) active.delete(type)

  let changed = removedTypes.length > 0
  const mirroredElementKeys = new Map<string, string>()
  for (const [type, element] of shared) {
    const key = elementIdentityKey(element)
    const current = keyOnStage(type)
    if (current && current !== key && current !== before.get(type)) continue
    mirroredElementKeys.set(type, key)
    if (toJson(active.get(type)) === toJson(element)) continue
    active.set(type, element)
    changed = true
  }
  return {
    activeElements: changed ? Object.fromEntries(active) : currentElements,
    mirroredElementKeys,
    liveTypes: [...mirroredElementKeys.keys()],
    demotedTypes: [...before.keys()].filter(
      (type) => !ignoredTypes.has(type) && !mirroredElementKeys.has(type),
    ),
    removedTypes,
    changed,
  }
}
