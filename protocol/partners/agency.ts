/*
 * Describes the data behind an agency's portal, from branding, members and rooms to messages,
 * support, usage and bulk onboarding. Apart from a few constants it holds only types, so nothing
 * here checks data at run time. `AgencyPortalOverview` brings the main parts together and reuses
 * the member and room shapes that the member list and the usage report also carry. Nearly
 * everything in it is optional, so its readers have to supply the defaults.
 */
import type { TicketStatus } from '../support'

export const AGENCY_FONTS = ['DM Sans', 'Inter', 'Plus Jakarta Sans', 'Sora'] as const
/**
 * Follows the list above, so a font added there is accepted here too.
 */
export type AgencyFont = (typeof AGENCY_FONTS)[number]

/**
 * `AgencyProfile` has these as `primaryColor`, `accentColor` and `sidebarColor`, so the names must
 * be mapped when colors move between the two.
 */
export type AgencyColors = Record<'primary' | 'accent' | 'sidebarBg', string>

export const AGENCY_NOTIFICATIONS = ['newMember', 'storage', 'support', 'billing'] as const
/**
 * Also the keys of `emailNotifications` in the overview.
 */
export type AgencyNotification = (typeof AGENCY_NOTIFICATIONS)[number]

/**
 * With this limit the flag below is reached at 80 percent, 40 of 50 GB.
 */
export const DEFAULT_STORAGE_LIMIT_GB = 50
/** From here on a member's or a room's storage is flagged. */
export const FLAGGED_STORAGE_GB = 40

/** In characters. */
export const MESSAGE_LENGTHS = { subject: 160, body: 5000 } as const

export interface AgencyHandoff {
  defaultEmail: string
  allowDoctorOverride: boolean
  senderName: string
  senderEmail: string
  replyToEmail: string
}

export interface AgencyMember {
  id: string
  name: string
  email: string
  initials?: string
  /** "paused" and "disabled" are the staff's decision, which no agency can lift; who is "invited" has not accepted yet. */
  status: 'active' | 'invited' | 'suspended' | 'paused' | 'disabled'
  isOwner: boolean
  storageFlagged: boolean
  storageUsedGb: number
  /**
   * Null must be handled before this is read as a date; `joinedAt` is never null.
   */
  lastActiveAt: string | null
  joinedAt: string
}

export interface AgencyMembers {
  members: AgencyMember[]
  /**
   * These don't add up to the number of members: a flagged member also has a status, and nobody
   * who is invited, paused or disabled has a count of their own.
   */
  counts: Record<'activeMembers' | 'suspendedMembers' | 'storageFlagged', number>
}

export interface AgencyRoom {
  id: string
  name: string
  /**
   * Null while nobody has the room. It holds no id, so members of the same name can't be told
   * apart by it.
   */
  assignedMember: { name: string } | null
  storageUsedGb: number
  storagePercent: number
  storageStatus: 'active' | 'flagged'
}

type AgencyRoomCounts = Record<'roomsTotal' | 'roomsAssigned' | 'roomsUnassigned' | 'roomsFlagged', number>

/**
 * Shared by the profile and its older `whiteLabel` copy. The font is any string here, so it has to
 * be checked against `AGENCY_FONTS` before it can serve as an `AgencyFont`.
 */
type BrandTexts = Record<'supportEmail' | 'logoUrl' | 'faviconUrl' | 'customDomain' | 'fontFamily', string>

/**
 * In `whiteLabel` the font can stand under `fontFamily` or `font_family`, so a reader has to
 * consider both.
 */
export interface AgencyProfile extends BrandTexts {
  id: string
  name: string
  customUrl: string
  /** The host that the agency's domain has to point at. */
  dnsTarget: string
  domainVerified: boolean
  sslActive: boolean
  primaryColor: string
  accentColor: string
  sidebarColor: string
  storageLimitGb: number
  /** Older agencies have the same values here. */
  whiteLabel?: Partial<
    BrandTexts & { companyName: string; colors: Partial<AgencyColors>; font_family: string }
  >
}

export interface AgencyPortalUser extends Record<
  'id' | 'name' | 'email' | 'username' | 'phone' | 'avatarUrl' | 'role',
  string
> {
  roleLabel?: string
  isOwner: boolean
}

