import { readStorageItem, STORAGE_KEYS, writeStorageItem } from '@/lib/platform/storage'
import { INTERFACE_LOCALES_ENABLED } from '@/lib/settings/buildEnv'

/** The languages of the interface. English is the source and needs no catalog. */
export type InterfaceLocale = 'en' | 'es' | 'pt-BR'

const LOCALE_BY_LANGUAGE: Record<string, InterfaceLocale> = { en: 'en', es: 'es', pt: 'pt-BR' }

function matchLocale(tag: unknown): InterfaceLocale | undefined {
  if (typeof tag !== 'string') return undefined
  const language = tag.trim().toLowerCase().split(/[-_]/)[0] ?? ''
  const locale = Object.hasOwn(LOCALE_BY_LANGUAGE, language) ? LOCALE_BY_LANGUAGE[language] : undefined
  return INTERFACE_LOCALES_ENABLED || locale === 'en' ? locale : undefined
}

/** The interface language for any locale tag ("es-MX", "pt"); English for the ones we don't speak. */
export const normalizeLocale = (tag: unknown): InterfaceLocale => matchLocale(tag) ?? 'en'

/** The first of the browser's preferred languages that the interface speaks. */
export function detectBrowserLocale(): InterfaceLocale {
  // Rules that translate also run where there is no browser.
  if (typeof navigator === 'undefined') return 'en'
  const preferred = navigator.languages?.length ? navigator.languages : [navigator.language]
  for (const tag of preferred) {
    const locale = matchLocale(tag)
    if (locale) return locale
  }
  return 'en'
}

/** The language before any account says otherwise: this device's last choice, else the browser's. */
export function getDefaultLocale(): InterfaceLocale {
  return matchLocale(readStorageItem('localStorage', STORAGE_KEYS.interfaceLocale)) ?? detectBrowserLocale()
}

export function rememberLocale(locale: InterfaceLocale): void {
  if (INTERFACE_LOCALES_ENABLED) writeStorageItem('localStorage', STORAGE_KEYS.interfaceLocale, locale)
}
