import { Suspense } from 'react'
import { BrowserRouter } from 'react-router'
import { WhiteLabelBrandingProvider } from '@/lib/branding/WhiteLabelBrandingProvider'
import { overlaysAreDue } from '@/lib/dialogs/overlays'
import { AppLocaleProvider } from '@/lib/language/AppLocaleProvider'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { isNativeApp } from '@/lib/platform/device'
import { AuthProvider } from '@/lib/session/AuthProvider'
import { RouteGate } from './gate/RouteGate'
import { AppUsageTracker } from './listeners/AppUsageTracker'
import { OwnerPageMark } from './listeners/OwnerPageMark'
import { SessionSideEffects } from './listeners/SessionSideEffects'

/** Toasts and questions. They load when something calls for them, or once the page is idle. */
const Overlays = lazyExtra(() => import('./Overlays'), overlaysAreDue)

/** Loads late: a newer build matters only to people who have had the page open for long. */
const BuildUpdateNotifier = lazyExtra(
  async () => ({ default: (await import('./stale-build/BuildUpdateNotifier')).BuildUpdateNotifier }),
  overlaysAreDue,
)

const NativeDeepLinkListener = lazyExtra(() => import('./listeners/NativeDeepLinkListener'))

/** The application itself, with everything that its pages rely on. */
export function MainDocument() {
  return (
    <AuthProvider>
      <BrowserRouter>
        <Suspense>{isNativeApp() && <NativeDeepLinkListener />}</Suspense>
        <WhiteLabelBrandingProvider>
          <AppLocaleProvider>
            <AppUsageTracker />
            <OwnerPageMark />
            <RouteGate />
            <Suspense>
              <Overlays />
            </Suspense>
            <Suspense>
              <BuildUpdateNotifier />
            </Suspense>
          </AppLocaleProvider>
        </WhiteLabelBrandingProvider>
      </BrowserRouter>
      <SessionSideEffects />
    </AuthProvider>
  )
}
