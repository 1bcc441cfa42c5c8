/*
 * Frames the pages of the agency portal with navigation, a header and the agency's look. The
 * active tab and its change handler come from the parent and are handed down to a sidebar on wide
 * screens or a drawer on narrow ones. Colors and font are derived from the overview, while light
 * or dark comes from the portal's own stored theme. Both are set on the outermost element, so the
 * navigation, the header and the page inherit them.
 */
import { ArrowLeft, Bell, Menu, Moon, Sun, X } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { Link } from 'react-router'
import type { AgencyPortalOverview } from '@protocol/partners/agency'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogClose, DialogTitle, DialogTrigger } from '@/components/ui/Dialog'
import { FloatingLayer, useFloatingContainer } from '@/components/ui/FloatingLayer'
import { SideSheetContent } from '@/components/ui/SideSheet'
import { askToLeave } from '@/lib/guards/waysOut'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useMediaQuery } from '@/lib/look/mediaQueries'
import { useGoogleFonts } from '@/lib/look/webFonts'
import { useAuth } from '@/lib/session/AuthProvider'
import { toast } from '@/lib/toasts/toast'
import { AGENCY_NAV_GROUPS, type AgencyTab } from '../agencyTabs'
import { normalizeAgencyBranding } from '../records/agencyRecords'
import { brandStyleOf } from '../records/brandLook'
import { AgencyLogo } from './AgencyLogo'
import { AgencyAvatar } from './pageParts'
import { useAgencyTheme } from './useAgencyTheme'

/**
 * The shell holds no tab of its own: a click reports the id through onTabChange, and the highlight
 * moves once the parent passes a new activeTab.
 */
interface NavigationProps {
  activeTab: AgencyTab
  onTabChange: (tab: AgencyTab) => void
  overview: AgencyPortalOverview
}

/**
 * Shared by the tab buttons, the back link and the drawer's close button, so their height and
 * focus ring stay alike. Touch screens get 44 pixels instead of 36.
 */
const NAV_ITEM =
  'focus-ring flex h-9 w-full items-center gap-3 rounded-lg px-3 text-left text-sm font-medium transition-colors pointer-coarse:h-11'
/**
 * The shades are the sidebar's text color at partial strength, not fixed grays. That color is
 * derived from the agency's sidebar color, so they follow a light or a dark sidebar.
 */
const RESTING_ITEM = 'text-sidebar-foreground/75 hover:bg-sidebar-foreground/10 hover:text-sidebar-foreground'

/**
 * Used by both the sidebar and the drawer. It scrolls by itself when the groups are taller than
 * the space left, so the logo above stays in view. The active button is marked by aria-current as
 * well as by color.
 */
function AgencyPortalNav({
  activeTab,
  onSelect,
}: {
  activeTab: AgencyTab
  onSelect: (tab: AgencyTab) => void
}) {
  const t = useTranslation()
  return (
    <nav aria-label={t('Agency portal navigation')} className="flex flex-col gap-5 overflow-y-auto p-3">
      {AGENCY_NAV_GROUPS.map((group) => (
        <div key={group.label} className="flex flex-col gap-0.5">
          <p className="px-3 pb-1 text-xs font-medium tracking-wider text-sidebar-foreground/55 uppercase">
            {t(group.label)}
          </p>
          {group.items.map(({ id, label, icon: Icon }) => (
            <button
              key={id}
              type="button"
              aria-current={id === activeTab ? 'page' : undefined}
              className={cn(NAV_ITEM, id === activeTab ? 'bg-primary text-primary-foreground' : RESTING_ITEM)}
              onClick={() => onSelect(id)}
            >
              <Icon aria-hidden className="size-4 shrink-0" />
              {t(label)}
            </button>
          ))}
        </div>
      ))}
    </nav>
  )
}

/**
 * The caller supplies the colors, since the link stands on the page background in the header but
 * on the sidebar color in the drawer. The w-auto is there to counter the full width in the shared
 * item style.
 */
function BackLink({ className }: { className: string }) {
  const t = useTranslation()
  return (
    <Link to="/Dashboard" className={cn(NAV_ITEM, 'w-auto shrink-0', className)}>
      <ArrowLeft aria-hidden className="size-4" />
      {t('Back to Dashboard')}
    </Link>
  )
}

/**
 * The sheet brings its own close button beside the logo, so the built-in one is turned off. Its
 * title is hidden from sight but names the dialog for screen readers.
 */
