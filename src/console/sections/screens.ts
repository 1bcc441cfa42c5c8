import type { ComponentType } from 'react'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { importSpare } from '@/lib/lazy/loadFailure'
import { locationOfTab, type ConsoleLocation } from '../navigation/consoleAddress'
import type { ConsoleSection } from '../navigation/sections'

type ImportScreen = () => Promise<{ default: ComponentType }>

/** A screen whose script can be fetched before it is shown. */
function screen(importScreen: ImportScreen) {
  const Lazy = lazyPage(importScreen)
  let Loaded: ComponentType | undefined
  return {
    /** A lazy component suspends once even when its script is there; the loaded one shows at once. */
    get: (): ComponentType => Loaded ?? Lazy,
    preload: () =>
      void importSpare(importScreen).then(
        (module) => (Loaded = module.default),
        () => {},
      ),
  }
}

export type Screen = ReturnType<typeof screen>

/**
 * The screen of a whole section, or of "section/sub-tab". A location without a row says that it is
 * not available yet.
 */
const SCREENS: Partial<Record<ConsoleSection | `${ConsoleSection}/${string}`, Screen>> = {
  'sessions/sessions': screen(() => import('./SessionsSection')),
  'sessions/recordings': screen(() => import('./RecordingsSection')),
  'sessions/clips': screen(() => import('@/recordings/clips/library/ClipsLibrary')),
  dashboard: screen(() => import('./HomeSection')),
  branding: screen(() => import('./BrandingSection')),
  system: screen(() => import('@/platform-admin/frame/PlatformAdminConsole')),
  rooms: screen(() => import('./RoomsSection')),
  'studio-assets/elements': screen(() => import('./ElementsSection')),
  'studio-assets/templates': screen(() => import('./PresetsSection')),
  'settings/handoff-logs': screen(() => import('./HandoffLogsSection')),
  'settings/integrations': screen(() => import('../integrations/page/IntegrationsSection')),
  'monetize/products': screen(() => import('../monetize/products/ProductsSection')),
  'monetize/orders': screen(() => import('../monetize/orders/OrdersSection')),
  'monetize/signed-contracts': screen(() => import('@/contracts/earlier/library/ContractsLibraryPage')),
  'monetize/leads': screen(() => import('../monetize/leads/LeadsSection')),
  'studio-assets/event-landing': screen(() => import('../campaigns/EventCampaignsSection')),
  analytics: screen(() => import('../analytics/AnalyticsSection')),
  'settings/profile': screen(() => import('../settings/profile/ProfileSettings')),
  'settings/account': screen(() => import('./AccountSection')),
  'settings/team-users': screen(() => import('../settings/team/TeamUsersPage')),
  affiliate: screen(() => import('../referrals/ReferralsRewardsPage')),
  'settings/desktop': screen(() => import('./DesktopAppSection')),
  support: screen(() => import('../support/tab/SupportTab')),
}

/**
 * The screen of a location, and the row that holds it. The screen is mounted afresh when the row
 * changes.
 */
export function findScreen({ section, subtab }: ConsoleLocation): { row: string; screen?: Screen } {
  const row = `${section}/${subtab}` as const
  return SCREENS[row] || !SCREENS[section]
    ? { row, screen: SCREENS[row] }
    : { row: section, screen: SCREENS[section] }
}

/** For a link to a `tab` value: fetches its screen as soon as the link is pointed at or has the focus. */
export function preloadHandlers(tab: string) {
  const preload = () => findScreen(locationOfTab(tab)).screen?.preload()
  return { onPointerEnter: preload, onFocus: preload }
}
