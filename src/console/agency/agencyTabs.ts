/*
 * Defines the portal's tabs, the navigation that groups them and the props that each tab's page
 * receives. The list of ids is the source of the tab type, which the navigation and the page table
 * are checked against. It also describes the onboarding outcome that passes between the frame and
 * the pages.
 */
import {
  ChartColumn,
  CircleHelp,
  History,
  LayoutDashboard,
  type LucideIcon,
  Mail,
  Palette,
  Settings,
  Ticket,
  UserPlus,
  UserRound,
  Users,
} from 'lucide-react'
import type { AgencyPortalOverview, BulkOnboardResult } from '@protocol/partners/agency'
import { text } from '@/lib/language/translate'

/**
 * 'as const' keeps the literal ids, from which AgencyTab is derived. A new id must also be placed
 * in the navigation groups by hand, since the compiler doesn't notice one that is absent there.
 */
export const AGENCY_TAB_IDS = [
  'dashboard',
  'members',
  'communications',
  'usage',
  'branding',
  'bulk-onboard',
  'my-profile',
  'settings',
  'support',
  'help-support',
  'activity-log',
] as const
export type AgencyTab = (typeof AGENCY_TAB_IDS)[number]

interface NavGroup {
  label: string
  items: readonly { id: AgencyTab; label: string; icon: LucideIcon }[]
}

/**
 * The order here is that of the navigation and is independent of the id list: usage is second here
 * and fourth there.
 */
export const AGENCY_NAV_GROUPS: readonly NavGroup[] = [
  {
    label: text('Overview'),
    items: [
      { id: 'dashboard', label: text('Dashboard'), icon: LayoutDashboard },
      { id: 'usage', label: text('Usage'), icon: ChartColumn },
      { id: 'activity-log', label: text('Activity Log'), icon: History },
    ],
  },
  {
    label: text('Members'),
    items: [
      { id: 'members', label: text('Members'), icon: Users },
      { id: 'communications', label: text('Communications'), icon: Mail },
      { id: 'bulk-onboard', label: text('Bulk Onboard'), icon: UserPlus },
    ],
  },
  {
    label: text('Brand'),
    items: [
      { id: 'branding', label: text('Branding'), icon: Palette },
      { id: 'settings', label: text('Settings'), icon: Settings },
    ],
  },
  {
    label: text('Help'),
    items: [
      { id: 'support', label: text('Support Tickets'), icon: Ticket },
      { id: 'help-support', label: text('Help & Support'), icon: CircleHelp },
    ],
  },
  { label: text('Account'), items: [{ id: 'my-profile', label: text('My Profile'), icon: UserRound }] },
]

/** The last answer of the bulk onboarding. It outlives its tab. */
export interface OnboardingOutcome {
  /**
   * A preview and a commit have the same result type, so this is what tells them apart.
   */
  step: 'previewed' | 'committed'
  result: BulkOnboardResult
}

/** What the frame hands to the page of every tab. */
export interface AgencyPageProps {
  overview: AgencyPortalOverview
  onTabChange: (tab: AgencyTab) => void
  onboarding: OnboardingOutcome | null
  onOnboarding: (outcome: OnboardingOutcome | null) => void
}
