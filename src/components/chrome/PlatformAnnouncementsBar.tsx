/*
 * Fetches the active announcements for a signed-in user and slides each one in or out above the
 * page. A row is open while the bar is active, the user hasn't closed this wording and the
 * server's time lies within the announcement's times. Closing is recorded twice: in browser
 * storage or a module variable for later mounts, and in the component's state, which makes the row
 * leave at once.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { unwrapList } from '@/lib/api/answers'
import { apiRequest } from '@/lib/api/apiRequest'
import { useAuth } from '@/lib/session/AuthProvider'
import { serverNow } from '@/lib/time/serverNow'
import { AnnouncementRow } from './announcements/AnnouncementRow'
import {
  isClosed,
  isInItsTime,
  readDismissed,
  storeDismissed,
  withClosed,
  type ClosedAnnouncements,
  type PlatformAnnouncement,
} from './announcements/announcements'
import { SlideDown } from './SlideDown'

const REFRESH_MS = 60_000
/**
 * Coming back to the window asks again only when the last answer is older than this.
 */
const FRESH_MS = 30_000
const CLOCK_MS = 30_000

/** Closed until the page is loaded again: for announcements that may not be dismissed for good. */
let hiddenForNow: ClosedAnnouncements = {}

/** The time, often enough for announcements to open and close without new data. */
function useSlowClock(isRunning: boolean): number {
  const [nowMs, setNowMs] = useState(serverNow)
  useEffect(() => {
    if (!isRunning) return
    const tick = () => setNowMs(serverNow())
    // Reads the time at once, because the state may be old after a pause in which no timer ran.
    tick()
    const timer = setInterval(tick, CLOCK_MS)
    return () => clearInterval(timer)
  }, [isRunning])
  return nowMs
}

export interface PlatformAnnouncementsBarProps {
  hidden?: boolean
}

/** News of the platform above every page, for people who are signed in. */
export function PlatformAnnouncementsBar({ hidden = false }: PlatformAnnouncementsBarProps) {
  const { isAuthenticated } = useAuth()
  const isActive = isAuthenticated && !hidden
  const nowMs = useSlowClock(isActive)
  // Merged once per mount; hiddenForNow is included so that a remount within the same page load
  // doesn't bring hidden rows back.
  const [closed, setClosed] = useState(() => ({ ...readDismissed(), ...hiddenForNow }))
  const { data: announcements = [] } = useQuery({
    queryKey: ['platform-announcements', 'active'],
    queryFn: async ({ signal }) =>
      unwrapList<PlatformAnnouncement>(
        await apiRequest('GET', '/platform-announcements/active', null, { signal }),
      ),
    enabled: isActive,
    refetchInterval: REFRESH_MS,
    refetchOnWindowFocus: true,
    staleTime: FRESH_MS,
  })

  const close = (announcement: PlatformAnnouncement) => {
    // Only an explicit false takes the temporary way; null or a missing flag is stored. Storage is
    // read afresh instead of using `closed`, which also holds the temporary entries and may lack
    // what another tab has stored since.
    if (announcement.dismissible === false) hiddenForNow = withClosed(hiddenForNow, announcement)
    else storeDismissed(withClosed(readDismissed(), announcement))
    setClosed((current) => withClosed(current, announcement))
  }

  return (
    <div role="status">
      {announcements.map((announcement) => (
        <SlideDown
          key={announcement.id}
          isOpen={isActive && !isClosed(closed, announcement) && isInItsTime(announcement, nowMs)}
        >
          <AnnouncementRow announcement={announcement} onClose={() => close(announcement)} />
        </SlideDown>
      ))}
    </div>
  )
}
