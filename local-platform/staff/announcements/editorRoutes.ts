/*
 * Lets staff list, write and delete announcements, with a note for the audit log on each change.
 * Creating and updating share `readAnnouncement`, which lays the sent fields over `BLANK` or the
 * stored announcement and checks the result before anything is saved. `showToStaff` adds whether
 * an announcement is live right now. Times are kept as ISO strings in UTC, so they can be compared
 * as plain text.
 */
import { choiceOf, cutText } from '@protocol/fields'
import { ANNOUNCEMENT_LENGTHS, ANNOUNCEMENT_VARIANTS, type StaffAnnouncement } from '@protocol/staff'
import type { Fields } from '../../ground/http/fields'
import { badRequest, notFound } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { StaffCall, StaffRoutes } from '../guard/staffRoutes'
import { type Announcement, ANNOUNCEMENTS, showAnnouncement } from './announcementsFamily'

/**
 * The empty message fails the check in `readAnnouncement`, so a new announcement must bring its
 * own. It is published at once unless the request says otherwise.
 */
const BLANK: Announcement = {
  message: '',
  linkUrl: null,
  linkLabel: null,
  variant: 'info',
  dismissible: true,
  isActive: true,
  startsAt: null,
  expiresAt: null,
}

/**
 * An empty field removes the link. The scheme is tested as well because `URL.canParse` also
 * accepts addresses such as "mailto:" ones. One that is too long is refused, not cut, as a cut
 * address would lead elsewhere.
 */
function readLink(typed: string): string | null {
  if (!typed) return null
  if (/^https?:\/\//i.test(typed) && URL.canParse(typed) && typed.length <= ANNOUNCEMENT_LENGTHS.linkUrl)
    return typed
  throw badRequest('Enter a web address that begins with https://')
}

/**
 * An empty field means no limit on that side. Other times are converted to UTC, so 10:00+02:00 is
 * stored as 08:00:00.000Z, and the text comparisons below rely on this one format.
 */
function readTime(sent: string): string | null {
  if (!sent) return null
  if (Number.isNaN(Date.parse(sent))) throw badRequest('This date cannot be read.')
  return new Date(sent).toISOString()
}

/** The announcement with the fields that a request names laid over it. */
function readAnnouncement(body: Fields, before: Announcement): Announcement {
  // A field missing from the request keeps its old value, while one sent empty goes through its
  // reader and may be cleared. The two flags ignore the text passed in and are read with
  // `body.flag`.
  const read = <Field extends keyof Announcement>(
    field: Field,
    valueOf: (sent: string) => Announcement[Field],
  ) => (field in body.all ? valueOf(body.text(field).trim()) : before[field])
  const after = {
    message: read('message', (sent) => cutText(sent, ANNOUNCEMENT_LENGTHS.message)),
    linkUrl: read('linkUrl', readLink),
    linkLabel: read('linkLabel', (sent) => cutText(sent, ANNOUNCEMENT_LENGTHS.linkLabel) || null),
    variant: read('variant', (sent) => choiceOf(sent, ANNOUNCEMENT_VARIANTS, 'info')),
    dismissible: read('dismissible', () => body.flag('dismissible')),
    isActive: read('isActive', () => body.flag('isActive')),
    startsAt: read('startsAt', readTime),
    expiresAt: read('expiresAt', readTime),
  }
  if (!after.message) throw badRequest('Write the message first.')
  // Looks at the merged times, so a request that sends only a new end is still held against the
  // stored start. Equal times are refused too.
  if (after.startsAt && after.expiresAt && after.expiresAt <= after.startsAt)
    throw badRequest('The end must come after the start.')
  return after
}

function showToStaff(announcement: Stored<Announcement>, now: string): StaffAnnouncement {
  const { isActive, startsAt, expiresAt } = announcement
  // The start is included and the end is not: from 08:00 to 09:00, it is live at exactly 08:00 and
  // no longer at exactly 09:00.
  const is_live = isActive && (!startsAt || startsAt <= now) && (!expiresAt || expiresAt > now)
  return { ...showAnnouncement(announcement), audience: 'all', is_active: isActive, is_live }
}

const about = ({ message }: Announcement, summary: string) => ({
  entityType: 'announcement',
  entityLabel: cutText(message, 60),
  summary,
})

/** Writing the News Bar. */
export function announcementEditorRoutes(routes: StaffRoutes, { records, clock }: Platform) {
  const announcements = records.of(ANNOUNCEMENTS)
  const show = (announcement: Stored<Announcement>) => showToStaff(announcement, clock.isoNow())

  function need({ param }: StaffCall) {
    const announcement = announcements.get(param('id'))
    if (!announcement) throw notFound('This announcement does not exist.')
    return announcement
  }

  routes.read('/announcements', () => ({
    announcements: announcements.list({}, { descending: true }).map(show),
  }))

  routes.change('POST', '/announcements', { action: 'platform.announcement.create' }, ({ body }) => {
    const made = announcements.create(readAnnouncement(body, BLANK))
    return { data: show(made), audit: about(made, made.isActive ? 'Published' : 'Saved as a draft') }
  })

  routes.change('PUT', '/announcements/:id', { action: 'platform.announcement.update' }, (call) => {
    const before = need(call)
    // Reading throws on bad input before the update runs, so a refused request leaves the stored
    // announcement as it was.
    const after = announcements.update(before.id, readAnnouncement(call.body, before))
    // Used only if `isActive` has changed. A request that both rewrites the message and switches
    // it off is logged as "Taken down", not as "Edited".
    const switched = after.isActive ? 'Published' : 'Taken down'
    return {
      data: show(after),
      audit: about(after, after.isActive === before.isActive ? 'Edited' : switched),
    }
  })

  routes.change('DELETE', '/announcements/:id', { action: 'platform.announcement.delete' }, (call) => {
    // Fetched before the removal, because the audit note still needs its message.
    const announcement = need(call)
    announcements.remove(announcement.id)
    return { audit: about(announcement, 'Deleted') }
  })
}
