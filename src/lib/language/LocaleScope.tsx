import { createContext, use, useEffect, useLayoutEffect, useMemo, useState, type ReactNode } from 'react'
import { enterLocaleScope, getUiLocale, speakDuringFirstRender } from './activeLocale'
import { normalizeLocale, type InterfaceLocale } from './interfaceLocale'
import { keepCatalogLoaded } from './keepCatalogLoaded'

const ScopeContext = createContext<{ locale: InterfaceLocale; depth: number } | null>(null)

/** The language of the interface around this component. */
export const useUiLocale = (): InterfaceLocale => use(ScopeContext)?.locale ?? getUiLocale()

export interface LocaleScopeProps {
  /** Any locale tag; without one the language around the scope holds. */
  locale?: string | null
  children?: ReactNode
}

/** Shows its children in another language. */
export function LocaleScope({ locale: tag, children }: LocaleScopeProps) {
  const parent = use(ScopeContext)
  const locale = tag ? normalizeLocale(tag) : (parent?.locale ?? getUiLocale())
  const depth = (parent?.depth ?? 0) + 1
  useState(() => speakDuringFirstRender(locale))

  useLayoutEffect(() => enterLocaleScope({ depth, locale }), [depth, locale])
  useEffect(() => keepCatalogLoaded(locale), [locale])

  const scope = useMemo(() => ({ locale, depth }), [locale, depth])
  return <ScopeContext value={scope}>{children}</ScopeContext>
}
