import { getDesktopBridge } from '@/lib/platform/desktopBridge'
import type { ConsoleAccess } from '../access/consoleAccess'
import type { ConsoleLocation } from './consoleAddress'
import { CONSOLE_NAV_GROUPS, CONSOLE_NAV_ITEMS, type ConsoleNavItem } from './navItems'
import { CONSOLE_SECTIONS, type ConsoleSection, type ConsoleSubtab } from './sections'

/** Who looks at the navigation. */
export interface NavViewer {
  canAccessTab: (tab: string) => boolean
  isPlatformAdmin: boolean
  isAgencyUser: boolean
}

/** The items that somebody may open. Pages outside the console check access themselves. */
export function visibleNavItems({
  canAccessTab,
  isPlatformAdmin,
  isAgencyUser,
}: NavViewer): ConsoleNavItem[] {
  const is = { staff: isPlatformAdmin, agency: isAgencyUser }
  return CONSOLE_NAV_ITEMS.filter(
    ({ id, route, onlyFor }) => (!onlyFor || is[onlyFor]) && (route || canAccessTab(id)),
  )
}

/** The sub-tabs of a section that somebody may see. */
export function visibleSubtabs(
  section: ConsoleSection,
  { isOwner, isClinic, isKeptFromVisits }: Pick<ConsoleAccess, 'isOwner' | 'isClinic' | 'isKeptFromVisits'>,
): ConsoleSubtab[] {
  const is = {
    owner: isOwner,
    clinic: isClinic && !isKeptFromVisits,
    desktop: getDesktopBridge() !== null,
  }
  return (CONSOLE_SECTIONS[section].subtabs ?? []).filter(({ onlyFor }) => !onlyFor || is[onlyFor])
}

/** The sidebar's groups with their items; a group without items is left out. */
export function buildConsoleNavModel(viewer: NavViewer) {
  const items = visibleNavItems(viewer)
  const groups = CONSOLE_NAV_GROUPS.map((group) => ({
    ...group,
    items: items.filter((item) => item.group === group.id),
  })).filter((group) => group.items.length > 0)
  return { groups, workspaceEmpty: !groups.some((group) => group.id === 'workspace') }
}

/** The item that the sidebar marks for a location. */
export const activeNavItem = ({ section, tabValue }: ConsoleLocation): ConsoleNavItem | undefined =>
  CONSOLE_NAV_ITEMS.find((item) => item.urlAliases?.includes(tabValue)) ??
  CONSOLE_NAV_ITEMS.find((item) => item.id === section)
