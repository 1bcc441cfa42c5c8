import { idText, isRecord, recordOf } from '@protocol/fields'
import { putStageElement, stageElementId, type LooseStageElement } from './stageElements'

/** A snapshot or an echo may be older than the stage, and must not stop what plays there now. */

const lower = (value: unknown) => idText(value).toLowerCase()

const fileOf = (data: Record<string, unknown>) =>
  idText(data.file_url) || idText(data.fileUrl) || idText(data.url)

/** Names a sound effect; null for every other element. */
export function soundEffectKey(element: LooseStageElement): string | null {
  const type = lower(element.type)
  const data = recordOf(element.data)
  const isTriggered = lower(data.category) === 'sound_effect' || lower(data.sound_type) === 'trigger'
  if (type !== 'sound_effect' && !(type === 'audio' && isTriggered)) return null
  return `${type}:${stageElementId(element) || fileOf(data) || idText(element.name) || 'singleton'}`
}

/** The elements of a snapshot with the sound effects that still play here. */
export function keepLiveSoundEffects<Element extends LooseStageElement>(
  snapshotElements: readonly Element[],
  shownElements: readonly Element[],
  liveKeys: ReadonlySet<string>,
): readonly Element[] {
  return shownElements
    .filter((element) => liveKeys.has(soundEffectKey(element) ?? ''))
    .reduce<readonly Element[]>(putStageElement, snapshotElements)
}

/** A video or a sound that is put on stage again plays on where it is, unless its file has changed. */
export function carryVideoRuntime<Element extends LooseStageElement>(
  shown: LooseStageElement | null | undefined,
  incoming: Element,
): Element {
  const isSameElement = !!stageElementId(incoming) && stageElementId(shown) === stageElementId(incoming)
  if (!shown || !isSameElement) return incoming
  const shownData = recordOf(shown.data)
  if (incoming.type === 'audio') {
    const { _audioRuntime: _, ...untouched } = recordOf(incoming.data)
    return fileOf(shownData) === fileOf(untouched) ? incoming : { ...incoming, data: untouched }
  }
  if (incoming.type !== 'video') return incoming

  const { _videoRuntime: incomingRuntime, ...data } = recordOf(incoming.data)
  if (!fileOf(shownData) || fileOf(shownData) !== fileOf(data))
    return incomingRuntime === undefined ? incoming : { ...incoming, data }

  const runtimes = [shownData._videoRuntime, incomingRuntime].filter(isRecord)
  if (runtimes.length === 0) return incoming
  return { ...incoming, data: { ...data, _videoRuntime: Object.assign({}, ...runtimes) as unknown } }
}
