import './buildConstants'
import { AGENCY_TAB_IDS } from '../../../src/console/agency/agencyTabs'
import { CONSOLE_SECTIONS, type ConsoleSection } from '../../../src/console/navigation/sections'
import { PLATFORM_ADMIN_TABS } from '../../../src/platform-admin/frame/tabs'
import type { TourArea, TourScreen } from './TourScreen'

/** The area that a section belongs to, or that its sub-tabs do. */
const AREAS: Record<ConsoleSection, TourArea | Record<string, TourArea>> = {
  dashboard: 'home',
  sessions: { sessions: 'sessions', recordings: 'recordings', clips: 'recordings' },
  rooms: 'rooms',
  'studio-assets': { elements: 'elements', templates: 'rooms', 'event-landing': 'sessions' },
  monetize: { products: 'monetize', orders: 'monetize', leads: 'monetize', 'signed-contracts': 'contracts' },
  branding: 'branding',
  analytics: 'analytics',
  affiliate: 'referrals',
  settings: 'settings',
  support: 'support',
  system: 'staff',
}

/** The people who see sub-tabs that the demo host doesn't have. */
const SEEN_BY: Record<string, string> = { 'handoff-logs': 'klara' }

function sectionScreens(section: ConsoleSection): TourScreen[] {
  const areas = AREAS[section]
  const { subtabs = [] } = CONSOLE_SECTIONS[section]
  if (subtabs.length === 0 && typeof areas === 'string')
    return [{ area: areas, name: section, by: 'host', at: `/Dashboard?tab=${section}` }]
  return subtabs
    .filter(({ onlyFor }) => onlyFor !== 'desktop')
    .map(({ id, urlTab = id }) => {
      const area = typeof areas === 'string' ? areas : areas[id]
      if (!area) throw new Error(`Say in consoleScreens.ts to which area ${section}/${id} belongs.`)
      return { area, name: id, by: SEEN_BY[id] ?? 'host', at: `/Dashboard?tab=${urlTab}` }
    })
}

const sections = Object.keys(CONSOLE_SECTIONS) as ConsoleSection[]
const customerSections = sections.filter((section) => section !== 'system')

const staffTabs: TourScreen[] = PLATFORM_ADMIN_TABS.map(({ id }) => ({
  area: 'staff',
  name: id,
  by: 'stella',
  at: `/Dashboard?tab=system&platformTab=${id}`,
}))

const agencyTabs: TourScreen[] = AGENCY_TAB_IDS.map((id) => ({
  area: 'agency',
  name: id,
  by: 'alma',
  at: `/agency?tab=${id}`,
}))

/** Every section and sub-tab of the console, as the demo host sees it; the staff console; the agency portal. */
export const CONSOLE_SCREENS: readonly TourScreen[] = [
  ...customerSections.flatMap(sectionScreens),
  ...staffTabs,
  ...agencyTabs,
]

/** The same sections in an account that has nothing yet. */
export const EMPTY_CONSOLE_SCREENS: readonly TourScreen[] = customerSections
  .flatMap(sectionScreens)
  .filter(({ by }) => by === 'host')
  .map((screen) => ({ ...screen, name: `${screen.name}-empty`, by: 'other' }))
