import { listStorageKeys, removeStorageItem, STORAGE_KEYS } from '@/lib/platform/storage'

/** Whether another site has led here, or somebody by hand. */
function isLedFromOutside(): boolean {
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  const wasAsleep = (document as { wasDiscarded?: boolean }).wasDiscarded === true
  return load?.type === 'navigate' && !wasAsleep && !document.referrer.startsWith(`${location.origin}/`)
}

/**
 * A link that is opened from a room starts with a copy of all that the room's tab remembers: its site must put nobody on the
 * air who has not pressed Join. And a clinic's next patient may use the same tab as the one before.
 */
if (isLedFromOutside()) {
  const { prejoinComplete, prejoinCompletion, rejoinPrefix } = STORAGE_KEYS
  for (const key of [prejoinComplete, prejoinCompletion, ...listStorageKeys('sessionStorage', rejoinPrefix)])
    removeStorageItem('sessionStorage', key)
}
