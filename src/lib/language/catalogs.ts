import type { InterfaceLocale } from './interfaceLocale'
import { raiseTextsRevision } from './textsRevision'

/** English sentence → translated sentence. */
export type Catalog = Readonly<Record<string, string>>

export interface CatalogLoad {
  catalog?: Catalog
  /** The catalog is gone from the server, because a newer build has replaced this page's one. */
  staleAsset: boolean
  error?: unknown
}

const CATALOG_ADDRESSES: Partial<Record<InterfaceLocale, string>> = __CATALOG_ADDRESSES__

const catalogs = new Map<InterfaceLocale, Catalog>()
const loads = new Map<InterfaceLocale, Promise<CatalogLoad>>()
const failed = new Set<InterfaceLocale>()
const announced = new Set<InterfaceLocale>()

export class CatalogError extends Error {
  readonly staleAsset: boolean

  constructor(message: string, staleAsset: boolean) {
    super(message)
    this.name = 'CatalogError'
    this.staleAsset = staleAsset
  }
}

/** Downloads one catalog. Attempts above 0 go round every cache. */
export async function fetchCatalog(address: string, attempt: number): Promise<Catalog> {
  const retry = attempt > 0 ? `${address.includes('?') ? '&' : '?'}retry=${attempt}` : ''
  const response = await fetch(address + retry, {
    credentials: 'same-origin',
    cache: attempt > 0 ? 'reload' : 'default',
  })
  if (!response.ok) {
    const isGone = response.status === 404 || response.status === 410
    throw new CatalogError(`Failed to fetch i18n catalog (${response.status})`, isGone)
  }
  if (response.headers.get('content-type')?.includes('text/html')) {
    throw new CatalogError('Stale i18n catalog returned HTML fallback', true)
  }
  const catalog: unknown = await response.json().catch(() => null)
  if (typeof catalog !== 'object' || catalog === null || Array.isArray(catalog)) {
    throw new CatalogError('Invalid i18n catalog payload', true)
  }
  return catalog as Catalog
}

async function load(locale: InterfaceLocale, address: string, attempt: number): Promise<CatalogLoad> {
  try {
    const catalog = await fetchCatalog(address, attempt)
    catalogs.set(locale, catalog)
    failed.delete(locale)
    announced.delete(locale)
    raiseTextsRevision()
    return { catalog, staleAsset: false }
  } catch (error) {
    failed.add(locale)
    if (!announced.has(locale)) {
      announced.add(locale)
      raiseTextsRevision()
    }
    return { staleAsset: error instanceof CatalogError && error.staleAsset, error }
  } finally {
    loads.delete(locale)
  }
}

/** Loads the catalog of a language once, however many ask for it at the same time. Never rejects. */
export function loadCatalog(locale: InterfaceLocale | undefined, attempt = 0): Promise<CatalogLoad> {
  const address = locale && CATALOG_ADDRESSES[locale]
  if (!locale || !address || catalogs.has(locale)) {
    return Promise.resolve({ catalog: locale && catalogs.get(locale), staleAsset: false })
  }
  const running = loads.get(locale)
  if (running) return running
  failed.delete(locale)
  const started = load(locale, address, attempt)
  loads.set(locale, started)
  return started
}

export const needsCatalog = (locale: InterfaceLocale): boolean => locale !== 'en' && !catalogs.has(locale)

export const hasCatalogFailed = (locale: InterfaceLocale): boolean => failed.has(locale)

/** Tells apart the senses of one English word, as in "Open{#status}". It is part of the key and never shown. */
const SENSE_MARK = /\{#\w+\}$/

/** The sentence in a language; in English where the catalog lacks it or is not here yet. */
export function findTranslation(locale: InterfaceLocale, sentence: string): string {
  const catalog = catalogs.get(locale)
  return (
    (catalog && Object.hasOwn(catalog, sentence) && catalog[sentence]) || sentence.replace(SENSE_MARK, '')
  )
}
