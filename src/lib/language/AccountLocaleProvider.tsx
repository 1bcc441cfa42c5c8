import type { ReactNode } from 'react'
import { getDefaultLocale } from './interfaceLocale'
import { LocaleScope } from './LocaleScope'

interface AccountLocaleProviderProps {
  /** The saved language of the account whose pages are shown; none gives the application's default. */
  accountLocale?: string | null
  children?: ReactNode
}

/** Speaks the language of a given account: its read-only view, its room pages, its recordings. */
export function AccountLocaleProvider({ accountLocale, children }: AccountLocaleProviderProps) {
  return <LocaleScope locale={accountLocale || getDefaultLocale()}>{children}</LocaleScope>
}
