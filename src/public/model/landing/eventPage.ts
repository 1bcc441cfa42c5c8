/*
 * Builds the record that a landing page draws from a webinar alone, and finds the session that an
 * existing event page points to. The webinar's state and join paths come from `readWebinarFacts`.
 * Texts, images and seat numbers are then gathered from the webinar, its landing page settings and
 * its attendee settings, with defaults for texts such as the headline and the button.
 */
import { firstField, firstText, recordOf, textOf } from '@protocol/fields'
import { type EventLike, fieldsOf } from '../eventFields'
import { isLiveStreamType } from '../page/sessionNoun'
import { brandColorFields, type LandingEvent, readWebinarFacts } from './landingEvent'

/**
 * Order matters: the first field with a text wins, so a linked meeting comes before a room, and a
 * room before a webinar.
 */
const LINK_FIELDS = [
  'linked_meeting_id',
  'linkedMeetingId',
  'meeting_id',
  'meetingId',
  'room_id',
  'roomId',
  'webinar_id',
  'webinarId',
  'scheduled_meeting_id',
  'scheduledMeetingId',
]

/** The session or room that an event page names; empty when it names none. */
export const linkedSessionId = (record: EventLike): string => firstText(fieldsOf(record), ...LINK_FIELDS)

/** The event page of a webinar that has none of its own. */
export function webinarToEventPage(record: EventLike): LandingEvent | null {
  if (!record) return null
  const webinar = fieldsOf(record)
  const facts = readWebinarFacts(webinar)
  const page = recordOf(firstField(webinar, 'event_landing_page_settings', 'eventLandingPageSettings'))
  const attendees = recordOf(firstField(webinar, 'attendee_settings', 'attendeeSettings'))
  // Each `recordOf` lets the next level be read even if the one before it is absent. No default
  // color follows here, unlike in `webinarToLandingEvent`.
  const colors = recordOf(recordOf(recordOf(webinar.registration_page_branding).resolved_brand_kit).colors)
  const id = firstText(webinar, '_id', 'id')
  // A webinar without a room is addressed by its own id, so `room_id` and `meeting_id` are filled
  // whenever there is an id.
  const roomId = firstText(webinar, 'room_id', 'roomId') || id
  const title = firstText(webinar, 'title', 'internal_name', 'roomName') || 'Webinar'
  const layout = firstText(webinar, 'layout_type', 'layoutType') || 'editorial_event'
  const isLiveStream = isLiveStreamType(facts.session_type)
  // The facts are spread first so that the fields below can replace theirs: `status` gains a
  // default, and `require_passcode` also becomes true for a webinar with `requirePassword`.
  return {
    ...facts,
    id,
    registration_target_id: id,
    linked_meeting_id: id,
    webinar_id: id,
    meeting_id: roomId,
    room_id: roomId,
    name: title,
    title,
    status: facts.status ?? 'scheduled',
    type: (isLiveStream ? facts.session_type : facts.session_noun) ?? 'webinar',
    layout_type: layout,
    ...brandColorFields(textOf(colors.primary), textOf(colors.accent), { preferred_layout_type: layout }),
    hero_headline:
      firstText(page, 'hero_headline', 'heroHeadline') || firstText(webinar, 'title') || 'Register Now',
    hero_subheadline: firstText(page, 'hero_subheadline', 'heroSubheadline') || facts.description,
    hero_image_url:
      firstText(webinar, 'registration_hero_image_url', 'registrationHeroImageUrl') ||
      firstText(page, 'hero_image_url', 'heroImageUrl'),
    logo_url: firstText(page, 'logo_url', 'logoUrl'),
    cta_text: firstText(page, 'cta_text', 'ctaText') || 'Register Now',
    form_title: firstText(page, 'form_title', 'formTitle') || 'Save Your Spot',
    capacity_total:
      firstField(webinar, 'capacity_limit', 'capacityLimit') ??
      firstField(attendees, 'capacity_limit', 'capacityLimit') ??
      null,
    capacity_remaining: firstField(webinar, 'capacity_remaining', 'capacityRemaining') ?? null,
    show_countdown: firstField(page, 'show_countdown', 'showCountdown') ?? true,
    show_limited_seats: firstField(attendees, 'show_limited_seats', 'showLimitedSeats') ?? false,
    seats_threshold_warning: firstField(attendees, 'seats_threshold_warning', 'seatsThresholdWarning') ?? 10,
    evergreen_cta_type: 'watch_now',
    require_passcode: facts.require_passcode || webinar.requirePassword === true,
    custom_registration_fields: firstField(webinar, 'registration_fields', 'registrationFields') ?? null,
  }
}
