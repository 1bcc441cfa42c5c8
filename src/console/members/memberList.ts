import { toCsv } from '@/lib/csv/toCsv'
import { initialsOf } from '@/lib/initials'
import { matchesSearch } from '@/lib/matchesSearch'
import { formatDay } from '@/lib/time/formats'
import type { ClientMember } from './membersApi'

export const memberInitials = (name: string): string => initialsOf(name, 'NA')

/** A day as the list shows it; a dash for none. */
export const formatMemberDate = (date: string, locale = 'en-US'): string => formatDay(date, { locale }) || '-'

export const searchMembers = (members: readonly ClientMember[], search: string) =>
  members.filter(({ name, email }) => matchesSearch(search, `${name} ${email}`))

export const withStatus = (members: readonly ClientMember[], status: string) =>
  members.filter((member) => status === 'all' || member.status === status)

export function membersCsv(members: readonly ClientMember[]): string {
  const rows = members.map(({ name, email, phone, status, createdAt }) => [
    name,
    email,
    phone,
    status,
    formatMemberDate(createdAt),
  ])
  return toCsv([['Name', 'Email', 'Phone', 'Status', 'Joined'], ...rows], { guardsNumbers: true })
}

/** What a member did, and what was done about them, in the agency's portal. */
export const activityAddressOf = ({ id }: ClientMember) =>
  `/Agency?tab=activity-log&member=${encodeURIComponent(id)}`

/** Where a member is written to: in the agency's portal, or, for whoever has none, in their mail program. */
export const messageAddressOf = ({ id, email }: ClientMember, hasPortal: boolean) =>
  hasPortal
    ? `/Agency?tab=communications&member=${encodeURIComponent(id)}`
    : `mailto:${encodeURIComponent(email).replace('%40', '@')}`
