import { enableInlineVideoPlayback } from '@/components/chrome/enableInlineVideoPlayback'
import { silenceMediaStatistics } from '@/lib/guards/mediaStatistics'
import { installSafeDomMutations } from '@/lib/guards/safeDomMutations'
import { installTouchTapFix } from '@/lib/guards/touchTapFix'
import { isDesktopShellHost, isPhoneShellHost } from '@/lib/platform/hostKind'
import { loadWebFonts } from './loadWebFonts'
import { installStaleBuildGuard } from './stale-build/staleBuildGuard'
import { dropStaleReturnSnapshots } from '@/attendee/identity/returnSnapshot'

/** What every document needs before its first render. Called once. */
export function startUp(): void {
  installStaleBuildGuard()
  installSafeDomMutations()
  installTouchTapFix()
  silenceMediaStatistics()
  enableInlineVideoPlayback()
  loadWebFonts()
  dropStaleReturnSnapshots()
  if (isPhoneShellHost()) void import('./hosts/startInPhoneApp')
  if (isDesktopShellHost()) void import('./hosts/startInDesktopShell')
}
