/*
 * Flattens the nested, largely optional portal overview into complete records for the settings
 * form and the branding. Both normalizers take the first non-empty text from several places, with
 * the agency's own field ahead of its white-label copy and of the account. They share the lookup
 * of the support address, so both show the same one. Neither changes the overview, and each works
 * without one.
 */
import {
  AGENCY_NOTIFICATIONS,
  type AgencyColors,
  type AgencyFont,
  type AgencyNotification,
  type AgencyPortalOverview,
} from '@protocol/partners/agency'
import {
  AGENCY_BRAND_COLOR_DEFAULTS,
  hostPartOf,
  normalizeAgencyColor,
  normalizeAgencyFont,
} from '@/lib/agency/agencyBrand'
import { normalizeTimezoneName } from '@/lib/time/zonePreference'

/**
 * An empty string counts as missing, which ?? would not do, so a cleared field falls through to
 * the next source.
 */
const firstOf = (...texts: (string | undefined)[]) => texts.find(Boolean) ?? ''

/** A stored domain as the two fields of the form show it. */
export function splitCustomDomain(address = '') {
  const fullDomain = hostPartOf(address)
  // Empty labels are dropped before counting: 'a..b.c' gives 'a' and 'b.c', as 'live.example.com'
  // gives 'live' and 'example.com'.
  const [first = '', ...others] = fullDomain.split('.').filter(Boolean)
  // With fewer than two labels after the first there is no prefix, and the root keeps the host
  // text as it was, so 'example..com' is not mended.
  return others.length < 2
    ? { subdomainPrefix: '', rootDomain: fullDomain, fullDomain }
    : { subdomainPrefix: first, rootDomain: others.join('.'), fullDomain }
}

const supportEmailOf = ({ agency, account }: AgencyPortalOverview) =>
  firstOf(agency?.supportEmail, agency?.whiteLabel?.supportEmail, account?.ownerEmail)

/** What the settings page edits. */
export function normalizeAgencyWorkspaceSettings(overview: AgencyPortalOverview = {}) {
  const { agency, account, settings } = overview
  const { subdomainPrefix, rootDomain } = splitCustomDomain(
    firstOf(agency?.customDomain, agency?.whiteLabel?.customDomain),
  )
  const handoff = settings?.telehealthHandoff
  // A kind of mail counts as on unless false is stored for it, so one that was never set shows as
  // on. The doctor override below works the other way and needs a stored true.
  const notifications = AGENCY_NOTIFICATIONS.map((kind) => [
    kind,
    settings?.emailNotifications?.[kind] !== false,
  ])
  return {
    companyName: firstOf(agency?.name, account?.companyName),
    supportEmail: supportEmailOf(overview),
    timezone: normalizeTimezoneName(account?.timezone, account?.timezoneExplicit) ?? '',
    subdomainPrefix,
    rootDomain,
    emailNotifications: Object.fromEntries(notifications) as Record<AgencyNotification, boolean>,
    handoffDefaultEmail: handoff?.defaultEmail ?? '',
    handoffAllowDoctorOverride: handoff?.allowDoctorOverride === true,
    handoffSenderName: handoff?.senderName ?? '',
    handoffSenderEmail: handoff?.senderEmail ?? '',
    handoffReplyToEmail: handoff?.replyToEmail ?? '',
  }
}

export type AgencyWorkspaceSettings = ReturnType<typeof normalizeAgencyWorkspaceSettings>

export interface AgencyBranding extends Record<
  'companyName' | 'supportEmail' | 'logoUrl' | 'faviconUrl',
  string
> {
  colors: AgencyColors
  fontFamily: AgencyFont
}

/** What the branding page edits, and what the portal is dressed in. */
export function normalizeAgencyBranding(overview: AgencyPortalOverview = {}): AgencyBranding {
  const { agency = {}, account } = overview
  const { whiteLabel = {} } = agency
  // The agency's own color wins over the white-label one. With neither, the normalizer gets an
  // empty text together with the default for that name.
  const color = (name: keyof AgencyColors, own?: string) =>
    normalizeAgencyColor(firstOf(own, whiteLabel.colors?.[name]), AGENCY_BRAND_COLOR_DEFAULTS[name])
  return {
    companyName: firstOf(agency.name, whiteLabel.companyName, account?.companyName),
    supportEmail: supportEmailOf(overview),
    logoUrl: firstOf(agency.logoUrl, whiteLabel.logoUrl),
    faviconUrl: firstOf(agency.faviconUrl, whiteLabel.faviconUrl),
    colors: {
      primary: color('primary', agency.primaryColor),
      accent: color('accent', agency.accentColor),
      sidebarBg: color('sidebarBg', agency.sidebarColor),
    },
    fontFamily: normalizeAgencyFont(
      firstOf(agency.fontFamily, whiteLabel.fontFamily, whiteLabel.font_family),
    ),
  }
}
