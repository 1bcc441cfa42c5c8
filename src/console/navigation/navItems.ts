import {
  Briefcase,
  CalendarDays,
  ChartColumn,
  Coins,
  DoorOpen,
  Film,
  Gift,
  House,
  LifeBuoy,
  Palette,
  Settings,
  Shield,
  Sparkles,
  Tag,
  type LucideIcon,
} from 'lucide-react'
import { text } from '@/lib/language/translate'

/** The headings of the sidebar, in their order. */
export const CONSOLE_NAV_GROUPS = [
  { id: 'workspace', label: text('Workspace') },
  { id: 'grow', label: text('Grow') },
  { id: 'account', label: text('Account') },
  { id: 'admin', label: text('Admin') },
] as const

export interface ConsoleNavItem {
  /** The `tab` value that it opens, unless it has a route. */
  id: string
  label: string
  icon: LucideIcon
  group: (typeof CONSOLE_NAV_GROUPS)[number]['id']
  /** `tab` values that mark this item instead of their section's. */
  urlAliases?: readonly string[]
  /** Further words by which the command palette finds it. */
  searchAliases?: readonly string[]
  /** A page outside the console. */
  route?: string
  onlyFor?: 'staff' | 'agency'
  /** Shows the count of new platform alerts, and opens them while there are any. */
  alertBadge?: boolean
}

/** The entries of the sidebar and the command palette, in their order. */
export const CONSOLE_NAV_ITEMS: readonly ConsoleNavItem[] = [
  { id: 'dashboard', label: text('Dashboard'), icon: House, group: 'workspace' },
  { id: 'sessions', label: text('Sessions'), icon: CalendarDays, group: 'workspace' },
  {
    id: 'recordings',
    label: text('Recordings'),
    icon: Film,
    group: 'workspace',
    urlAliases: ['recordings', 'media'],
  },
  { id: 'rooms', label: text('Rooms'), icon: DoorOpen, group: 'workspace' },
  { id: 'studio-assets', label: text('Studio Assets'), icon: Briefcase, group: 'workspace' },
  { id: 'monetize', label: text('Monetize'), icon: Tag, group: 'grow' },
  { id: 'branding', label: text('Branding'), icon: Palette, group: 'grow' },
  { id: 'analytics', label: text('Analytics'), icon: ChartColumn, group: 'grow' },
  {
    id: 'affiliate',
    label: text('Referrals & Rewards'),
    icon: Gift,
    group: 'grow',
    searchAliases: ['Affiliate'],
  },
  {
    id: 'agency',
    label: text('Manage Agency'),
    icon: Sparkles,
    group: 'grow',
    route: '/agency?tab=dashboard',
    onlyFor: 'agency',
  },
  { id: 'settings', label: text('Settings'), icon: Settings, group: 'account' },
  { id: 'support', label: text('Support'), icon: LifeBuoy, group: 'account' },
  {
    id: 'system',
    label: text('Platform Admin'),
    icon: Shield,
    group: 'admin',
    onlyFor: 'staff',
    alertBadge: true,
  },
  {
    id: 'rewards',
    label: text('Rewards'),
    icon: Coins,
    group: 'admin',
    route: '/RewardsAdmin',
    onlyFor: 'staff',
  },
]
