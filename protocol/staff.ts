/*
 * Describes the data that a staff console exchanges: accounts and their figures, help requests,
 * tickets, announcements, audit entries and the events of a support chat. Nearly all of it is
 * types that are gone at run time; what remains are two lists of allowed values and the length
 * limits. Each list is also the source of its union type, so a value added to the list widens the
 * type with it. Ticket types build on those of './support', so a change there reaches this side
 * too. Nothing here checks incoming data.
 */
import type { SupportTicket, TicketStatus } from './support'

/** What the staff console and the platform say to each other below `/admin/platform`. */

export interface PlatformAdminRole {
  role?: string
  canWrite?: boolean
  canViewAccounts?: boolean
}

/**
 * Each name is optional by itself, so both `{}` and `{ today: 0 }` fit. A plain truthiness test
 * would mix up a missing figure with a real 0.
 */
type Figures<Name extends string> = Partial<Record<Name, number>>

/** A figure that the platform cannot know is missing, never 0. */
export interface PlatformAdminStats {
  /**
   * The whole group can be missing too, so a read passes two optional steps, as in
   * `stats.users?.total`.
   */
  users?: Figures<'total' | 'activeWeek' | 'activeToday' | 'disabled' | 'paused' | 'admins'>
  studio?: Figures<'liveRooms' | 'rooms' | 'failedRecordings' | 'scheduledSessions' | 'recordings' | 'leads'>
  integrations?: Figures<'connected'>
  affiliates?: Figures<'active' | 'total' | 'conversions'>
  tokens?: Figures<'today' | 'todayTransactions' | 'month'>
  dataQuality?: Figures<
    'syntheticUsersExcluded' | 'syntheticMeetingsExcluded' | 'syntheticRecordingsExcluded'
  >
}

export type UserFilter = 'all' | 'active' | 'paused' | 'disabled' | 'staff' | 'partners'
export type UserSort = 'created_at' | 'last_active' | 'email' | 'full_name' | 'status'
export type AccessMode = 'disable' | 'pause' | 'enable'

export interface PlatformAdminUserRow {
  id: string
  name: string
  email: string
  status: string
  isDisabled: boolean
  /** Empty for a customer. */
  adminRole: string
  tags: readonly string[]
  lastLogin: string | null
}

export type UserProfileFields = Record<'name' | 'email' | 'username' | 'phone' | 'companyName', string>

/**
 * `name` and `email` come from both parents. That compiles only while both declare them with
 * identical types.
 */
export interface PlatformAdminUser extends PlatformAdminUserRow, UserProfileFields {
  isAdmin: boolean
  /**
   * Commission that they have earned but that wasn't paid yet. It is lost when the account is
   * deleted.
   */
  owedCommissionCents?: number
  /**
   * The object itself is required but may be empty. The token balance is joined on by intersection
   * because `Figures` can hold numbers only, not a nested group.
   */
  counts: Figures<'rooms' | 'liveRooms' | 'scheduledSessions' | 'recordings' | 'leads' | 'integrations'> & {
    tokenBalance?: Figures<'availableBalance' | 'totalEarned'>
  }
}

export interface PlatformAdminSession {
  id: string
  method: string
  ip: string
  user_agent: string
  /**
   * This and `updated_at` can both be missing; `created_at` is the time that each session has.
   */
  last_seen_at?: string
  updated_at?: string
  created_at: string
  expires_at: string
}

export interface StaffNote {
  id: string
  note: string
  author?: { name: string; email: string }
  createdAt: string
}

export interface FeatureUsage {
  feature: string
  daily_count: number
  monthly_count: number
  /** How many records the counts were added up from. */
  events: number
}

export interface PlatformAdminUserDetail {
  user?: PlatformAdminUser
  notes?: readonly StaffNote[]
  loginHistory?: readonly Record<'id' | 'method' | 'loginAt' | 'ipAddress' | 'userAgent', string>[]
  recentTokenActivity?: readonly {
    id: string
    actionType: string
    status?: string
    createdAt: string
    tokensAmount?: number
  }[]
  activeSessions?: readonly PlatformAdminSession[]
  featureUsage?: readonly FeatureUsage[]
}

/**
 * Without `as const` the type below would widen to plain `string`.
 */
export const MFA_HELP_STATUSES = ['open', 'resolved', 'dismissed'] as const
export type MfaHelpStatus = (typeof MFA_HELP_STATUSES)[number]

