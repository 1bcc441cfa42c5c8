/*
 * Holds the fixed wording for webhook events, a sample payload and two checks on a webhook's
 * settings. The event table is keyed by the protocol's event ids, and the checks are plain
 * functions without state. Texts wrapped in `text` are returned or stored as they are, and it's up
 * to the caller to translate them when showing them.
 */
import { type OutboundWebhook, REGISTRANT_EVENT_IDS, type WebhookEventId } from '@protocol/webhooks'
import { text } from '@/lib/language/translate'
import { isWebUrl, parseUrl } from '@/lib/links/parseUrl'

interface WebhookEvent {
  /** Shown as it is, in every language. */
  name: string
  /**
   * Wrapped in `text` in the table below, unlike the name, because this part is meant to be
   * translated.
   */
  description: string
  /**
   * Left out for events without a mark, so a reader of the table must expect undefined.
   */
  badge?: 'UPDATED' | 'NEW'
}

/**
 * The Record type demands an entry for each `WebhookEventId`: adding an id to the protocol fails
 * the type check until it is described here. An id outside the protocol is refused in the same
 * way.
 */
export const WEBHOOK_EVENTS: Readonly<Record<WebhookEventId, WebhookEvent>> = {
  'meeting.scheduled': { name: 'Meeting Scheduled', description: text('When a meeting is scheduled') },
  'webinar.scheduled': { name: 'Webinar Scheduled', description: text('When a webinar is scheduled') },
  'room.created': { name: 'Room Created', description: text('When a new room is created') },
  'room.started': { name: 'Room Started', description: text('When a room session starts') },
  'room.ended': { name: 'Room Ended', description: text('When a room session ends') },
  'participant.joined': { name: 'Participant Joined', description: text('When someone joins a room') },
  'participant.left': { name: 'Participant Left', description: text('When someone leaves a room') },
  'recording.started': { name: 'Recording Started', description: text('When recording begins') },
  'recording.completed': { name: 'Recording Completed', description: text('When recording is ready') },
  'meeting.registrant.created': {
    name: 'Meeting Registrant Created',
    description: text('Production-compatible meeting registrant webhook'),
  },
  'webinar.registrant.created': {
    name: 'Webinar Registrant Created',
    description: text('Production-compatible webinar registrant webhook'),
  },
  'attendance.recorded': {
    name: 'Attendance Recorded',
    description: text('When attendee lifecycle state is recorded'),
  },
  'replay.viewed': { name: 'Replay Viewed', description: text('When an attendee accesses event replay') },
  'engagement.updated': {
    name: 'Engagement Updated',
    description: text('When attendee engagement metrics change'),
  },
  'registration.created': {
    name: 'Registration Created',
    description: text(
      'When someone registers. Now includes id, join_link, external_id and the webinar block',
    ),
    badge: text('UPDATED'),
  },
  'registration.approved': {
    name: 'Registration Approved',
    description: text('When the host approves a registrant. Includes join_link and external_id'),
    badge: text('NEW'),
  },
}

/**
 * Shows the envelope of a delivery: the event's id, an ISO timestamp in UTC and a `data` object.
 * The values are samples, and the meeting id is cut short with an ellipsis.
 */
export const WEBHOOK_PAYLOAD_EXAMPLE = {
  event: 'room.started',
  timestamp: '2026-01-15T17:00:00.000Z',
  data: { room_id: 'abc123', meeting_id: '65a4f0c2…', started_by: 'userId' },
}

/** What is wrong with an endpoint's address, in words; empty when nothing is. */
export function validateWebhookUrl(typed: string): string {
  // Spaces alone count as nothing typed, so they get this message and not the one for an invalid
  // URL.
  if (!typed.trim()) return text('Endpoint URL is required.')
  const url = parseUrl(typed.trim())
  if (!url) return text('Enter a valid URL, including the https:// scheme.')
  // An address can parse and still be refused here for its scheme. The checks run from missing to
  // malformed to wrong scheme, so the person typing sees the first problem alone.
  return isWebUrl(url) ? '' : text('Webhook URLs must use http:// or https://.')
}

/**
 * Whether a webhook is told of registrations, but not of their approval. It would then miss the
 * links of people who are approved later.
 */
export const needsRegistrationApprovedEvent = ({ events }: Pick<OutboundWebhook, 'events'>): boolean =>
  events.some((id) => REGISTRANT_EVENT_IDS.includes(id)) && !events.includes('registration.approved')
