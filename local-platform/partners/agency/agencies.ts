import type { FastifyRequest } from 'fastify'
import {
  type AgencyColors,
  type AgencyFont,
  type AgencyHandoff,
  type AgencyNotification,
  DEFAULT_STORAGE_LIMIT_GB,
} from '@protocol/partners/agency'
import { AGENCY_BRAND_COLOR_DEFAULTS } from '@/lib/agency/agencyBrand'
import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { text } from '@/lib/language/text'
import { mayTellOf } from '../../accounts/invites/mailLimits'
import { type Caller, managesWorkspace } from '../../accounts/users/callers'
import { TEAM_MEMBERS, type User, USERS } from '../../accounts/users/users'
import { showInPieces } from '../../ground/inPieces'
import { letter } from '../../ground/letters'
import { forbidden } from '../../ground/refusal'
import { noneOf } from '../../ground/storage/conditions'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { WORKSPACES } from '../../workspace/account/workspaces'
import { CLIENT_MEMBERS } from '../../workspace/members/clientMembers'
import { isKeptFromVisits } from '../../workspace/rooms/pastMeetings'

/** A partner that runs member accounts under its own brand. The record's owner is the partner's account. */
export interface Agency {
  name: string
  supportEmail: string
  /** The state of its subscription. */
  status: 'active' | 'trial' | 'past_due' | 'suspended' | 'cancelled'
  logoUrl: string
  faviconUrl: string
  colors: AgencyColors
  fontFamily: AgencyFont
  /** In lower case; empty for none. */
  domain: string
  domainVerified: boolean
  sslActive: boolean
  storageLimitGb: number
  emailNotifications: Record<AgencyNotification, boolean>
  /** The sender of the hand-off mails of its clinics. Their receivers are in `HANDOFF_DEFAULTS`. */
  handoffSender: Pick<AgencyHandoff, 'senderName' | 'senderEmail' | 'replyToEmail'>
  salesPage: { headline: string; text: string }
}

export type StoredAgency = Stored<Agency> & { ownerId: string }

export const AGENCIES = recordKind<Agency>('agency', ['domain', 'name'])

type Ground = Pick<Platform, 'records'>

/** What an agency is called before it chooses another name: like its owner's company, or its owner. */
export const firstNameOfAgency = ({ records }: Ground, ownerId: string): string =>
  records.of(WORKSPACES).find({ ownerId })?.companyName || records.of(USERS).need(ownerId).name

/** An agency that is still called like its company or its owner takes their new name. */
export function renameAgency({ records }: Ground, ownerId: string, before: string) {
  const agency = records.of(AGENCIES).find({ ownerId, name: before })
  if (agency) records.of(AGENCIES).update(agency.id, { name: firstNameOfAgency({ records }, ownerId) })
}

/** The agency of an account with white label; it is made at the first need. */
export function agencyOf({ records }: Ground, ownerId: string): StoredAgency {
  const known = records.of(AGENCIES).find({ ownerId })
  if (known) return { ...known, ownerId }
  const owner = records.of(USERS).need(ownerId)
  const made = records.of(AGENCIES).create({
    ownerId,
    name: firstNameOfAgency({ records }, ownerId),
    supportEmail: owner.email,
    status: 'active',
    logoUrl: '',
    faviconUrl: '',
    colors: AGENCY_BRAND_COLOR_DEFAULTS,
    fontFamily: 'Inter',
    domain: '',
    domainVerified: false,
    sslActive: false,
    storageLimitGb: DEFAULT_STORAGE_LIMIT_GB,
    emailNotifications: { newMember: true, storage: true, support: true, billing: true },
    handoffSender: { senderName: '', senderEmail: '', replyToEmail: '' },
    salesPage: { headline: '', text: '' },
  })
  return { ...made, ownerId }
}

/**
 * The agency that belongs to this account. Null if it has none, or if staff have disabled it: links
 * in mails, for example for new passwords, must not lead to its site then.
 */
export function findAgency(ground: Ground, accountId: string): StoredAgency | null {
  const owner = ground.records.of(USERS).get(accountId)
  return owner?.whitelabelEnabled === true && owner.staffBlock !== 'disabled'
    ? agencyOf(ground, accountId)
    : null
}

/** The agency that this account is a member of. */
export const findAgencyAbove = (ground: Ground, accountId: string): StoredAgency | null =>
  findAgency(ground, ground.records.of(USERS).get(accountId)?.clientId ?? '')

/** The brand that the workspace and the rooms of an agency, and of each of its members, wear on every domain. */
export function whiteLabelOf(ground: Ground, accountId: string): { appName: string; logoUrl: string } | null {
  const agency = findAgency(ground, accountId) ?? findAgencyAbove(ground, accountId)
  return agency && { appName: agency.name, logoUrl: agency.logoUrl }
}

/**
 * Nothing outside this machine is asked. The local DNS and mail provider know all names under
 * example.com.
 */
export const isKnownOutside = (domain: string) => `.${domain}`.endsWith('.example.com')

