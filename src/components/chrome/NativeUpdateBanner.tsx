/*
 * Offers an app update when the store has a version with native video and the installed app lacks
 * it. The platform gives the store address, and a query asks the server whether that platform's
 * store has the newer version yet. The bar opens only on a yes, and its main button leads to the
 * store.
 */
import { useQuery } from '@tanstack/react-query'
import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { apiRequest } from '@/lib/api/apiRequest'
import { useTranslation } from '@/lib/language/translate'
import { getNativePlatform, type NativePlatform } from '@/lib/platform/device'
import { isNativePluginAvailable } from '@/lib/platform/nativePlugins'
import { openExternalLink } from '@/lib/platform/openLinks'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { ChromeBar } from './ChromeBar'
import { SlideDown } from './SlideDown'

/**
 * Half an hour, 1,800,000 ms, in which a cached answer is used again without a new request.
 */
const FRESH_MS = 30 * 60_000
/** Phone apps that can show native video bring this plugin. */
const NATIVE_VIDEO_PLUGIN = 'NativeMeeting'

/**
 * The web has no store, and a build may leave an address unset; both give undefined, which turns
 * off the query and the banner.
 */
const storeUrlOf = (platform: NativePlatform): string | undefined =>
  ({ ios: BUILD_ENV.IOS_APP_STORE_URL, android: BUILD_ENV.ANDROID_APP_STORE_URL, web: undefined })[platform]

/** Stores release an app in waves; only they know whether this platform can have the newer one yet. */
async function isNewerAppInStore(platform: NativePlatform): Promise<boolean> {
  const answer = await apiRequest<{ hasNativeVideo?: unknown }>(
    'GET',
    `/native-app/store-version?platform=${platform}`,
    null,
    { skipAuth: true },
  )
  // Only a literal true counts. A missing field or a string such as "true" means no update.
  return answer.hasNativeVideo === true
}

export interface NativeUpdateBannerProps {
  hidden?: boolean
}

/** Tells users of an older phone app that the store has one with better video. */
export function NativeUpdateBanner({ hidden = false }: NativeUpdateBannerProps) {
  const t = useTranslation()
  // Lives in this component alone, so "Later" lasts until the banner is mounted anew.
  const [isClosed, setIsClosed] = useState(false)
  const platform = getNativePlatform()
  const storeUrl = storeUrlOf(platform)
  // While the query is disabled, pending or failed without an earlier answer, `canUpdate` stays
  // false and the bar stays shut.
  const { data: canUpdate = false } = useQuery({
    queryKey: ['native-video-store-version', platform],
    queryFn: () => isNewerAppInStore(platform),
    enabled:
      !!storeUrl && isBuildFeatureEnabled('NATIVE_VIDEO') && !isNativePluginAvailable(NATIVE_VIDEO_PLUGIN),
    staleTime: FRESH_MS,
    retry: false,
  })
  // Must come after the hooks, which have to run in the same order on every render.
  if (!storeUrl) return null
  return (
    <SlideDown isOpen={canUpdate && !hidden && !isClosed}>
      <ChromeBar
        icon={Sparkles}
        tone="info"
        actions={
          <>
            <Button size="sm" variant="ghost" onClick={() => setIsClosed(true)}>
              {t('Later')}
            </Button>
            <Button size="sm" onClick={() => void openExternalLink(storeUrl)}>
              {t('Update')}
            </Button>
          </>
        }
      >
        <span role="status">{t('A new Halvo Studio is ready, with sharper video on your calls.')}</span>
      </ChromeBar>
    </SlideDown>
  )
}
