interface ConnectionStatus {
  /** The page that stands in for the service, where the platform runs without the real one. */
  standInUrl?: string
}

interface LinkStatus extends ConnectionStatus {
  /**
   * Nothing is sent over this link: it would carry news of patients, and nobody knows who made it.
   * Somebody of the clinic can resume it.
   */
  isPaused?: boolean
}

interface GoogleCalendarLink {
  connected?: boolean
  /** The server has credentials for Google. */
  configured?: boolean
  /** The consent has expired or was withdrawn. */
  needsReauth?: boolean
  lastError?: string
  calendarId?: string
  accountEmail?: string
}

export interface CalendarConnectionStatus extends ConnectionStatus {
  success?: boolean
  providers?: { google?: GoogleCalendarLink }
}

export interface GoogleCalendar {
  id: string
  summary?: string
  primary?: boolean
}

export const CALENDAR_RECONSENT_REQUIRED = 'CALENDAR_RECONSENT_REQUIRED'
/** The `source` of the message by which the consent popup tells its outcome. */
export const CALENDAR_MESSAGE_SOURCE = 'halvo-calendar-oauth'

export const GO_HIGH_LEVEL_TOKEN_PREFIX = 'pit-'

export interface GoHighLevelStatus extends LinkStatus {
  connected?: boolean
  locationId?: string
  locationName?: string
  /** The stored token no longer works. */
  needsReconnect?: boolean
  /** The link is saved, and could not be checked just now. */
  checkFailed?: boolean
}

export const QUENTA_TOKEN_PREFIX = 'qnt_pat_'
export const QUENTA_SYNC_CATEGORIES = ['recordings', 'leads', 'registrations', 'scheduledMeetings'] as const
export type QuentaSyncCategory = (typeof QUENTA_SYNC_CATEGORIES)[number]
/** A category that is missing is on. */
export type QuentaSyncSettings = Partial<Record<QuentaSyncCategory, boolean>>

export interface QuentaStatus extends LinkStatus {
  connected?: boolean
  baseUrl?: string
  tokenName?: string
  /** `state` is "ok", "token-rejected", "missing-access" or another problem. */
  health?: { state?: string; detail?: string; checkedAt?: string }
  syncSettings?: QuentaSyncSettings
  needsAttention?: boolean
}

/** The states of a delivery that is not over yet. */
export const QUENTA_PENDING_STATES: readonly string[] = ['queued', 'waiting', 'held', 'retrying']

export interface QuentaDelivery {
  id: string
  eventType: string
  title?: string
  createdAt: string
  state: string
  steps: readonly { kind: string; ok: boolean }[]
  detail?: string
  nextAttemptAt?: string
  canRetry: boolean
}

export interface ZapierStatus extends ConnectionStatus {
  connected?: boolean
  connectionsCount?: number
  subscriptionsCount?: number
}
