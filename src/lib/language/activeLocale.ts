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
 * Puts a scope on the stack and answers how to take it off. React mounts children before their parents, so the
 * depth of a scope decides its place and not the order of arrival.
 */
export function enterLocaleScope(scope: MountedScope): () => void {
  firstRenderLocale = undefined
  const index = mountedScopes.findLastIndex((other) => other.depth <= scope.depth)
  changeScopes(() => mountedScopes.splice(index + 1, 0, scope))
  return () => changeScopes(() => mountedScopes.splice(mountedScopes.indexOf(scope), 1))
}

/** Lets plain functions that translate during a scope's first render, before it is mounted, speak its language. */
export function speakDuringFirstRender(locale: InterfaceLocale): void {
  firstRenderLocale = locale
  queueMicrotask(() => (firstRenderLocale = undefined))
}

/** The English that this device prefers: a Briton's dates begin with the day, a Brazilian's stay English. */
const englishOfDevice = (): string =>
  (typeof navigator === 'undefined' ? [] : (navigator.languages ?? [])).find((tag) => /^en\b/i.test(tag)) ??
  'en'

/**
 * The tag for the platform's date and number formatting. English has no tag of its own: the caller's fallback holds,
 * or the device's kind of English when there is none.
 */
export function getIntlLocale(): string
export function getIntlLocale<Fallback>(fallback: Fallback): string | Fallback
export function getIntlLocale(fallback?: unknown): unknown {
  const locale = getUiLocale()
  return locale === 'en' ? (fallback ?? englishOfDevice()) : locale
}
