/*
 * Draws the frame of the staff console: the role's badge, the navigation and the area for the open
 * tab. One filtered list of tabs feeds both the select for narrow frames and the buttons for wide
 * ones, so the two cannot differ. No choice is stored here: both report a tab's id through
 * `onTabChange`, and the new active tab comes back as a prop.
 */
import { ArrowUpRight, Crown, Shield } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { AFFILIATE_PROGRAM_ENABLED } from '@/console/access/sectionAccess'
import { REFERRALS_MANAGEMENT_TAB } from '@/console/referrals/program'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { AdminSelect } from '../kit/controls'
import { platformRoleLabel } from '../kit/formats'
import { canOpenPlatformTab, PLATFORM_ADMIN_TABS, type PlatformAdminTab } from './tabs'

interface NavButtonProps {
  tab: PlatformAdminTab
  isActive: boolean
  onClick: () => void
}

/**
 * The icon is renamed to a capitalized `Icon` because JSX takes a lowercase name for an HTML
 * element. `aria-current` tells screen readers what the colors show to the eye.
 */
function PlatformAdminNavButton({ tab: { icon: Icon, label }, isActive, onClick }: NavButtonProps) {
  const t = useTranslation()
  return (
    <button
      type="button"
      aria-current={isActive ? 'page' : undefined}
      onClick={onClick}
      className={cn(
        'focus-ring flex min-h-9 items-center gap-2.5 rounded-lg px-2.5 text-left text-sm font-medium transition-colors pointer-coarse:min-h-11',
        isActive ? 'bg-primary/15' : 'text-muted-foreground hover:bg-accent hover:text-foreground',
      )}
    >
      <Icon aria-hidden className={cn('size-4 shrink-0', isActive && 'text-highlight')} />
      {t(label)}
    </button>
  )
}

function StaffMark({ staffRole }: { staffRole: string }) {
  const t = useTranslation()
  // Just this exact role gets the crown and the stronger badge; any other value falls to the
  // secondary look.
  const isSuper = staffRole === 'super_admin'
  return (
    <div className="flex flex-wrap items-center justify-between gap-3 p-1">
      <div className="flex items-center gap-2.5">
        <span className="grid size-9 shrink-0 place-items-center rounded-xl bg-brand-gradient text-white">
          <Shield aria-hidden className="size-4.5" />
        </span>
        <div>
          <p className="text-xs text-muted-foreground">Halvo Studio</p>
          <p className="text-sm font-semibold">{t('Platform Admin')}</p>
        </div>
      </div>
      <p className="flex flex-wrap items-center justify-between gap-2 text-xs text-muted-foreground @4xl:w-full">
        {t('Role')}
        <Badge variant={isSuper ? 'default' : 'secondary'}>
          {isSuper && <Crown aria-hidden />}
          {t(platformRoleLabel(staffRole))}
        </Badge>
      </p>
    </div>
  )
}

/** Payout runs and orders live in the section "Referrals & Rewards"; this is the staff's way there. */
function PayoutsLink() {
  // The link's query replaces the whole current one, so `platformTab` and the other staff
  // parameters are dropped on the way. With `asChild` the button lends its look to the link, which
  // stays a real anchor.
  const t = useTranslation()
  return (
    <Button asChild variant="outline" size="sm" className="justify-between">
      <Link to={`?tab=${REFERRALS_MANAGEMENT_TAB}`}>
        {t('Referrals and payouts')}
        <ArrowUpRight aria-hidden />
      </Link>
    </Button>
  )
}

interface PlatformAdminLayoutProps {
  staffRole: string
  /**
   * Must be the id of a tab. It is compared with each tab's id to mark the current one and is also
   * the value of the select.
   */
  activeTab: string
  onTabChange: (tabId: string) => void
  children: ReactNode
}

/** The tabs beside the shown one; above it, as a select, where there is no room. */
export function PlatformAdminLayout({
  staffRole,
  activeTab,
  onTabChange,
  children,
}: PlatformAdminLayoutProps) {
  const t = useTranslation()
  // The tabs for payouts are opened only by links. The list contains them while they are shown.
  const isListed = (tab: PlatformAdminTab) => !tab.payoutFeature || tab.id === activeTab
  // Both tests must pass. For a super admin with the affiliate program on, `payouts` is missing
  // while the dashboard is open and present while `payouts` itself is open; otherwise the select
  // would hold a value that has no option. For the role `admin`, `alerts` and `affiliates` drop
  // out as well.
  const tabs = PLATFORM_ADMIN_TABS.filter((tab) => isListed(tab) && canOpenPlatformTab(tab, staffRole))
  return (
    <div className="@container">
      <div className="grid grid-cols-1 items-start gap-6 @4xl:grid-cols-[13rem_minmax(0,1fr)]">
        <aside className="flex flex-col gap-2 rounded-xl border bg-card p-2.5">
          <StaffMark staffRole={staffRole} />
          <AdminSelect
            className="@4xl:hidden"
            aria-label={t('Admin page')}
            value={activeTab}
            onChange={onTabChange}
            options={tabs.map(({ id, label }) => [id, t(label)])}
          />
          <nav
            aria-label={t('Platform administration')}
            className="hidden flex-col gap-0.5 border-t pt-2.5 @4xl:flex"
          >
            {tabs.map((tab) => (
              <PlatformAdminNavButton
                key={tab.id}
                tab={tab}
                isActive={tab.id === activeTab}
                onClick={() => onTabChange(tab.id)}
              />
            ))}
          </nav>
          {AFFILIATE_PROGRAM_ENABLED && <PayoutsLink />}
        </aside>
        <div className="@container flex min-w-0 flex-col gap-4">{children}</div>
      </div>
    </div>
  )
}