/** What every page of the portal starts from. What is absent reads as empty, zero or false. */
export interface AgencyPortalOverview {
  agency?: Partial<AgencyProfile>
  account?: Partial<
    Record<'id' | 'companyName' | 'ownerEmail' | 'timezone', string> & { timezoneExplicit: boolean }
  >
  user?: Partial<AgencyPortalUser>
  /**
   * Member and room counts share one flat object, so their keys must stay distinct:
   * `storageFlagged` is for members, `roomsFlagged` for rooms.
   */
  counts?: Partial<AgencyMembers['counts'] & AgencyRoomCounts>
  rooms?: AgencyRoom[]
  members?: AgencyMember[]
  settings?: {
    telehealthHandoff?: Partial<AgencyHandoff>
    emailNotifications?: Partial<Record<AgencyNotification, boolean>>
  }
}

export interface HandoffSenderDomainCheck {
  senderEmail: string
  status: 'Verified' | 'Pending'
  reason?: string
  defaultFromEmail: string
  /**
   * Each record has its own `valid`, so one can be in order while the whole is still "Pending".
   */
  records: { key: string; type: string; host: string; value: string; valid: boolean }[]
}

export interface AgencyAudience {
  key: string
  label: string
  recipientCount: number
}

export interface AgencySentMessage {
  id: string
  subject: string
  /**
   * Only the label is kept, not the `key` of the audience, so renamed audiences can't be matched
   * to old messages.
   */
  audienceLabel: string
  recipientCount: number
  messageType: 'announcement' | 'alert'
  sentAt: string
}

export interface AgencyCommunications {
  audiences: AgencyAudience[]
  messages: AgencySentMessage[]
  counts?: { totalSent: number }
}

export interface AgencySupportTicket extends Record<
  'id' | 'ticketNumber' | 'subject' | 'description' | 'requesterName' | 'requesterEmail',
  string
> {
  categoryLabel: string
  status: TicketStatus
  statusLabel: string
  priority: 'normal' | 'priority'
  createdAt: string
}

export interface AgencySupport {
  tickets: AgencySupportTicket[]
  counts: Record<'total' | 'open' | 'inProgress' | 'resolved', number>
}

export interface AgencyActivityEntry extends Record<
  'id' | 'createdAt' | 'typeLabel' | 'actionLabel' | 'actorName' | 'targetName' | 'summary',
  string
> {
  categoryLabel?: string
  detailsText?: string
}

export interface AgencyActivity {
  activity: AgencyActivityEntry[]
  counts: Record<'total' | 'member' | 'billing' | 'system', number>
}

export interface AgencyUsageSummary {
  totalStorageGb: number
  availableStorageGb: number
  storageLimitGb: number
  /**
   * Optional here, though every room has its own, so it needs a default before any arithmetic.
   */
  storagePercent?: number
  roomsFlagged: number
  recordingCount: number
  recordingDurationSeconds: number
}

export interface AgencyRecording extends Record<'id' | 'name' | 'createdAt' | 'roomName' | 'status', string> {
  storageGb: number
  durationSeconds: number
}

export interface AgencyUsageReport {
  rooms?: AgencyRoom[]
  summary?: AgencyUsageSummary
  history?: { label: string; storageGb: number }[]
  recentRecordings?: AgencyRecording[]
}

export type NewMember = Record<'firstName' | 'lastName' | 'email' | 'notes', string>

export interface BulkOnboardRow extends NewMember {
  source: 'manual'
  /**
   * Comes back in `BulkOnboardVerdict`, which ties each verdict to its row even if two rows have
   * the same email.
   */
  rowNumber: number
}

/** What the server made of one row. */
export interface BulkOnboardVerdict {
  rowNumber: number
  source: string
  email: string
  status: 'valid' | 'invalid' | 'skipped' | 'created'
  normalized?: NewMember & { name: string }
  errors: string[]
  skippedReasons: string[]
  warning?: string
}

export interface BulkOnboardResult {
  rows: BulkOnboardVerdict[]
  /**
   * "valid" and "created" are separate verdicts and are counted separately.
   */
  summary: Record<'validRows' | 'createdRows' | 'skippedRows' | 'invalidRows' | 'totalRows', number>
  /** After a commit. */
  members?: AgencyMembers
}

/** All that a visitor learns of an agency. */
export interface AgencySalesOffer extends Record<
  'name' | 'logoUrl' | 'headline' | 'text' | 'contactEmail',
  string
> {
  colors: AgencyColors
  /**
   * Unlike in the profile, this must be one of the listed fonts, and all three colors are
   * required, so whoever builds an offer has to fill the gaps first.
   */
  fontFamily: AgencyFont
  /** Where its members sign in; empty until its domain is live. */
  siteUrl: string
}
