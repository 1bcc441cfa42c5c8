/*
 * Defines the tabs of the staff console and decides which role may open which. The address code
 * looks up a requested id in the list, the layout draws its navigation from it, and the console
 * renders the found tab's `Screen`. `canOpenPlatformTab` is asked both for the navigation and for
 * a tab reached by its address, so hiding a tab and refusing it follow one rule. Screens are
 * imported lazily.
 */
import {
  Activity,
  Bell,
  Bot,
  CircleDollarSign,
  DoorOpen,
  Handshake,
  History,
  ListChecks,
  Share2,
  Wallet,
  KeyRound,
  LayoutDashboard,
  type LucideIcon,
  Megaphone,
  ScrollText,
  Ticket,
  Users,
} from 'lucide-react'
import type { ComponentType } from 'react'
import { AFFILIATE_PROGRAM_ENABLED } from '@/console/access/sectionAccess'
import { text } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'

/** What the frame hands to every tab. */
export interface StaffTabProps {
  /**
   * The role from the server's answer, or `admin` where that answer names none.
   */
  role: string
  canWrite: boolean
  /**
   * True only if the server answered exactly `true`, whereas `canWrite` accepts any truthy value.
   */
  canViewAccounts: boolean
  /**
   * Derived from the role and the program's switch, not sent by the server.
   */
  canSeeAffiliateAdmin: boolean
  /** Opens a user's detail in the users tab. */
  onSelectUser: (userId: string) => void
}

/**
 * The flags are `true` or absent, so an entry without flags is open to every role that gets into
 * the console.
 */
export interface PlatformAdminTab {
  /**
   * Stands in the address as `platformTab`, so renaming one breaks existing links.
   * `staffAddress.ts` also spells out `users`, `partners`, `alerts` and `audit`.
   */
  id: string
  label: string
  icon: LucideIcon
  Screen: ComponentType<StaffTabProps>
  /**
   * Has no effect beside `payoutFeature`, which is decided first.
   */
  requiresSuperAdmin?: true
  /** Exists only while the affiliate program is on. */
  affiliateFeature?: true
  /** Never listed; it opens by its address, for whoever sees the affiliate administration. */
  payoutFeature?: true
}

const screen = lazyPage<StaffTabProps>
/**
 * The three affiliate screens are named exports of one module. This picks one by name and presents
 * it as the `default` export, the shape that the other screens' modules have.
 */
const affiliateScreen = (name: 'AffiliatesTab' | 'AlertsTab' | 'PayoutsTab') =>
  screen(async () => ({ default: (await import('../affiliates/staffTabs'))[name] }))

/**
 * The fallback for an unknown id and the target when a role may not open a tab. It must therefore
 * stay free of flags: if a role were refused here, the console would redirect to the very tab it
 * had just refused.
 */
export const DASHBOARD_TAB: PlatformAdminTab = {
  id: 'dashboard',
  label: text('Dashboard'),
  icon: LayoutDashboard,
  Screen: screen(() => import('../operations/PlatformDashboard')),
}

/** The tabs of the staff console, in the order of its navigation. */
export const PLATFORM_ADMIN_TABS: readonly PlatformAdminTab[] = [
  DASHBOARD_TAB,
  { id: 'users', label: text('Users'), icon: Users, Screen: screen(() => import('../users/UsersTab')) },
  {
    id: 'support-tickets',
    label: text('Support tickets'),
    icon: Ticket,
    Screen: screen(() => import('../support/PlatformSupportTickets')),
  },
  {
    id: 'mfa-help',
    label: text('2FA help'),
    icon: KeyRound,
    Screen: screen(() => import('../support/PlatformMfaHelpRequests')),
  },
  {
    id: 'alerts',
    label: text('Alerts'),
    icon: Bell,
    Screen: affiliateScreen('AlertsTab'),
    requiresSuperAdmin: true,
  },
  {
    id: 'announcements',
    label: text('News Bar'),
    icon: Megaphone,
    Screen: screen(() => import('../announcements/PlatformAnnouncements')),
  },
  {
    id: 'rooms',
    label: text('Rooms'),
    icon: DoorOpen,
    Screen: screen(() => import('../operations/PlatformRoomsPanel')),
  },
  {
    id: 'partners',
    label: text('Partners'),
    icon: Handshake,
    Screen: screen(() => import('../operations/PartnersPanel')),
  },
  {
    id: 'affiliates',
    label: text('Affiliates'),
    icon: Share2,
    Screen: affiliateScreen('AffiliatesTab'),
    requiresSuperAdmin: true,
    affiliateFeature: true,
  },
  {
    id: 'payouts',
    label: text('Payouts'),
    icon: Wallet,
    Screen: affiliateScreen('PayoutsTab'),
    payoutFeature: true,
  },
  {
    id: 'audit',
    label: text('Audit Log'),
    icon: ScrollText,
    Screen: screen(() => import('../operations/PlatformAuditLog')),
  },
  {
    id: 'costs',
    label: text('Costs'),
    icon: CircleDollarSign,
    Screen: screen(() => import('../operations/CostsPanel')),
  },
  {
    id: 'health',
    label: text('Health'),
    icon: Activity,
    Screen: screen(() => import('../operations/health/HealthPanel')),
  },
  {
    id: 'launch-checklist',
    label: text('Launch checklist'),
    icon: ListChecks,
    Screen: screen(() => import('../operations/checklist/LaunchChecklistPanel')),
  },
  {
    id: 'changelog',
    label: text('Changelog'),
    icon: History,
    Screen: screen(() => import('../operations/ChangelogPanel')),
  },
  {
    id: 'support',
    label: text('Pellix'),
    icon: Bot,
    Screen: screen(() => import('../pellix/PlatformSupportChat')),
  },
]

export const canSeeAffiliateAdmin = (role: string): boolean =>
  AFFILIATE_PROGRAM_ENABLED && role === 'super_admin'

/** Whether the role may be shown a tab. */
export function canOpenPlatformTab(tab: PlatformAdminTab, role: string): boolean {
  // Must come first and return: the `payouts` entry carries neither of the other flags, so the
  // checks below would open it to every role.
  if (tab.payoutFeature) return canSeeAffiliateAdmin(role)
  // With the program off, `affiliates` is closed even to a super admin, while `alerts`, which
  // lacks this flag, stays open to them.
  if (tab.affiliateFeature && !AFFILIATE_PROGRAM_ENABLED) return false
  // The role `admin` may open `rooms` but not `alerts`.
  return !tab.requiresSuperAdmin || role === 'super_admin'
}