function NavigationDrawer({ activeTab, onTabChange, overview }: NavigationProps) {
  const t = useTranslation()
  // Held here and not left to the dialog, because choosing a tab must close the drawer too.
  // Closing by the dialog's own means arrives through onOpenChange.
  const [isOpen, setIsOpen] = useState(false)
  // The tab buttons are plain buttons that do not close a dialog, so the drawer is shut here
  // before the parent hears of the choice.
  function select(tab: AgencyTab) {
    setIsOpen(false)
    onTabChange(tab)
  }
  return (
    <Dialog open={isOpen} onOpenChange={setIsOpen}>
      <DialogTrigger asChild>
        <Button variant="ghost" size="icon" aria-label={t('Open navigation')}>
          <Menu />
        </Button>
      </DialogTrigger>
      <SideSheetContent
        side="left"
        container={useFloatingContainer()}
        closeButton={false}
        aria-describedby={undefined}
        className="w-72 gap-0 bg-sidebar p-0 pt-[env(safe-area-inset-top)] text-sidebar-foreground sm:p-0 sm:pt-[env(safe-area-inset-top)]"
      >
        <DialogTitle className="sr-only">{t('Agency portal navigation')}</DialogTitle>
        <div className="flex h-16 shrink-0 items-center justify-between gap-2 pr-2 pl-6">
          <AgencyLogo agency={overview.agency} />
          <DialogClose aria-label={t('Close navigation')} className={cn(NAV_ITEM, RESTING_ITEM, 'w-auto')}>
            <X aria-hidden className="size-4" />
          </DialogClose>
        </div>
        <BackLink className={cn(RESTING_ITEM, 'mx-3')} />
        <AgencyPortalNav activeTab={activeTab} onSelect={select} />
      </SideSheetContent>
    </Dialog>
  )
}

/** The portal has no notifications of its own; news of an agency come by mail. */
function NotificationsButton() {
  const t = useTranslation()
  return (
    <Button
      variant="ghost"
      size="icon"
      aria-label={t('Notifications')}
      onClick={() => toast.info(t('News about your agency comes by email. Choose which under Settings.'))}
    >
      <Bell />
    </Button>
  )
}

/** What stands around every page of the portal, in the agency's brand and in a light or dark look of its own. */
export function AgencyPortalShell({ children, ...navigation }: NavigationProps & { children: ReactNode }) {
  // The navigation props stay together in one object so that the drawer can receive them whole.
  const { activeTab, onTabChange, overview } = navigation
  // The avatar takes the user's name, then the email, then the agency's name, and skips empty
  // texts on the way.
  const { agency, user } = overview
  const t = useTranslation()
  // The log-out button hands this to askToLeave as a callback instead of calling it directly, so
  // the leave check comes first and decides whether it runs.
  const { logout } = useAuth()
  const [theme, toggleTheme] = useAgencyTheme()
  // Only one form of navigation is mounted at a time. Widening the window past 860 pixels removes
  // the drawer together with its open state, so it is closed when the window narrows again.
  const isNarrow = useMediaQuery('(max-width: 860px)')
  // Worked out anew at each render, so a refreshed overview changes the look without a reload.
  const { colors, fontFamily } = normalizeAgencyBranding(overview)
  // The style below only names the font; this call is what requests it. Both must get the same
  // normalized name.
  useGoogleFonts([fontFamily])
  // Tabs change inside the same shell, so the window would otherwise keep the scroll position of
  // the previous tab. It also runs once when the shell first appears.
  useEffect(() => {
    window.scrollTo(0, 0)
  }, [activeTab])

  const isDark = theme === 'dark'
  // The label names the look that a click leads to, as does the icon: a sun while it is dark.
  const switchLabel = isDark ? t('Switch to light mode') : t('Switch to dark mode')
  // The floating layer sits inside this element on purpose: what is mounted in it, such as the
  // drawer, inherits the brand variables and the theme class. Moved outside, it would lose both.
  return (
    <div
      data-theme={theme}
      style={brandStyleOf(colors, fontFamily)}
      className={cn(theme, 'flex min-h-dvh bg-background text-foreground')}
    >
      <FloatingLayer>
        {!isNarrow && (
          <aside className="sticky top-0 flex h-dvh w-64 shrink-0 flex-col border-r bg-sidebar text-sidebar-foreground">
            <div className="flex h-16 shrink-0 items-center px-6">
              <AgencyLogo agency={agency} />
            </div>
            <AgencyPortalNav activeTab={activeTab} onSelect={onTabChange} />
          </aside>
        )}
        <div className="min-w-0 flex-1">
          <header className="sticky top-0 z-20 box-content flex h-16 items-center gap-1 border-b bg-background/90 px-2 pt-[env(safe-area-inset-top)] backdrop-blur sm:px-5">
            {isNarrow ? (
              <>
                <NavigationDrawer {...navigation} />
                <AgencyLogo agency={agency} />
              </>
            ) : (
              <BackLink className="text-muted-foreground hover:text-foreground" />
            )}
            <span className="flex-1" />
            <Button
              variant="ghost"
              size="icon"
              aria-label={switchLabel}
              title={switchLabel}
              aria-pressed={isDark}
              onClick={toggleTheme}
            >
              {isDark ? <Sun /> : <Moon />}
            </Button>
            <NotificationsButton />
            <Button
              variant="ghost"
              size="icon"
              className="mr-2 rounded-full"
              aria-label={t('Log out')}
              title={t('Log out')}
              onClick={() => void askToLeave(() => void logout())}
            >
              <AgencyAvatar name={user?.name || user?.email || agency?.name} src={user?.avatarUrl} />
            </Button>
          </header>
          <main className="@container mx-auto flex max-w-page flex-col gap-6 px-4 py-6 sm:p-8">
            {children}
          </main>
        </div>
      </FloatingLayer>
    </div>
  )
}
