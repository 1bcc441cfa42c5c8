import type { AnnouncementFields } from '@protocol/staff'
import { announcementStyleOf } from '@/components/chrome/announcements/announcementStyles'
import { text } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import { isoToZonedLocal } from '@/lib/time/wallClock'

/** The editor's values. Its times are those of the staff member's own clock, as date-and-time fields hold them. */
export type AnnouncementForm = { [Field in keyof AnnouncementFields]: NonNullable<AnnouncementFields[Field]> }

const toField = (time?: string | null) => (time ? isoToZonedLocal(time, getBrowserTimeZone()) : '')
const toInstant = (field: string) => (Number.isNaN(Date.parse(field)) ? null : new Date(field).toISOString())

/** The form of an announcement; without one, of a new one. */
export const formOf = (
  announcement: Partial<AnnouncementFields> = { is_active: true },
): AnnouncementForm => ({
  message: announcement.message ?? '',
  link_url: announcement.link_url ?? '',
  link_label: announcement.link_label ?? '',
  variant: announcementStyleOf(announcement.variant).id,
  audience: announcement.audience || 'all',
  starts_at: toField(announcement.starts_at),
  expires_at: toField(announcement.expires_at),
  dismissible: announcement.dismissible !== false,
  is_active: announcement.is_active === true,
})

/** What is sent for a form. */
export const payloadOf = (form: AnnouncementForm): AnnouncementFields => ({
  ...form,
  message: form.message.trim(),
  link_url: form.link_url.trim(),
  link_label: form.link_label.trim(),
  starts_at: toInstant(form.starts_at),
  expires_at: toInstant(form.expires_at),
})

type Schedule = Pick<AnnouncementFields, 'is_active' | 'starts_at' | 'expires_at'>

/** Whether users see an announcement now, as the label and the variant of a badge. */
export function getAnnouncementState({ is_active, starts_at, expires_at }: Schedule, nowMs = serverNow()) {
  if (!is_active) return { label: text('Off'), tone: 'secondary' } as const
  if (starts_at && Date.parse(starts_at) > nowMs)
    return { label: text('Scheduled'), tone: 'outline' } as const
  if (expires_at && Date.parse(expires_at) <= nowMs)
    return { label: text('Expired'), tone: 'warning' } as const
  return { label: text('Live'), tone: 'success' } as const
}
