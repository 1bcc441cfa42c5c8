import { firstText, listOf, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { normalizeTimeZone } from '@/lib/time/timeZones'
import { isEventEnded, isEventLive } from '../event-state/eventQuestions'
import { nextRecurringOccurrence } from '../event-state/nextRecurringOccurrence'
import { readEventStart } from '../event-state/readEventStart'
import { type EventFields, type EventLike, fieldsOf, firstFilledField } from '../eventFields'
import { isOpenAccessWebinar } from '../join/isOpenAccessWebinar'
import { isWaitingRoomEnabled, liveViewerPath, waitingRoomPath } from '../join/joinPaths'
import { DEFAULT_BRAND_ACCENT, DEFAULT_BRAND_PRIMARY } from '../page/landingTemplate'
import { registrationEmailsEnabled } from '../page/registrationEmails'

/** What the templates and the form draw. An event page brings more fields; `readLandingContent` reads those. */
export interface LandingEvent extends EventFields {
  id?: string
  /** The session that a registration is filed under. */
  registration_target_id?: string
  title?: string
  /** The agency under whose name the event runs; empty for none. */
  brand_name?: string
  date_time_start?: string
  /** How often a series takes place. */
  repeats?: string
  /** The last day of a series that has one, as "2027-01-07". */
  repeats_until?: string
  open_access?: boolean
  require_passcode?: boolean
  no_seat_left?: boolean
  waitlist_enabled?: boolean
  waiting_room_enabled?: boolean
  sms_reminders_offered?: boolean
  registration_emails_enabled?: boolean | null
  /** When the page asked for this record, by `performance.now()`. */
  registration_settings_revision?: number
}

/** How often a series takes place; empty if the next date is the last. */
function readRhythm(webinar: EventFields): string {
  const next = nextRecurringOccurrence(webinar)
  if (!next || next.exhausted) return ''
  const following = nextRecurringOccurrence(webinar, next.end)
  return following?.exhausted ? '' : firstText(webinar, 'frequency') || 'weekly'
}

/** A webinar's state and the ways to join it, for its own page and for an event page of it. */
export function readWebinarFacts(webinar: EventFields) {
  const seatsLeft = numberOrNull(firstFilledField(webinar, 'capacity_remaining', 'capacityRemaining'))
  const isEnded = isEventEnded(webinar)
  return {
    status: webinar.status,
    current_status: firstFilledField(webinar, 'current_status', 'currentStatus'),
    // A series that goes on holds the end of its last meeting here.
    ended_at: isEnded ? firstFilledField(webinar, 'ended_at', 'endedAt') : null,
    is_live: isEventLive(webinar),
    is_ended: isEnded,
    date_time_start: readEventStart(webinar),
    repeats: readRhythm(webinar),
    repeats_until: firstText(webinar, 'recurrenceEndDate'),
    timezone: normalizeTimeZone(webinar.timezone, 'UTC'),
    duration_minutes: webinar.duration_minutes,
    description: textOf(webinar.description),
    brand_name: firstText(webinar, 'brand_name') || undefined,
    format: 'live',
    session_type: firstText(webinar, 'session_type', 'sessionType') || null,
    session_noun: firstText(webinar, 'session_noun') || null,
    registration_state: webinar.registration_state,
    registration_opens_at: firstFilledField(webinar, 'registration_opens_at', 'registrationOpensAt'),
    registration_closes_at: firstFilledField(webinar, 'registration_closes_at', 'registrationClosesAt'),
    registration_emails_enabled: registrationEmailsEnabled(webinar),
    sms_reminders_offered: webinar.sms_reminders_offered === true,
    approval_mode: firstText(webinar, 'approval_mode', 'registrationApprovalMode') || 'auto',
    require_passcode: Boolean(firstFilledField(webinar, 'require_passcode', 'requirePasscode')),
    no_seat_left: seatsLeft !== null && seatsLeft <= 0,
    waitlist_enabled: Boolean(
      firstFilledField(webinar, 'waitlist_enabled', 'enable_waitlist', 'waitlistEnabled'),
    ),
    replay_status: firstText(webinar, 'replay_status', 'replayStatus') || 'unavailable',
    replay_access: firstText(webinar, 'replay_access', 'replayAccess'),
    replay_share_token: firstText(webinar, 'replay_share_token', 'replayShareToken'),
    replay_signup: typeof webinar.replay_signup === 'boolean' ? webinar.replay_signup : undefined,
    replay_available_until: webinar.replay_available_until ?? null,
    meeting_link: firstText(webinar, 'meeting_link', 'meetingLink'),
    waiting_room_enabled: isWaitingRoomEnabled(webinar),
    waiting_room_url: waitingRoomPath(webinar),
    live_join_url: liveViewerPath(webinar),
  }
}

/** Two colors under all the names that readers of a page's record use. */
export const brandColorFields = (primary: string, accent: string, settings: EventFields = {}) => ({
  brand_primary_color: primary,
  primary_color: primary,
  brand_accent_color: accent,
  accent_color: accent,
  settings: {
    ...settings,
    brand_primary_color: primary,
    primaryColor: primary,
    brand_accent_color: accent,
    accentColor: accent,
  },
})

/** The page's own branding comes first, then its brand kit. */
function readLook(webinar: EventFields, branding: EventFields, kit: EventFields) {
  const colors = recordOf(kit.colors)
  const [background] = listOf(kit.backgrounds)
  const hero =
    firstText(branding, 'hero_background_url') ||
    textOf(background) ||
    textOf(recordOf(background).url) ||
    firstText(webinar, 'registration_hero_image_url', 'registrationHeroImage')
  return {
    logo_url: firstText(branding, 'logo_url') || textOf(recordOf(kit.logos).main_logo_url),
    hero_image_url: hero,
    hero_background_url: hero,
    ...brandColorFields(
      firstText(branding, 'custom_primary_color') || textOf(colors.primary) || DEFAULT_BRAND_PRIMARY,
      firstText(branding, 'custom_accent_color') || textOf(colors.accent) || DEFAULT_BRAND_ACCENT,
    ),
  }
}

/** A public webinar as its landing page draws it. */
export function webinarToLandingEvent(
  record: EventLike,
  branding: EventLike = {},
  brandKit: EventLike = null,
): LandingEvent {
  const webinar = fieldsOf(record)
  const page = recordOf(webinar.event_landing_page_settings)
  const [title, host] = [firstText(webinar, 'title'), firstText(webinar, 'host_name')]
  return {
    ...readWebinarFacts(webinar),
    ...readLook(webinar, fieldsOf(branding), fieldsOf(brandKit)),
    id: firstText(webinar, 'id'),
    registration_target_id: firstText(webinar, 'id', '_id'),
    registration_settings_revision: numberOrNull(webinar.registration_settings_revision) ?? undefined,
    room_id: firstText(webinar, 'room_id', 'roomId'),
    layout_type: webinar.layout_type,
    open_access: webinar.session_type === 'webinar' && isOpenAccessWebinar(webinar),
    custom_registration_fields: listOf(recordOf(webinar.webinar_settings).custom_registration_fields),
    title,
    name: title,
    hero_headline: title,
    // Some templates show no other text.
    hero_subheadline: textOf(webinar.description),
    cta_text: firstText(webinar, 'cta_text', 'ctaText') || firstText(page, 'cta_text'),
    form_title:
      [webinar, recordOf(webinar.registration_page_content), page]
        .map((block) => firstText(block, 'form_title'))
        .find(Boolean) ?? 'Save your spot',
    show_countdown: true,
    host_name: host,
    organizer_name: host,
    speakers: host ? [{ name: host, title: firstText(webinar, 'host_title') || 'Host' }] : [],
  }
}
