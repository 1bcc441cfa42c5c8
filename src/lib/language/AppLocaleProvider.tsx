import { useEffect, useState, type ReactNode } from 'react'
import { createLive } from '../live/Live'
import { useLive } from '../live/useLive'
import { getDefaultLocale, normalizeLocale, rememberLocale } from './interfaceLocale'
import { LocaleScope } from './LocaleScope'

/** The workspace account, once a page has read it. The first load has no query cache to ask. */
export const knownAccount = createLive<unknown>(undefined)

interface AppLocaleProviderProps {
  savedLocale?: string | null
  children?: ReactNode
}

/** The language of the whole application: the account's, else the saved one, else that of this device. */
export function AppLocaleProvider({ savedLocale, children }: AppLocaleProviderProps) {
  const account = useLive(knownAccount)
  const [defaultLocale] = useState(getDefaultLocale)
  const isAccountKnown = typeof account === 'object' && account !== null
  const chosen = isAccountKnown ? ((account as { locale?: unknown }).locale ?? 'en') : savedLocale
  const locale = chosen ? normalizeLocale(chosen) : defaultLocale

  useEffect(() => {
    if (chosen) rememberLocale(locale)
  }, [chosen, locale])
  useEffect(() => {
    document.documentElement.lang = locale
  }, [locale])

  return <LocaleScope locale={locale}>{children}</LocaleScope>
}
