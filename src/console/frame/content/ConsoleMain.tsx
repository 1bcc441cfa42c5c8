/*
 * Lays out the scrolling content: the pull indicator, a card that leads back to a live session,
 * and the shown section inside its error boundary. The address drives it, as its query may carry
 * the way back and its screen gives the key of `<main>`. Pulling and the section meet only in the
 * query cache: a pull refetches what the mounted parts use, and they render again from there.
 */
import { useQueryClient } from '@tanstack/react-query'
import { ArrowLeft, RefreshCw } from 'lucide-react'
import type { MouseEvent } from 'react'
import { Link, useNavigate } from 'react-router'
import { listOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { isRoomLive } from '@/dashboard/rooms/room'
import { findSessionRoom, resolveSessionRoomId } from '@/dashboard/sessions/sessionRooms'
import { cn } from '@/lib/look/classNames'
import { useIsNarrowViewport } from '@/lib/look/mediaQueries'
import { getDesktopBridge } from '@/lib/platform/desktopBridge'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useConsoleAccess } from '../../access/WorkspaceProvider'
import { useAllRooms } from '../../data/rooms'
import { readWayBack } from '../../navigation/consoleAddress'
import { CONSOLE_SECTIONS } from '../../navigation/sections'
import { useConsoleAddress } from '../../navigation/useConsoleAddress'
import { findScreen } from '../../sections/screens'
import { SectionScreen } from '../../sections/SectionScreen'
import { LiveDot } from '../marks'
import { AdminTabErrorBoundary } from './AdminTabErrorBoundary'
import { PULL_THRESHOLD_PX, usePullToRefresh } from './usePullToRefresh'

/** Whether the session still runs that the host came from. A room outside the lists may be open. */
function useIsStillOpen(path: string): boolean {
  const { rooms } = useAllRooms()
  // The way back is only a path, so it is passed as the `meeting_link` of a session to find the
  // room by the sessions' own lookup.
  const roomId = resolveSessionRoomId({ meeting_link: path }, rooms, { fallbackSessionId: false })
  const room = findSessionRoom({ room_id: roomId }, rooms)
  // A room that its last person has left can be entered again for a minute, and still names its run.
  return !room || isRoomLive(room) || listOf(room.runStarts).length > 0
}

/**
 * Takes the path and label that `readWayBack` found, and renders nothing once the room is known to
 * have ended.
 */
function LiveSessionLink({ path, label }: { path: string; label: string }) {
  const t = useRoomTranslation()
  const navigate = useNavigate()
  const isOpen = useIsStillOpen(path)
  /** In the desktop shell the room may still be open in another window. */
  async function focusLiveWindow(event: MouseEvent) {
    const focusLiveSession = getDesktopBridge()?.focusLiveSession
    // Without a desktop bridge the link navigates as usual, and a click with a modifier key keeps
    // its browser meaning, such as a new tab.
    if (!focusLiveSession || event.ctrlKey || event.metaKey || event.shiftKey || event.altKey) return
    // This must come before the first `await`: the link checks for a prevented default as soon as
    // the handler returns, and would otherwise navigate while the other window is being looked
    // for.
    event.preventDefault()
    // A rejected call counts as "no window found", so the room then opens here.
    if (!(await focusLiveSession(path).catch(() => false))) await navigate(path)
  }
  if (!isOpen) return null
  return (
    <Card className="mb-6 flex flex-wrap items-center gap-4 border-success/30 bg-success/6 p-4">
      <LiveDot />
      <div className="min-w-0 flex-1 basis-56">
        <p className="font-medium">{t('You can jump back into your live room at any time.')}</p>
        <p className="text-muted-foreground">
          {t('Your {label} is still one click away while you review admin settings.', {
            label: t(label).toLowerCase(),
          })}
        </p>
      </div>
      <Button asChild variant="outline">
        <Link to={path} onClick={(event) => void focusLiveWindow(event)}>
          <ArrowLeft aria-hidden />
          {t('Back to {label}', { label: t(label) })}
        </Link>
      </Button>
    </Card>
  )
}

/**
 * The distance sets height, turn and opacity together. At 36 px the icon is turned by 108° and
 * half opaque; at the threshold of 72 px it is fully opaque, the sign that letting go will
 * refresh.
 */
const PullIndicator = ({ distance, isRefreshing }: { distance: number; isRefreshing: boolean }) => (
  <div aria-hidden className="grid place-items-center overflow-hidden" style={{ height: distance }}>
    <RefreshCw
      className={cn('size-5 text-primary', isRefreshing && 'animate-spin [animation-duration:0.8s]')}
      style={{ rotate: `${distance * 3}deg`, opacity: distance / PULL_THRESHOLD_PX }}
    />
  </div>
)

/** The scrolling area with the shown section. */
export function ConsoleMain() {
  const cache = useQueryClient()
  const t = useRoomTranslation()
  const address = useConsoleAddress()
  const { tabAccessUnresolved } = useConsoleAccess()
  // `scrollRef` is a state setter, so when a new key replaces `<main>`, the hook sees the new
  // element and moves its listeners there.
  const { scrollRef, pullDistance, isRefreshing } = usePullToRefresh({
    enabled: useIsNarrowViewport(),
    // The promise must be returned, as the indicator spins until it settles. Queries that no
    // mounted component uses are left alone.
    onRefresh: () => cache.refetchQueries({ type: 'active' }),
  })
  const wayBack = tabAccessUnresolved ? null : readWayBack(address.query)
  return (
    // The key starts each screen afresh: at its top, and without the failure of the one before.
    <main
      key={findScreen(address).row}
      ref={scrollRef}
      aria-label={t(CONSOLE_SECTIONS[address.section].title)}
      className="hv-admin-main relative min-h-0 scroll-pt-4 flex-1 overflow-y-auto overscroll-y-contain"
    >
      {pullDistance > 0 && <PullIndicator distance={pullDistance} isRefreshing={isRefreshing} />}
      <div className="hv-section mx-auto max-w-450 p-4 pb-12 md:px-6 md:pt-6 lg:px-8">
        {wayBack && <LiveSessionLink {...wayBack} />}
        <AdminTabErrorBoundary>
          <SectionScreen />
        </AdminTabErrorBoundary>
      </div>
    </main>
  )
}
