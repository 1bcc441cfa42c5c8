import { CircleAlert, CircleCheck, type LucideIcon, Megaphone, Sparkles, TriangleAlert } from 'lucide-react'
import type { AnnouncementVariant } from '@protocol/staff'
import { text } from '@/lib/language/text'
import type { ChromeBarTone } from '../ChromeBar'

export interface AnnouncementStyle {
  id: AnnouncementVariant
  label: string
  tone: ChromeBarTone
  icon: LucideIcon
}

const INFO: AnnouncementStyle = { id: 'info', label: text('Info'), tone: 'news', icon: Megaphone }

/** The styles of the News Bar, for the bar and for the staff's editor. */
export const ANNOUNCEMENT_STYLES: readonly AnnouncementStyle[] = [
  INFO,
  { id: 'success', label: text('Success'), tone: 'success', icon: CircleCheck },
  { id: 'warning', label: text('Warning'), tone: 'warning', icon: TriangleAlert },
  { id: 'urgent', label: text('Urgent'), tone: 'error', icon: CircleAlert },
  { id: 'promo', label: text('Promo'), tone: 'info', icon: Sparkles },
]

/** The style of an id; "info" for one that is not known. */
export function announcementStyleOf(variant: string | null | undefined): AnnouncementStyle {
  const id = variant === 'error' || variant === 'critical' ? 'urgent' : variant
  return ANNOUNCEMENT_STYLES.find((style) => style.id === id) ?? INFO
}
