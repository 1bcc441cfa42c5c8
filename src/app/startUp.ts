import { enableInlineVideoPlayback } from '@/components/chrome/enableInlineVideoPlayback'
import { silenceMediaStatistics } from '@/lib/guards/mediaStatistics'
import { installSafeDomMutations } from '@/lib/guards/safeDomMutations'
import { isDesktopShellHost, isPhoneShellHost } from '@/lib/platform/hostKind'
import { importSpare } from '@/lib/lazy/loadFailure'
import { loadWebFonts } from './loadWebFonts'
import { installStaleBuildGuard } from './stale-build/staleBuildGuard'
import { dropStaleReturnSnapshots } from '@/attendee/identity/returnSnapshot'

/** Until it is there, a tap is what the browser makes of it. */
const mendTaps = () =>
  importSpare(() => import('@/lib/guards/touchTapFix')).then(
    ({ installTouchTapFix }) => installTouchTapFix(),
    () => undefined,
  )

/** What every document needs before its first render. Called once. */
export function startUp(): void {
  installStaleBuildGuard()
  installSafeDomMutations()
  silenceMediaStatistics()
  enableInlineVideoPlayback()
  loadWebFonts()
  dropStaleReturnSnapshots()
  if (navigator.maxTouchPoints > 0) void mendTaps()
  if (isPhoneShellHost()) void import('./hosts/startInPhoneApp')
  if (isDesktopShellHost()) void import('./hosts/startInDesktopShell')
}
