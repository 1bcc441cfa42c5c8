/*
 * Renders the bars above a page and decides for each whether it is hidden. The decision rests on
 * the class of the route, the pathname and whether a live session is on. The banners stay mounted
 * and are told to hide, rather than being left out.
 */
import { useSyncExternalStore } from 'react'
import { isRoomEntryPath } from '@protocol/addressBook'
import { ConfirmAddressBanner } from '@/components/chrome/ConfirmAddressBanner'
import { MfaGraceBanner } from '@/components/chrome/MfaGraceBanner'
import { NativeUpdateBanner } from '@/components/chrome/NativeUpdateBanner'
import { PlatformAnnouncementsBar } from '@/components/chrome/PlatformAnnouncementsBar'
import { isLiveSessionPage, subscribeLiveSession } from '@/lib/live/liveSession'
import { inQueries } from '../inQueries'
import { useFollowedSession } from '../listeners/useFollowedSession'
import type { RouteClass } from './classifyRoutePath'
import './pageBanners.css'

interface PageBannersProps {
  pathname: string
  route: RouteClass
}

/**
 * Compared with the route's page key, which is in lower case, so these must be too.
 */
const PAGES_WITHOUT_BANNERS = ['setup', 'presentationviewer']

/** What everybody signed in should know, above the page; never over somebody's live picture. */
function PageBanners({ pathname, route }: PageBannersProps) {
  // Renders again when a live session starts or ends, without a change of address.
  const isLive = useSyncExternalStore(subscribeLiveSession, isLiveSessionPage)
  useFollowedSession(!route.isPublicPage && !isLive)
  // Quiet pages hide the announcements and the grace notice. The address banner makes an exception
  // for a room's entry path, and the update banner looks at the live session alone.
  const isQuietPage =
    route.isPublicPage ||
    /^\/dashboard\/view-as\//i.test(pathname) ||
    PAGES_WITHOUT_BANNERS.includes(route.currentPageKey)
  return (
    <div className="chrome-bars">
      <PlatformAnnouncementsBar hidden={isQuietPage} />
      {/* Also at a room's door: the invitation may be to this room. */}
      <ConfirmAddressBanner hidden={isLive || (isQuietPage && !isRoomEntryPath(pathname))} />
      <MfaGraceBanner hidden={isQuietPage || isLive} />
      <NativeUpdateBanner hidden={isLive} />
    </div>
  )
}

export default inQueries(PageBanners)
