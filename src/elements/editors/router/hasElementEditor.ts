import type { ElementKind } from '@/lib/elements/elementKinds'
import { isElementKind } from '../../records/common/elementRecord'
import { isLiveElementType } from '../../records/designed/liveElementCatalog'
import { ELEMENT_EDITORS } from './elementEditors'

/** Whether elements of this kind can be made and edited. */
export const hasElementEditor = (kind: string): kind is ElementKind =>
  isElementKind(kind) && (!!ELEMENT_EDITORS[kind] || isLiveElementType(kind))
