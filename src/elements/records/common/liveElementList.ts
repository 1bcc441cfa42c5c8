import { recordOf, type AnyRecord } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { LIVE_ELEMENT_KEYS } from '../designed/liveElementCatalog'
import { getLiveElementDesign, isDesignerElement } from '../designed/liveElementDesign'
import { sameElementRecord } from './elementRecord'

interface StageElements {
  /** What a page has on its stage, by kind. */
  activeElements: Readonly<Record<string, StageElement | undefined>>
  sharedElements?: readonly StageElement[]
  isLive?: (element: StageElement) => boolean
}

/** The designed elements of a stage in the order of their cards. A live one shows the room's data. */
export function listStageElementsWithPreview({
  activeElements,
  sharedElements = [],
  isLive = () => true,
}: StageElements) {
  return Object.keys(LIVE_ELEMENT_KEYS).flatMap((kind) => {
    const element = activeElements[kind]
    if (!element || !isDesignerElement(element)) return []
    if (!isLive(element)) return [{ element, preview: true }]
    const shared = sharedElements.find((other) => other.type === kind && sameElementRecord(other, element))
    return [
      {
        element: shared && isDesignerElement(shared) ? { ...element, data: shared.data } : element,
        preview: false,
      },
    ]
  })
}

/** The data of a designed element with the moment from which its countdowns run; other data as it is. */
export function withDesignStartedAt(data: AnyRecord, startedAt: number): AnyRecord {
  return isDesignerElement({ data }) ? { ...data, design: { ...recordOf(data.design), startedAt } } : data
}

/** Edited data with the start of the copy that is live, so that an edit does not start the card again. */
export function withSharedDesignStartedAt(
  data: AnyRecord,
  id: string,
  sharedElements: readonly StageElement[],
): AnyRecord {
  const shared = sharedElements.find((element) => sameElementRecord(element, { id }))
  const startedAt = getLiveElementDesign(shared)?.startedAt
  return startedAt === undefined ? data : withDesignStartedAt(data, startedAt)
}
