import { LayoutDashboard } from 'lucide-react'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { isMobileOrTabletBrowser, isMobileRuntime, isNativeApp } from '@/lib/platform/device'
import { openLinkInNewTab } from '@/lib/studio/openLinkInNewTab'
import { StudioControl } from '../../controls/StudioControl'
import { leaveRoom } from '../../session/leaving/leaveRoom'
import type { Studio } from '../../state/Studio'
import { useStudio } from '../../state/useStudio'
import { sessionTypeCaption } from '../topBarWords'

/**
 * The address of a tab in the console, with the way back to the meeting. A clinic's invite is in
 * the fragment, which isn't passed on, so a new tab gets no way back.
 */
function dashboardAddress(shownType: string, tab: string): string {
  const { pathname, search, hash } = window.location
  const canReturn = isMobileRuntime() || !new URLSearchParams(hash.slice(1)).has('visitInvite')
  const query = new URLSearchParams({
    ...(canReturn && {
      returnTo: pathname + search,
      returnLabel: sessionTypeCaption(shownType).toLowerCase(),
    }),
    ...(tab !== 'dashboard' && { tab }),
  })
  return createPageUrl('Dashboard') + (query.size > 0 ? `?${query}` : '')
}

async function leaveFor(studio: Studio, destination: string): Promise<void> {
  const question = {
    title: text('Leave the session to open the dashboard?'),
    confirmLabel: text('Leave'),
    cancelLabel: text('Cancel'),
    tone: 'warning',
  } as const
  if (await confirmDialog(question)) await leaveRoom(studio, destination)
}

/**
 * Opens the console in a new tab. On a phone it replaces the meeting, which the person then leaves.
 */
function openDashboard(studio: Studio, tab = 'dashboard'): void {
  openLinkInNewTab({
    url: dashboardAddress(studio.role.get().shownType, tab),
    isMobile: isMobileOrTabletBrowser(),
    isNative: isNativeApp(),
    onNavigateAway: (url) => void leaveFor(studio, url),
  })
}

export function DashboardControl() {
  const t = useTranslation()
  const studio = useStudio()
  return (
    <StudioControl icon={LayoutDashboard} caption={t('Dashboard')} onClick={() => openDashboard(studio)} />
  )
}