export interface MfaHelpRequest {
  id: string
  email: string
  phones: readonly string[]
  requestedAt: string
  hasAccount: boolean
  /** Staff or an agency have closed the account: nobody can sign in to it. */
  isClosed?: boolean
  methods: readonly string[]
  status: MfaHelpStatus
  resolvedAt?: string
  /** The person holds a recovery code, with which they replace the phone once staff agree. */
  isRecovery?: boolean
  /**
   * The person has typed this phone number, but the account's codes go to another one, or to none.
   */
  isPhoneUnknown?: boolean
}

/**
 * The last two are filters and never the status of a ticket, so a filter can't be assigned to a
 * ticket's `status` unchecked.
 */
export type TicketFilter = TicketStatus | 'active' | 'all'
export const LONGEST_STAFF_NOTE = 2000

export interface StaffTicket extends SupportTicket {
  /**
   * A `StaffTicket` also fits wherever a `SupportTicket` is expected, so the compiler won't object
   * if these notes travel along to the requester. Strip them explicitly.
   */
  adminNotes: readonly Record<'id' | 'note' | 'authorName' | 'createdAt', string>[]
}

export interface SupportTicketPage {
  items: readonly StaffTicket[]
  total: number
  counts?: Figures<TicketFilter>
}

export const ANNOUNCEMENT_VARIANTS = ['info', 'success', 'warning', 'urgent', 'promo'] as const
export type AnnouncementVariant = (typeof ANNOUNCEMENT_VARIANTS)[number]
export const ANNOUNCEMENT_LENGTHS = { message: 500, linkLabel: 60, linkUrl: 2048 } as const

export interface AnnouncementFields {
  message: string
  link_url: string | null
  link_label: string | null
  /**
   * Plain text here, so compare it with `ANNOUNCEMENT_VARIANTS` before treating it as an
   * `AnnouncementVariant`.
   */
  variant: string
  audience: string
  starts_at: string | null
  expires_at: string | null
  dismissible: boolean
  is_active: boolean
}

export interface StaffAnnouncement extends AnnouncementFields {
  id: string
  is_live: boolean
}

/** Which kinds of change the audit log can hold. */
export type AuditAction =
  | 'platform.user.create'
  | 'platform.user.note.create'
  | 'platform.user.note.delete'
  | 'platform.user.profile.update'
  | 'platform.user.access.update'
  | 'platform.user.password.reset'
  | 'platform.user.force_logout'
  | 'platform.user.impersonate.start'
  | 'platform.user.impersonate.end'
  | 'platform.user.delete'
  | 'platform.user.mfa.clear'
  | 'platform.user.mfa.recover'
  | 'platform.user.mfa.dismiss'
  | 'platform.recording.share'
  | 'platform.ticket.update'
  | 'platform.announcement.create'
  | 'platform.announcement.update'
  | 'platform.announcement.delete'
  | 'platform.affiliate.update'
  | 'platform.affiliate.clawback'
  | 'platform.affiliate.assign'
  | 'platform.payout.review'
  | 'platform.payout.complete'
  | 'platform.rewards.withdrawal.approve'
  | 'platform.rewards.withdrawal.reject'
  | 'platform.rewards.adjust'
  | 'platform.rewards.price.sync'
  | 'platform.alert.update'

export interface AuditLogEntry {
  id: string
  createdAt: string
  actor: { name: string; email: string } | null
  ip: string
  /**
   * Not narrowed to `AuditAction`, so code that picks a label by action needs a fallback for
   * unknown text.
   */
  action: string
  entityType: string
  entityLabel: string
  summary: string
}

export interface SupportChatToolCall {
  id: string
  name: string
  input: object
  output?: unknown
  status: 'running' | 'completed' | 'error'
}

export interface SupportChatMessage {
  id: string
  role: 'user' | 'assistant'
  /** Markdown when it is Pellix's. */
  content: string
  toolCalls?: readonly SupportChatToolCall[]
}

/**
 * `type` decides which other fields exist. A `tool_result` carries no name and is tied to its
 * `tool_call` by `id` alone, so a reader has to keep earlier calls. `input` is optional in both.
 */
export type SupportChatStreamEvent =
  | { type: 'conversation_id'; id: string }
  | { type: 'content'; content?: string }
  | { type: 'tool_call'; id: string; name: string; input?: object }
  | { type: 'tool_result'; id: string; input?: object; output?: unknown; isError?: boolean }
  | { type: 'error'; error?: string }

export type AccountViewScreenId = 'dashboard' | 'rooms' | 'recordings' | 'events' | 'elements' | 'settings'
