import type { FormFault } from '@/components/forms/useForm'
import { text } from '@/lib/language/translate'
import type { User } from '@/lib/session/user'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import type { WorkspaceAccount } from '../data/account'

/** The languages that the interface speaks. */
export const ONBOARDING_LOCALES = [
  { value: 'en-US', label: text('English (US)') },
  { value: 'en-GB', label: text('English (UK)') },
  { value: 'es-ES', label: text('Spanish') },
  { value: 'pt-BR', label: 'Português (Brasil)' },
]

/** The offered language that is nearest to the browser's. */
export function defaultOnboardingLocale(tag: string = navigator.language || 'en-US'): string {
  const tags = ONBOARDING_LOCALES.map(({ value }) => value)
  return (
    tags.find((value) => value === tag) ?? tags.find((value) => tag.startsWith(value.slice(0, 2))) ?? 'en-US'
  )
}

/** What the account step starts with: what was saved before, else what profile and browser know. */
export const startingAccountValues = (account: WorkspaceAccount | undefined, user: User | null) => ({
  company_name: account?.company_name ?? '',
  owner_name: account?.owner_name || user?.full_name || user?.name || '',
  owner_email: account?.contact_email || user?.email || '',
  phone: account?.phone ?? '',
  timezone: (account?.timezoneExplicit && account.timezone) || getBrowserTimeZone(),
  locale: account?.locale || defaultOnboardingLocale(),
})

export type AccountValues = ReturnType<typeof startingAccountValues>

const REQUIRED = [
  { field: 'company_name', message: text('Organization name is required') },
  { field: 'owner_name', message: text('Your name is required') },
  { field: 'owner_email', message: text('Contact email is required') },
] as const

/** The first required field that is blank. */
export const findBlankField = (values: AccountValues): FormFault | undefined =>
  REQUIRED.find(({ field }) => !values[field].trim())
