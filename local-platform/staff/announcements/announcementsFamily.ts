import { recordKind, type Stored } from '../../ground/storage/records'
import type { Family } from '../../platform'

export interface Announcement {
  message: string
  linkUrl: string | null
  linkLabel: string | null
  /** The name of its colors. Pages show unknown ones as "info". */
  variant: string
  dismissible: boolean
  isActive: boolean
  startsAt: string | null
  expiresAt: string | null
}

export const ANNOUNCEMENTS = recordKind<Announcement>('announcement', ['isActive'])

/** An announcement as the bar gets it. */
export const showAnnouncement = (one: Stored<Announcement>) => ({
  id: one.id,
  message: one.message,
  link_url: one.linkUrl,
  link_label: one.linkLabel,
  variant: one.variant,
  dismissible: one.dismissible,
  starts_at: one.startsAt,
  expires_at: one.expiresAt,
})

/** Messages of the platform's staff to everybody who is signed in. */
export const announcementsFamily: Family = {
  routes(api, { callers, records, clock }) {
    // Includes future announcements. Pages show these when their time comes.
    api.get('/platform-announcements/active', (request) => {
      callers.need(request)
      return records
        .of(ANNOUNCEMENTS)
        .list({ isActive: true })
        .filter(({ expiresAt }) => expiresAt === null || Date.parse(expiresAt) > clock.now())
        .map(showAnnouncement)
    })
  },
  seed({ records }, { isForChecks }) {
    if (!isForChecks) return
    records.of(ANNOUNCEMENTS).create({
      message: 'Welcome to the checks workspace. Everything here may be changed.',
      linkUrl: null,
      linkLabel: null,
      variant: 'info',
      dismissible: true,
      isActive: true,
      startsAt: null,
      expiresAt: null,
    })
  },
}
