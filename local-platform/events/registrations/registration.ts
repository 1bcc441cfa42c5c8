import { normalizeEmail } from '../../ground/http/fields'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { entityKind } from '../../workspace/entities/entityRules'
import type { Delivery } from '../mails/deliver'

/** What a person enters when they register, or a host enters for them. */
export interface RegistrantDetails {
  /** Lower-cased; empty for somebody whom the host has no address of. */
  email: string
  firstName: string
  lastName?: string
  phone?: string
  company?: string
  /** The answers by question; the host's private note stands here as `host_note`. */
  customFields?: Record<string, string>
  /** The event page that they came by. */
  eventId?: string
  /** "cohost", "tier1", "tier2", "affiliate", "organic", or the source that the address named. */
  attributionType?: string
  attributionToken?: string
  attributionSrc?: string
  checkoutInitiatedAt?: string
  /** Their id in the outside system that registered them. */
  externalId?: string
  smsConsent?: { phone: string; version: string; at: string }
  /** Identifies the browser in which they registered. */
  device?: string
}

/** How somebody attended a meeting. */
export interface Attendance {
  attendedLive?: boolean
  isNoShow?: boolean
  firstJoinedAt?: string
  /** Set while the person is in the room. */
  lastJoinedAt?: string
  lastLeftAt?: string
  totalDurationSeconds?: number
  rejoinCount?: number
  askedQuestion?: boolean
  /** Whether they wrote, voted or reacted while they were there. */
  tookPart?: boolean
}

/**
 * One person's registration for an event. For a series, the attendance is that of the latest
 * meeting. Hosts also read this as the entity `WebinarRegistration`.
 */
export interface Registration extends RegistrantDetails, Attendance {
  /**
   * The host hasn't proved their own address, and too many strangers have registered. This person
   * gets no mail until the host has.
   */
  awaitsHostProof?: boolean
  webinarId: string
  /** The same id, under the name that follow-up campaigns search by. */
  folderId: string
  name: string
  /** "pre" is for the event, "replay" for its replay afterwards. */
  type: 'pre' | 'replay'
  /** People with one of `STATUSES_WITHOUT_SEAT` have no seat, all others have one. */
  status: string
  approvalStatus: string
  registeredAt: string
  /** When the host gave them a seat. Missing if they had one from the start. */
  seatedAt?: string
  /** Grows with every decision about the person. */
  registrationVersion: number
  /** Grows when somebody who was turned away gets a seat again: their earlier link stays dead. */
  linkVersion: number
  /** What became of the last mail with the personal link. */
  confirmationEmailStatus?: Delivery
  /** The timed mails that this person has had: "dayBefore:<start>", "hourBefore:<start>", "replay". */
  timedMails?: string[]
  /** The host set the status by hand: attendance no longer moves it. */
  manualStatusOverride?: boolean
  lastStatusReason?: string
  rejectionReason?: string
  watchedReplay?: boolean
  followUpCampaignIds?: string[]
  followUpSent?: boolean
  followUpSentAt?: string
  followUpEmailSentAt?: string
}

export type StoredRegistration = Stored<Registration>

export const WAITING_STATUSES = ['pending_approval', 'waitlisted']
export const TURNED_AWAY_STATUSES = ['rejected', 'cancelled', 'removed']
export const STATUSES_WITHOUT_SEAT = [...WAITING_STATUSES, ...TURNED_AWAY_STATUSES]

/** For reading. Change them by the functions beside this file, which keep seats and versions right. */
export const registrationsIn = ({ records }: Pick<Platform, 'records'>) =>
  records.of(entityKind<Registration>('webinar-registration'))

export const hasSeat = ({ status }: Pick<Registration, 'status'>): boolean =>
  !STATUSES_WITHOUT_SEAT.includes(status)

/** Whether somebody had a seat at the latest meeting. It may have been cancelled since. */
export const hadSeat = (registration: Pick<Registration, 'status' | 'isNoShow'>): boolean =>
  hasSeat(registration) || registration.isNoShow !== undefined

/** One address has one registration for an event, in whatever case it is written. */
export function findRegistration(
  platform: Pick<Platform, 'records'>,
  webinarId: string,
  email: string,
): StoredRegistration | null {
  const address = normalizeEmail(email)
  return address ? registrationsIn(platform).find({ webinarId, email: address }) : null
}

/** The host's decision that a status implies. */
export function approvalOf(status: string): string {
  if (status === 'pending_approval') return 'pending'
  if (status === 'removed') return 'rejected'
  return hasSeat({ status }) ? 'approved' : status
}
