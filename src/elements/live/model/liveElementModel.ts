import { idText, isRecord, numberOf, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { LIVE_ELEMENT_CONTENT_SCHEMAS, type LiveElementContent } from '../../records/designed/contentSchemas'
import {
  isLiveElementType,
  LIVE_ELEMENT_KEYS,
  type LiveElementType,
} from '../../records/designed/liveElementCatalog'
import { getLiveElementDesign, type LiveElementDesign } from '../../records/designed/liveElementDesign'
import { talkingPointRemainingMs } from '../../records/designed/talkingPointTiming'
import { validateLiveElementDesign } from '../../records/designed/validateLiveElementDesign'
import { readSpin, type SpinPlan } from './spinPlan'

/** A designed element of one kind as its card reads it. */
interface LiveModelOf<Type extends LiveElementType> {
  id: string
  type: Type
  key: (typeof LIVE_ELEMENT_KEYS)[Type]
  name: string
  design: LiveElementDesign
  content: LiveElementContent<Type>
  /** Clicks by product id. */
  clickStats: AnyRecord
  clickCount: number
  /** The spin that the room shares. */
  spinState: SpinPlan | null
  /** Changes when the room counts the votes anew. */
  pollRound: string
}

export type LiveElementModel = { [Type in LiveElementType]: LiveModelOf<Type> }[LiveElementType]

/** A card of a stage. A preview is shown to this person alone. */
export interface LiveElementItem {
  model: LiveElementModel
  preview: boolean
}

/** The checked form of a designed element; null for any other. The kind must be given by its canonical name. */
export function toLiveElementModel(stored: unknown): LiveElementModel | null {
  const element = recordOf(stored)
  const { type } = element
  const design = getLiveElementDesign(element)
  if (!isLiveElementType(type) || !design) return null
  const source = isRecord(element.data) ? element.data : element
  return {
    id: idText(element.id) || idText(element._id) || `${type}-draft`,
    type,
    key: LIVE_ELEMENT_KEYS[type],
    name: textOf(element.name),
    design: validateLiveElementDesign(design),
    content: LIVE_ELEMENT_CONTENT_SCHEMAS[type](source),
    clickStats: recordOf(source._clickStats),
    clickCount: numberOf(source._clickCount),
    spinState: readSpin(source._spinState),
    pollRound: idText(source._pollRound),
  } as LiveElementModel
}

/** How long a card still stays by itself; null for all but talking points that hide. */
export function liveItemRemainingMs({ model, preview }: LiveElementItem, now: number): number | null {
  if (preview || model.key !== 'talk') return null
  return talkingPointRemainingMs(model.content.auto_hide_ms, model.design.startedAt, now)
}

export const isLiveItemVisible = (item: LiveElementItem, now: number): boolean =>
  liveItemRemainingMs(item, now) !== 0

/** Whether the card shows a running clock. */
export const showsCountdown = (model: LiveElementModel): boolean =>
  model.key === 'timer' || (model.key === 'cta' && model.content.showTimer)
