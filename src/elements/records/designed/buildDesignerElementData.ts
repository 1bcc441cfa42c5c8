import type { AnyRecord } from '@protocol/fields'
import { LIVE_ELEMENT_CONTENT_SCHEMAS } from './contentSchemas'
import type { LiveElementType } from './liveElementCatalog'
import type { LiveElementDesign } from './liveElementDesign'
import { validateLiveElementDesign } from './validateLiveElementDesign'

/** The `data` of a designed element as it is stored: checked content and design, without a start time. */
export function buildDesignerElementData(
  kind: LiveElementType,
  design: object | null | undefined,
  content?: object | null,
): AnyRecord & { design: LiveElementDesign } {
  return {
    ...LIVE_ELEMENT_CONTENT_SCHEMAS[kind](content),
    design: validateLiveElementDesign({ ...design, startedAt: undefined }),
    ...(kind === 'poll' && { results_settings: { show_immediately: true } }),
  }
}
