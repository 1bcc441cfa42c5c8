import { installSafeDomMutations } from '@/lib/guards/safeDomMutations'
import { installTouchTapFix } from '@/lib/guards/touchTapFix'
import { isDesktopShellHost, isPhoneShellHost } from '@/lib/hostKind'
import { installStaleBuildGuard } from './staleBuild/staleBuildGuard'

/** What every document needs before its first render. Called once. */
export function startUp(): void {
  installStaleBuildGuard()
  installSafeDomMutations()
  installTouchTapFix()
  if (isPhoneShellHost()) void import('./hosts/startInPhoneApp')
  if (isDesktopShellHost()) void import('./hosts/startInDesktopShell')
}
