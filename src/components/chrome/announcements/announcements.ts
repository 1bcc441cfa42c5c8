import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'

/** News that the platform's staff shows to everyone who is signed in. */
export interface PlatformAnnouncement {
  id: string
  message: string
  link_url?: string | null
  link_label?: string | null
  variant?: string | null
  /** False: it can only be hidden until the page is loaded again. */
  dismissible?: boolean | null
  starts_at?: string | null
  expires_at?: string | null
}

/** Announcement id → signature of the announcement as it was when the user closed it. */
export type ClosedAnnouncements = Readonly<Record<string, string>>

const DISMISSED_KEY = 'halvo:dismissed-announcements'

/** What a reader would notice: a changed announcement has another signature and so shows again. */
const signatureOf = ({ message, link_url, link_label, variant }: PlatformAnnouncement): string =>
  JSON.stringify([message, link_url ?? '', link_label ?? '', variant ?? ''])

export const withClosed = (
  closed: ClosedAnnouncements,
  announcement: PlatformAnnouncement,
): ClosedAnnouncements => ({ ...closed, [announcement.id]: signatureOf(announcement) })

export const isClosed = (closed: ClosedAnnouncements, announcement: PlatformAnnouncement): boolean =>
  Object.hasOwn(closed, announcement.id) && closed[announcement.id] === signatureOf(announcement)

/** Whether an announcement's time has come and not yet gone; at the moment of its end it is gone. */
export function isInItsTime({ starts_at, expires_at }: PlatformAnnouncement, nowMs: number): boolean {
  const startsAtMs = starts_at ? Date.parse(starts_at) : Number.NaN
  const expiresAtMs = expires_at ? Date.parse(expires_at) : Number.NaN
  return !(startsAtMs > nowMs) && !(expiresAtMs <= nowMs)
}

export const readDismissed = (): ClosedAnnouncements =>
  readStoredRecord('localStorage', DISMISSED_KEY) as ClosedAnnouncements

export const storeDismissed = (dismissed: ClosedAnnouncements): void => {
  writeStorageItem('localStorage', DISMISSED_KEY, JSON.stringify(dismissed))
}
