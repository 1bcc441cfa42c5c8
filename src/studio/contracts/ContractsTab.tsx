import { useCallback } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useStudio } from '../state/useStudio'
import { liveContractsOf } from './liveContractsOf'

/**
 * The side panel's tab. The list of contracts is drawn into it from outside, because it must
 * survive closing the tab.
 */
export default function ContractsTab() {
  const t = useTranslation()
  const state = liveContractsOf(useStudio())
  const offer = useCallback((listSlot: HTMLElement | null) => state.patch({ listSlot }), [state])
  return (
    <div className="flex min-h-0 flex-1 flex-col overflow-y-auto p-3">
      <div ref={offer} className="peer flex flex-auto flex-col empty:hidden" />
      <output className="m-auto hidden text-center text-sm text-muted-foreground peer-empty:block">
        {t('Checking contracts…')}
      </output>
    </div>
  )
}
