import { useEffect, useState, useSyncExternalStore } from 'react'
import { useLocation } from 'react-router'
import { isPublicPath } from '@protocol/addressBook'
import { translate } from '@/lib/language/translate'
import { reloadWithCacheBust } from '@/lib/lazy/reloadPage'
import { isLiveSessionPage, subscribeLiveSession } from '@/lib/live/liveSession'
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

/** Offers a newer build to people who have had the page open since before its release. */
export function BuildUpdateNotifier() {
  const { pathname } = useLocation()
  const isLive = useSyncExternalStore(subscribeLiveSession, isLiveSessionPage)
  const [notice] = useState(makeNotice)
  // Visitors, guests and people at a door are in the middle of something that a reload would lose.
  const mayShow = !isLive && !isPublicPath(pathname)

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
      notice.offer(build)
    })
  }, [notice])

  return null
}
