import type { AnyRecord } from '@protocol/fields'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { type ElementRendererProps, PREVIEW_STAGE } from '../../layer/ElementStage'

/** What a kind's stage renderer needs to draw a draft as an editor's preview. */
export const previewProps = (type: ElementKind, data: object): ElementRendererProps => ({
  element: { id: 'preview', type, data: data as AnyRecord },
  isStaged: false,
  stage: PREVIEW_STAGE,
})