/** The sender of an account's hand-off mails. Its own address counts once the mail provider has verified the domain. */
export function handoffSenderOf(ground: Ground, accountId: string) {
  const agency = findAgency(ground, accountId) ?? findAgencyAbove(ground, accountId)
  const { senderName, senderEmail = '', replyToEmail } = agency?.handoffSender ?? {}
  return {
    fromName: senderName || brandNameOf(ground, accountId),
    fromEmail: isKnownOutside(senderEmail.split('@')[1] ?? '') ? senderEmail : undefined,
    replyTo: replyToEmail || undefined,
  }
}

/** The name under which an account meets its guests, registrants and colleagues. */
export const brandNameOf = (ground: Ground, accountId: string | null | undefined): string =>
  whiteLabelOf(ground, accountId ?? '')?.appName ?? PRODUCT_NAME

/** Somebody at work in the portal. */
export interface PortalCaller {
  caller: Caller
  agency: StoredAgency
}

/** Lets in those who manage the agency's whole workspace. */
export function needAgency(platform: Platform, request: FastifyRequest): PortalCaller {
  const caller = platform.callers.need(request)
  const agency = findAgency(platform, caller.accountId)
  if (!agency) throw forbidden(text('The agency portal is for white-label partners.'))
  if (!managesWorkspace(caller))
    throw forbidden(
      text(
        'Only the owner of an agency, and admins who are not limited to certain rooms, can open its portal.',
      ),
    )
  return { caller, agency }
}

/**
 * The same for data about patients. An agency may also be a clinic, where not all admins are
 * doctors.
 */
export function needAgencyOfPatients(platform: Platform, request: FastifyRequest): PortalCaller {
  const visit = needAgency(platform, request)
  if (isKeptFromVisits(platform, visit.caller)) throw forbidden()
  return visit
}

/** The agency's own account, then those of its members. */
export const accountIdsOf = async ({ records }: Ground, { ownerId }: StoredAgency): Promise<string[]> => {
  const accounts = await showInPieces(records.of(CLIENT_MEMBERS), { ownerId }, ({ userId }) => userId ?? [])
  return [ownerId, ...accounts.flat()]
}

/** This platform under the agency's domain; empty without one. */
export const agencySite = ({ origin }: Platform, { domain }: Agency): string =>
  domain && Object.assign(new URL(origin), { hostname: domain }).origin

/** The same, but empty until the site works for members. */
export const liveSiteOf = (platform: Platform, agency: Agency): string =>
  agency.domainVerified && agency.sslActive ? agencySite(platform, agency) : ''

/**
 * The name and site of the platform as this person knows it. For members of an agency, and for
 * people who work in such a member's workspace or are invited there, it is the agency's.
 * Some people get links to the platform's own site instead. Those who have no password yet have
 * agreed to nothing. And others had their own workspace or another team before: secrets of such an
 * account must not go to the agency's site.
 */
export function homeOf(platform: Platform, email: string): { name: string; origin: string } {
  const { records } = platform
  const user = records.of(USERS).find({ email })
  const place = records.of(TEAM_MEMBERS).find({ email, status: user ? 'active' : 'pending' })
  const workplaceId = place?.ownerId ?? ''
  const own = findAgencyAbove(platform, user?.id ?? '')
  const agency = own ?? findAgency(platform, workplaceId) ?? findAgencyAbove(platform, workplaceId)
  if (!agency) return { name: PRODUCT_NAME, origin: platform.origin }
  const onPlatform = { name: agency.name, origin: platform.origin }
  if (!user?.passwordHash) return onPlatform
  const wasElsewhere = () =>
    user.ownsWorkspace ||
    records.of(TEAM_MEMBERS).find({ userId: user.id, ownerId: noneOf([workplaceId]) }) !== null
  if (!own && wasElsewhere()) return onPlatform
  return { name: agency.name, origin: liveSiteOf(platform, agency) || platform.origin }
}

/**
 * After a colleague has left, the agency's mails and the answers to its own mails go to its owner.
 */
export function takeAgencyMail({ records }: Ground, owner: Stored<User>, leaver: string) {
  const agency = records.of(AGENCIES).find({ ownerId: owner.id })
  if (!agency) return
  const { id, supportEmail, handoffSender } = agency
  const settle = (address: string) => (address.toLowerCase() === leaver ? owner.email : address)
  const { senderEmail, replyToEmail } = handoffSender
  records.of(AGENCIES).update(id, {
    supportEmail: settle(supportEmail),
    handoffSender: {
      ...handoffSender,
      senderEmail: settle(senderEmail),
      replyToEmail: settle(replyToEmail),
    },
  })
}

/**
 * Mails the agency's support address, unless it has switched off this kind of news. The address may
 * be a stranger's, and members write the text of their tickets. So the number is limited; the
 * portal lists all tickets.
 */
export function notifyAgency(
  platform: Platform,
  { emailNotifications, supportEmail: to }: Agency,
  kind: AgencyNotification,
  subject: string,
  ...lines: string[]
) {
  if (emailNotifications[kind] && mayTellOf(platform, `agency ${kind} ${to}`))
    platform.outbox.send(letter({ to, subject, lines }))
}
