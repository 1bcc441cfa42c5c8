import { RETURN_KEY_PREFIX } from '@/attendee/identity/viewerKeys'
import { enableInlineVideoPlayback } from '@/components/chrome/enableInlineVideoPlayback'
import { watchHistorySteps } from '@/lib/guards/historySteps'
import { installSafeDomMutations } from '@/lib/guards/safeDomMutations'
import { importSpare } from '@/lib/lazy/loadFailure'
import { isDesktopShellHost, isPhoneShellHost } from '@/lib/platform/hostKind'
import { listStorageKeys } from '@/lib/platform/storage'
import { keepKeyboardPlace } from './listeners/keepKeyboardPlace'
import { loadWebFonts } from './loadWebFonts'
import { installStaleBuildGuard } from './stale-build/staleBuildGuard'

/** Repairs lost and doubled taps on touch screens. Until it has loaded, taps work without it. */
const mendTaps = () =>
  importSpare(() => import('@/lib/guards/touchTapFix')).then(
    ({ installTouchTapFix }) => installTouchTapFix(),
    () => undefined,
  )

/** Removes old snapshots of viewers' seats, as they hold tokens. Few browsers have any. */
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
  enableInlineVideoPlayback()
  keepKeyboardPlace()
  loadWebFonts()
  if (listStorageKeys('localStorage', RETURN_KEY_PREFIX).length > 0) void dropReturnSnapshots()
  if (navigator.maxTouchPoints > 0) void mendTaps()
  if (isPhoneShellHost()) void import('./hosts/startInPhoneApp')
  if (isDesktopShellHost()) void import('./hosts/startInDesktopShell')
}
