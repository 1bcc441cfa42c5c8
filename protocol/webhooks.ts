/** The events that a webhook can subscribe to, in the order in which they are offered. */
export const WEBHOOK_EVENT_IDS = [
  'meeting.scheduled',
  'webinar.scheduled',
  'room.created',
  'room.started',
  'room.ended',
  'participant.joined',
  'participant.left',
  'recording.started',
  'recording.completed',
  'meeting.registrant.created',
  'webinar.registrant.created',
  'attendance.recorded',
  'replay.viewed',
  'engagement.updated',
  'registration.created',
  'registration.approved',
] as const

export type WebhookEventId = (typeof WEBHOOK_EVENT_IDS)[number]

export const REGISTRANT_EVENT_IDS: readonly WebhookEventId[] = [
  'registration.created',
  'meeting.registrant.created',
  'webinar.registrant.created',
]

export interface OutboundWebhook {
  id: string
  url: string
  events: readonly WebhookEventId[]
  enabled: boolean
  /** Only in the answer that issues it. */
  secret?: string
  secret_masked: string
  consecutive_failures: number
  /** A clinic's "unconfirmed" one hears nothing until somebody who may manage it switches it on. */
  disabled_reason: 'reconnect_required' | 'unconfirmed' | null
}

/** A webinar as deliveries and intake answers name it. */
export interface WebinarBlock {
  id: string
  title: string
  starts_at: string | null
  timezone: string
}

export interface IntakeWebinar extends WebinarBlock {
  approval_required: boolean
  ended: boolean
}

/** A person as deliveries and intake answers name them. */
export interface RegistrantBlock {
  id: string
  name: string
  firstName: string
  lastName: string
  email: string
  phone: string
  status: string
  approval_status: string
  customFields: Record<string, string>
  custom_fields: Record<string, string>
  /** Null until the person has a seat. */
  join_link: string | null
  external_id: string | null
}

/**
 * A webhook that gets the answers of a clinic's form, although nobody is known who is responsible
 * for it. It is paused until somebody resumes it.
 */
export interface PausedFormWebhook {
  id: string
  url: string
}

export interface InboundRegistrationWebhook {
  id: string
  /** Missing when the webinar was deleted. */
  webinar?: IntakeWebinar
  url: string
  /** Only in the answer that issues it. */
  secret?: string
  secret_masked: string
  enabled: boolean
  request_count: number
}

export interface InboundRegistrationAnswer {
  status: 'registered' | 'pending_approval' | 'waitlisted' | 'already_registered' | 'error'
  message?: string
  error?: string
  registrant?: RegistrantBlock
  webinar?: WebinarBlock
}

export interface InboundTestResult {
  http_status: number
  response: InboundRegistrationAnswer
}

/** The example in the interface. The test of an inbound webhook also registers this person. */
export const INBOUND_SAMPLE_REQUEST = {
  firstName: 'Jane',
  lastName: 'Doe',
  email: 'jane.doe@example.com',
  phone: '+15555550123',
  external_id: '{{contact.id}}',
} as const

export interface ApiKey {
  id: string
  name: string
  /** Its first characters, by which people tell it from others. */
  prefix: string
  createdAt: string
  /** False if the person who made it may no longer manage the workspace's integrations. */
  isWorking: boolean
  /** Only in the answer that issues it. */
  key?: string
}
