import { useQueryClient } from '@tanstack/react-query'
import { useCallback, useEffect, useState, useSyncExternalStore, type ReactNode } from 'react'
import { getDefaultLocale, normalizeLocale, rememberLocale } from './interfaceLocale'
import { LocaleScope } from './LocaleScope'

/** The workspace account in the query cache, followed without asking for it. */
function useCachedAccount(): unknown {
  const client = useQueryClient()
  const subscribe = useCallback(
    (onChange: () => void) =>
      client.getQueryCache().subscribe(({ query }) => {
        if (query.queryKey.length === 1 && query.queryKey[0] === 'account') onChange()
      }),
    [client],
  )
  return useSyncExternalStore(subscribe, () => client.getQueryData(['account']))
}

interface AppLocaleProviderProps {
  savedLocale?: string | null
  children?: ReactNode
}

/** The language of the whole application: the account's, else the saved one, else that of this device. */
export function AppLocaleProvider({ savedLocale, children }: AppLocaleProviderProps) {
  const account = useCachedAccount()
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
