import { resolveTimeZoneName } from './timeZones'

/**
 * The zone of a stored name, without a note in brackets ("America/New_York (EST)"). Old records say "UTC" when nobody
 * ever chose a zone, so that name counts only when it was chosen.
 */
export function normalizeTimezoneName(name: unknown, isExplicit = false): string | undefined {
  if (typeof name !== 'string') return undefined
  const zone = resolveTimeZoneName(name.replace(/(?<!\s)\s*\([^()]*\)\s*$/, ''))
  return zone === 'UTC' && !isExplicit ? undefined : zone
}

interface ZoneHolder {
  timezone?: string | null
  timezoneExplicit?: boolean | null
}

export interface ZoneAccount extends ZoneHolder {
  /** The workspace's zone holds for everybody in it. */
  timezoneShared?: boolean | null
}

export interface ZoneUser extends ZoneHolder {
  account?: ZoneAccount | null
}

export interface TimezonePreference {
  zone?: string
  source: 'shared' | 'profile' | 'workspace' | 'browser'
}

const zoneOf = (holder?: ZoneHolder | null): string | undefined =>
  normalizeTimezoneName(holder?.timezone, holder?.timezoneExplicit === true)

/** In which zone a person's times are shown, and who decided it. Without a zone: that of the browser. */
export function resolveTimezonePreference(
  user?: ZoneUser | null,
  account: ZoneAccount | null | undefined = user?.account,
): TimezonePreference {
  const workspaceZone = zoneOf(account)
  if (account?.timezoneShared === true && workspaceZone) return { zone: workspaceZone, source: 'shared' }
  const ownZone = zoneOf(user)
  if (ownZone) return { zone: ownZone, source: 'profile' }
  return workspaceZone ? { zone: workspaceZone, source: 'workspace' } : { source: 'browser' }
}

export const resolveUserTimezone = (
  user?: ZoneUser | null,
  account?: ZoneAccount | null,
): string | undefined => resolveTimezonePreference(user, account).zone
