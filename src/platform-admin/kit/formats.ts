import { getIntlLocale, getUiLocale } from '@/lib/language/activeLocale'
import { text } from '@/lib/language/translate'
import { formatDayTime } from '@/lib/time/formats'
import { formatTimeAgo } from '@/lib/time/formatTimeAgo'

/** Stands for a value that nobody knows; 0 would be a claim. */
const MISSING = '—'

type Time = string | number | null | undefined

/** "12,480". */
export const formatAdminNumber = (value: number | null | undefined): string =>
  typeof value === 'number' && Number.isFinite(value) ? value.toLocaleString(getIntlLocale('en-US')) : MISSING

/** "Mar 6, 2026, 2:05 PM", in the reader's zone. */
export const formatAdminDateTime = (value: Time): string =>
  formatDayTime(value, { english: 'en-US' }) || MISSING

/** "3 hours ago". */
export const formatAdminRelativeTime = (value: Time): string => formatTimeAgo(value, getUiLocale()) || MISSING

/** The staff roles with their names, to be translated. */
export const STAFF_ROLE_LABELS = new Map<string, string>([
  ['admin', text('Admin')],
  ['super_admin', text('Super Admin')],
  ['viewer', text('Viewer')],
])

/** A role's name, to be translated; "User" for somebody who is not staff. */
export const platformRoleLabel = (role: string): string => STAFF_ROLE_LABELS.get(role) ?? text('User')

const STATUS_TONES = new Map<string, 'success' | 'warning' | 'destructive'>([
  ['healthy', 'success'],
  ['active', 'success'],
  ['degraded', 'warning'],
  ['paused', 'warning'],
  ['critical', 'destructive'],
  ['cancelled', 'destructive'],
  ['disabled', 'destructive'],
  ['suspended', 'destructive'],
])

/** The variant of the `Badge` that shows a status word. */
export const platformStatusTone = (status: string) => STATUS_TONES.get(status.toLowerCase()) ?? 'secondary'
