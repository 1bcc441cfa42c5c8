/*
 * Announces each element of a known kind once when it appears, by comparing the current ids with
 * those of the previous run.
 */
import { useEffect, useRef } from 'react'
import type { StageElement } from '@protocol/room/records'
import { useTranslation } from '@/lib/language/translate'
import { readOut } from '@/lib/platform/readOut'
import { isElementKind } from '../records/common/elementRecord'
import { getElementKindMeta } from '../records/common/kindCatalog'

/** Lets screen readers tell what has come on the room's stage. */
export function useReadOutElements(elements: readonly StageElement[]): void {
  const t = useTranslation()
  const known = useRef<readonly string[]>([])
  useEffect(() => {
    const shown = elements.filter(({ type }) => isElementKind(type))
    for (const { id, type } of shown)
      if (!known.current.includes(id))
        readOut(t('On stage: {name}', { name: t(getElementKindMeta(type).label) }))
    // The list is replaced, not extended, so an element that leaves and comes back is announced
    // again.
    known.current = shown.map(({ id }) => id)
  }, [elements, t])
}
