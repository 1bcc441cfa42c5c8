import { useEffect, useState, useSyncExternalStore } from 'react'
import { useLocation } from 'react-router'
import { isPublicPath } from '@protocol/addressBook'
import { translate } from '@/lib/language/translate'
import { reloadWithCacheBust } from '@/lib/lazy/reloadPage'
import { hasRecentReloadFor, recordReloadAttempt } from '@/lib/lazy/reloadRecord'
import { isLiveSessionPage, subscribeLiveSession } from '@/lib/live/liveSession'
import { roomDoor } from '@/lib/live/roomDoor'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import { WEB_BUILD_INFO } from '@/lib/settings/buildEnv'
import { createBuildNotice } from './buildNotice'
import { watchForBuilds } from './watchForBuilds'

const NOTICE_ID = 'halvo-new-build'
/** Sonner itself: this notice needs neither the lanes of our `toast` nor its check for repeats. */
const loadToasts = () => import('sonner')

async function showNotice({ onLater }: { onLater: () => void }): Promise<void> {
  logger.info('[BuildUpdateNotifier] shown')
  const { toast } = await loadToasts()
  toast.info(translate('A new version is ready'), {
    id: NOTICE_ID,
    duration: Infinity,
    action: { label: translate('Reload'), onClick: () => reloadWithCacheBust() },
    cancel: { label: translate('Later'), onClick: onLater },
    onDismiss: onLater,
  })
}

async function hideNotice(): Promise<void> {
  logger.info('[BuildUpdateNotifier] hidden')
  const { toast } = await loadToasts()
  toast.dismiss(NOTICE_ID)
}

const makeNotice = () =>
  createBuildNotice({ show: (actions) => void showNotice(actions), hide: () => void hideNotice() })

/** At a room's door, a page that nobody has touched can be loaded anew, and one on which somebody only waits. */
function isFreeToReload(): boolean {
  const cost = roomDoor.get()
  return cost === 'nothing' || (cost !== null && navigator.userActivation?.hasBeenActive === false)
}

/**
 * Offers a newer build to people who have had the page open since before its release. At a room's door, the page takes
 * it by itself if that loses nothing.
 */
export function BuildUpdateNotifier() {
  const { pathname } = useLocation()
  const isLive = useSyncExternalStore(subscribeLiveSession, isLiveSessionPage)
  const [notice] = useState(makeNotice)
  const isAtDoor = useLive(roomDoor) !== null
  // Visitors are in the middle of something that a reload would lose. Whoever enters a room with an
  // earlier build would miss the parts of it that load later.
  const mayShow = !isLive && (isAtDoor || !isPublicPath(pathname))

  useEffect(() => notice.allow(mayShow), [notice, mayShow])
  useEffect(() => {
    if (!import.meta.env.PROD) return
    return watchForBuilds((build) => {
      logger.info(
        '[BuildUpdateNotifier] newer build detected',
        build.id,
        WEB_BUILD_INFO.id,
        location.pathname,
      )
      if (isFreeToReload() && !hasRecentReloadFor(WEB_BUILD_INFO.id)) {
        recordReloadAttempt(WEB_BUILD_INFO.id)
        reloadWithCacheBust()
      } else notice.offer(build)
    })
  }, [notice])

  return null
}
