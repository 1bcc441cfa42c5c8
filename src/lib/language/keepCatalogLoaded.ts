import { hasCatalogFailed, loadCatalog, needsCatalog } from './catalogs'
import type { InterfaceLocale } from './interfaceLocale'

const RETRY_DELAYS_MS = [1_000, 3_000, 10_000]

/** Raises the module loader's event, so that the stale-build guard may load the newer build. */
function reportStaleCatalog(locale: InterfaceLocale, error: unknown): void {
  const payload = error instanceof Error ? error : new Error(`Stale i18n catalog for ${locale}`)
  window.dispatchEvent(Object.assign(new Event('vite:preloadError', { cancelable: true }), { payload }))
}

/** Loads the catalog of a shown language, with retries, until it is here or the returned function is called. */
export function keepCatalogLoaded(locale: InterfaceLocale): () => void {
  if (!needsCatalog(locale)) return () => {}
  let isStopped = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const run = async (attempt: number): Promise<void> => {
    clearTimeout(timer)
    const { catalog, staleAsset, error } = await loadCatalog(locale, attempt)
    if (catalog || isStopped) return
    const delayMs = RETRY_DELAYS_MS[attempt]
    if (delayMs !== undefined) timer = setTimeout(() => void run(attempt + 1), delayMs)
    else if (staleAsset) reportStaleCatalog(locale, error)
  }
  const onOnline = (): void => {
    if (hasCatalogFailed(locale)) void run(1)
  }

  window.addEventListener('online', onOnline)
  void run(0)
  return () => {
    isStopped = true
    clearTimeout(timer)
    window.removeEventListener('online', onOnline)
  }
}
