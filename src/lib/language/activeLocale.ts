import { getDefaultLocale, type InterfaceLocale } from './interfaceLocale'
import { raiseTextsRevision } from './textsRevision'

interface MountedScope {
  readonly depth: number
  readonly locale: InterfaceLocale
}

const mountedScopes: MountedScope[] = []
let firstRenderLocale: InterfaceLocale | undefined

const getMountedLocale = (): InterfaceLocale => mountedScopes.at(-1)?.locale ?? getDefaultLocale()

/** The language of `translate`: that of the innermost locale provider on the page. */
export const getUiLocale = (): InterfaceLocale => firstRenderLocale ?? getMountedLocale()

function changeScopes(change: () => void): void {
  const before = getMountedLocale()
  change()
  if (getMountedLocale() !== before) raiseTextsRevision()
}

/**
 * Adds a mounted scope; the returned function removes it. React mounts children before their
 * parents, so scopes are sorted by depth and not by arrival.
 */
export function enterLocaleScope(scope: MountedScope): () => void {
  firstRenderLocale = undefined
  const index = mountedScopes.findLastIndex((other) => other.depth <= scope.depth)
  changeScopes(() => mountedScopes.splice(index + 1, 0, scope))
  return () => changeScopes(() => mountedScopes.splice(mountedScopes.indexOf(scope), 1))
}

/** Sets the language for plain functions that translate before the new scope is mounted. */
export function speakDuringFirstRender(locale: InterfaceLocale): void {
  firstRenderLocale = locale
  queueMicrotask(() => (firstRenderLocale = undefined))
}

/** The kind of English that this device prefers: a Briton's dates begin with the day. */
const englishOfDevice = (): string =>
  (typeof navigator === 'undefined' ? [] : (navigator.languages ?? [])).find((tag) => /^en\b/i.test(tag)) ??
  'en'

/**
 * The locale for formatting dates and numbers. For English it is the caller's fallback or, without
 * one, the kind of English that this device prefers.
 */
export function getIntlLocale(): string
export function getIntlLocale<Fallback>(fallback: Fallback): string | Fallback
export function getIntlLocale(fallback?: unknown): unknown {
  const locale = getUiLocale()
  return locale === 'en' ? (fallback ?? englishOfDevice()) : locale
}
