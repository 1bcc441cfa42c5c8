import { sanitizeReturnPath } from '@/lib/links/returnPath'
import { CONSOLE_SECTIONS, type ConsoleSection, type ConsoleSubtab } from './sections'

/** What an address asks the console to show. */
export interface ConsoleLocation {
  section: ConsoleSection
  /** Null in a section without sub-tabs. */
  subtab: string | null
  /** The address's `tab`, with older names of the referral screens replaced; screens with inner tabs read it. */
  tabValue: string
}

const AFFILIATE_SUBSECTION_ALIASES = new Map([
  ['affiliate', 'referrals-rewards'],
  ['affiliates', 'referrals-rewards'],
  ['affiliate-management', 'referrals-management'],
])

/** They lead back to the live room, so they outlive a change of section. */
const LASTING_PARAMETERS = ['returnTo', 'returnLabel']

const valuesOf = ({ id, urlTab = id, aliases = [] }: ConsoleSubtab): string[] => [id, urlTab, ...aliases]

const SECTION_OF_TAB = new Map(
  Object.entries(CONSOLE_SECTIONS).flatMap(([section, { aliases = [], subtabs = [] }]) =>
    [section, ...aliases, ...subtabs.flatMap(valuesOf)].map(
      (value) => [value, section as ConsoleSection] as const,
    ),
  ),
)

/** The sub-tab that a `tab` value selects in a section; the first one for a value that names none. */
function resolveConsoleSubtab(section: ConsoleSection, tab: string): string | null {
  const { subtabs = [] } = CONSOLE_SECTIONS[section]
  return (subtabs.find((subtab) => valuesOf(subtab).includes(tab)) ?? subtabs[0])?.id ?? null
}

/** Where a `tab` value leads; the dashboard for one that leads nowhere. */
export function locationOfTab(tab: string): ConsoleLocation {
  const section = SECTION_OF_TAB.get(tab) ?? 'dashboard'
  return {
    section,
    subtab: resolveConsoleSubtab(section, tab),
    tabValue: AFFILIATE_SUBSECTION_ALIASES.get(tab) ?? tab,
  }
}

/** The query after a change of section or sub-tab. */
export function queryForTab(
  current: URLSearchParams,
  tab: string,
  more: Record<string, string> = {},
): URLSearchParams {
  const lasting = [...current].filter(([name]) => LASTING_PARAMETERS.includes(name))
  return new URLSearchParams([['tab', tab], ...lasting, ...Object.entries(more)])
}

/** "live_stream" reads "Live Stream". */
function sessionKindLabel(kind: string | null): string {
  const words = (kind ?? '').replace(/[-_]+/g, ' ').trim().toLowerCase()
  return (words || 'session').replace(/(?:^|\s)\S/g, (start) => start.toUpperCase())
}

/** The live room that the host came from; null when there is none on this site. */
export function readWayBack(query: URLSearchParams): { path: string; label: string } | null {
  const path = sanitizeReturnPath(query.get('returnTo'))
  return path ? { path, label: sessionKindLabel(query.get('returnLabel')) } : null
}
