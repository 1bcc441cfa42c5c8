/*
 * Defines the dashboard's widgets and keeps a user's choice of them in local storage. Loading
 * passes the stored data through the normalizer, so the dashboard gets a full list whatever was
 * stored; saving writes just the order and the on/off state.
 */
import { DoorOpen, type LucideIcon, Users } from 'lucide-react'
import { listOf, recordOf } from '@protocol/fields'
import type { AgencyPortalOverview } from '@protocol/partners/agency'
import { text } from '@/lib/language/translate'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'

/**
 * Only id and enabled are stored; the wording and icon come from the defaults on each load.
 */
export interface DashboardWidget {
  id: 'metrics' | 'rooms'
  label: string
  description: string
  icon: LucideIcon
  enabled: boolean
}

export const DEFAULT_DASHBOARD_WIDGETS: readonly DashboardWidget[] = [
  {
    id: 'metrics',
    label: text('Active Members'),
    description: text('How many members can sign in.'),
    icon: Users,
    enabled: true,
  },
  {
    id: 'rooms',
    label: text('Room Status'),
    description: text('Which rooms have a member, and which are flagged.'),
    icon: DoorOpen,
    enabled: true,
  },
]

/** Each known widget once, in the given order; missing ones come last. */
export function normalizeDashboardWidgets(list: unknown): DashboardWidget[] {
  // A Map keeps insertion order, which becomes the widgets' order.
  const widgets = new Map<unknown, DashboardWidget>()
  // Stored entries come first and the defaults fill the gaps: a stored list with just rooms
  // switched off gives rooms off, then metrics on.
  for (const { id, enabled } of [...listOf(list), ...DEFAULT_DASHBOARD_WIDGETS].map(recordOf)) {
    const known = DEFAULT_DASHBOARD_WIDGETS.find((widget) => widget.id === id)
    // Unknown ids are dropped and the first of any duplicates wins. Anything but an exact false
    // counts as enabled.
    if (known && !widgets.has(id)) widgets.set(id, { ...known, enabled: enabled !== false })
  }
  return [...widgets.values()]
}

/**
 * Keeps layouts apart by account, user and agency. A missing id leaves an empty part between the
 * colons.
 */
export const dashboardLayoutKey = ({ account, user, agency }: AgencyPortalOverview) =>
  `halvo-agency-dashboard:${[account?.id, user?.id, agency?.id].join(':')}`

export const loadDashboardWidgets = (key: string) =>
  normalizeDashboardWidgets(readStoredRecord('localStorage', key).widgets)

/**
 * The array is an allowlist for keys at every depth, so "widgets" must be in it as well, or the
 * result would be an empty object.
 */
export const saveDashboardWidgets = (key: string, widgets: readonly DashboardWidget[]) =>
  writeStorageItem('localStorage', key, JSON.stringify({ widgets }, ['widgets', 'id', 'enabled']))
