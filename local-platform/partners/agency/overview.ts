/*
 * Puts together the one answer from which the agency portal draws its pages: profile, caller,
 * counts, rooms, members and settings. `showOverview` reads members and rooms once and derives the
 * counts from the same lists, so numbers and lists agree. It shows the `agency` it is handed, so
 * after a save the caller must pass the new one.
 */
import { textOf } from '@protocol/fields'
import type { AgencyPortalOverview, AgencyProfile } from '@protocol/partners/agency'
import type { Platform } from '../../platform'
import { showAccount } from '../../workspace/account/accountFamily'
import { HANDOFF_DEFAULTS } from '../../workspace/account/handoffEmail'
import { type PortalCaller, agencySite, type StoredAgency } from './agencies'
import { countMembers, countRooms, readHoldingsWithRooms } from './holdings'

/** The name under which the outside world reaches this platform. */
export const publicHostOf = ({ settings, origin }: Platform) =>
  new URL(settings.PUBLIC_APP_ORIGIN || origin).hostname

/**
 * `dnsTarget` is the same for every agency, as it comes from the platform alone.
 */
const showAgency = (platform: Platform, agency: StoredAgency): AgencyProfile => ({
  id: agency.id,
  name: agency.name,
  supportEmail: agency.supportEmail,
  logoUrl: agency.logoUrl,
  faviconUrl: agency.faviconUrl,
  primaryColor: agency.colors.primary,
  accentColor: agency.colors.accent,
  sidebarColor: agency.colors.sidebarBg,
  fontFamily: agency.fontFamily,
  customDomain: agency.domain,
  customUrl: agencySite(platform, agency),
  dnsTarget: publicHostOf(platform),
  domainVerified: agency.domainVerified,
  sslActive: agency.sslActive,
  storageLimitGb: agency.storageLimitGb,
})

export async function showOverview(
  platform: Platform,
  { caller, agency }: PortalCaller,
): Promise<AgencyPortalOverview> {
  const { members, rooms } = await readHoldingsWithRooms(platform, agency)
  const {
    id,
    company_name: companyName,
    owner_email: ownerEmail,
    timezone,
    timezoneExplicit,
  } = showAccount(platform, caller)
  // An agency may have no such record yet. Then the default address is empty and doctors may
  // override it, since only `isLocked: true` forbids that.
  const handoff = platform.records.of(HANDOFF_DEFAULTS).find({ ownerId: agency.ownerId })
  const { user, role } = caller
  // `user.isOwner` follows the caller's role, while `isOwner` in `members` marks the agency's
  // owner.
  return {
    agency: showAgency(platform, agency),
    account: { id, companyName, ownerEmail, timezone, timezoneExplicit },
    user: {
      id: user.id,
      name: user.name,
      email: user.email,
      username: textOf(user.username),
      phone: textOf(user.phone),
      avatarUrl: textOf(user.logo) || textOf(user.avatarUrl),
      role: role ?? '',
      isOwner: role === 'owner',
    },
    counts: { ...countMembers(members), ...countRooms(rooms) },
    rooms,
    members,
    settings: {
      emailNotifications: agency.emailNotifications,
      telehealthHandoff: {
        ...agency.handoffSender,
        defaultEmail: handoff?.email ?? '',
        allowDoctorOverride: handoff?.isLocked !== true,
      },
    },
  }
}
