import { text } from '@/lib/language/translate'
import { INTERFACE_LOCALES_ENABLED } from '@/lib/settings/buildEnv'
import { normalizeTimezoneName } from '@/lib/time/zonePreference'
import type { WorkspaceAccount } from '../../data/account'

export const SUPPORTED_INTERFACE_LOCALES = [
  { value: 'en-US', label: text('English') },
  { value: 'es-ES', label: 'Español' },
  { value: 'pt-BR', label: 'Português (Brasil)' },
]

export const isOfferedLocale = (locale: string): boolean =>
  SUPPORTED_INTERFACE_LOCALES.some(({ value }) => value === locale)

/** What choosing a language does to the interface, to be translated. */
export function helpForLanguage(saved: string): string {
  if (!INTERFACE_LOCALES_ENABLED) return text('The interface is currently available in English only.')
  return isOfferedLocale(saved) || saved.startsWith('en-')
    ? text('Changes the interface language for this workspace.')
    : text(
        'This saved language is unavailable. The interface uses English until you select a supported language.',
      )
}

/** Languages that an account may have saved, though the interface does not offer them. */
export const SAVED_LOCALE_NAMES: ReadonlyMap<string, string> = new Map([
  ['en-GB', text('English (UK)')],
  ['fr-FR', text('French')],
  ['de-DE', text('German')],
  ['ja-JP', text('Japanese')],
  ['zh-CN', text('Chinese (Simplified)')],
])

export const ACCOUNT_FIELD_LIMITS = { company_name: 100, owner_name: 80, phone: 20 }

const PHONE_MIN_DIGITS = 7
const PHONE_MAX_DIGITS = 15

export const getAccountFormValues = (account: WorkspaceAccount) => ({
  company_name: account.company_name ?? '',
  owner_name: account.owner_name ?? '',
  owner_email: account.contact_email || account.owner_email || '',
  phone: account.phone ?? '',
  timezone: normalizeTimezoneName(account.timezone, account.timezoneExplicit) ?? '',
  timezoneShared: account.timezoneShared === true,
  locale: account.locale || 'en-US',
})

export type AccountFormValues = ReturnType<typeof getAccountFormValues>

/** Cuts a typed text to the field's length, and removes what a phone number can't have. */
export const limitTyping = (field: keyof typeof ACCOUNT_FIELD_LIMITS, typed: string) =>
  (field === 'phone' ? typed.replace(/[^\d+\s().-]/g, '') : typed).slice(0, ACCOUNT_FIELD_LIMITS[field])

/** A blank phone is valid: it removes the saved one. */
export function isValidPhone(typed = ''): boolean {
  const phone = typed.trim()
  const digits = phone.replace(/\D/g, '').length
  return (
    !phone || (/^\+?[\d\s().-]+$/.test(phone) && digits >= PHONE_MIN_DIGITS && digits <= PHONE_MAX_DIGITS)
  )
}

/** The changes that a save sends, trimmed. `timezoneShared` is sent with the time zone. */
export function toAccountChanges(changes: Partial<AccountFormValues>, { timezone }: AccountFormValues) {
  const sent = Object.entries({ ...changes, ...(changes.timezoneShared && { timezone }) })
  return Object.fromEntries(
    sent.map(([field, value]) => [field, typeof value === 'string' ? value.trim() : value]),
  )
}
