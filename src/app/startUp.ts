import { enableInlineVideoPlayback } from '@/components/chrome/enableInlineVideoPlayback'
import { watchHistorySteps } from '@/lib/guards/historySteps'
import { silenceMediaStatistics } from '@/lib/guards/mediaStatistics'
import { installSafeDomMutations } from '@/lib/guards/safeDomMutations'
import { isDesktopShellHost, isPhoneShellHost } from '@/lib/platform/hostKind'
import { importSpare } from '@/lib/lazy/loadFailure'
import { loadWebFonts } from './loadWebFonts'
import { installStaleBuildGuard } from './stale-build/staleBuildGuard'
import { RETURN_KEY_PREFIX } from '@/attendee/identity/viewerKeys'
import { listStorageKeys } from '@/lib/platform/storage'

/** Until it is there, a tap is what the browser makes of it. */
const mendTaps = () =>
  importSpare(() => import('@/lib/guards/touchTapFix')).then(
    ({ installTouchTapFix }) => installTouchTapFix(),
    () => undefined,
  )

/** What a closed tab left of a viewer's seat holds tokens; few browsers have any. */
const dropReturnSnapshots = () =>
  importSpare(() => import('@/attendee/identity/returnSnapshot')).then(
    ({ dropStaleReturnSnapshots }) => dropStaleReturnSnapshots(),
    () => undefined,
  )

/** What every document needs before its first render. Called once. */
export function startUp(): void {
  installStaleBuildGuard()
  installSafeDomMutations()
  watchHistorySteps()
  silenceMediaStatistics()
  enableInlineVideoPlayback()
  loadWebFonts()
  if (listStorageKeys('localStorage', RETURN_KEY_PREFIX).length > 0) void dropReturnSnapshots()
  if (navigator.maxTouchPoints > 0) void mendTaps()
  if (isPhoneShellHost()) void import('./hosts/startInPhoneApp')
  if (isDesktopShellHost()) void import('./hosts/startInDesktopShell')
}
