import { removeStorageItem, STORAGE_KEYS } from '@/lib/platform/storage'

/**
 * Whether another site has led here, or somebody by hand. A link that is opened from a room starts with a copy of all that
 * the room's tab remembers: its site must put nobody on the air who has not pressed Join.
 */
function isLedFromOutside(): boolean {
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  const wasAsleep = (document as { wasDiscarded?: boolean }).wasDiscarded === true
  return load?.type === 'navigate' && !wasAsleep && !document.referrer.startsWith(`${location.origin}/`)
}

if (isLedFromOutside())
  for (const key of [STORAGE_KEYS.prejoinComplete, STORAGE_KEYS.prejoinCompletion])
    removeStorageItem('sessionStorage', key)
