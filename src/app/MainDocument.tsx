import { Suspense } from 'react'
import { BrowserRouter } from 'react-router'
import { WhiteLabelBrandingProvider } from '@/lib/branding/WhiteLabelBrandingProvider'
import { AppLocaleProvider } from '@/lib/language/AppLocaleProvider'
import { overlaysAreDue } from '@/lib/dialogs/overlays'
import { isNativeApp } from '@/lib/platform/device'
import { AuthProvider } from '@/lib/session/AuthProvider'
import { RouteGate } from './gate/RouteGate'
import { AppUsageTracker } from './listeners/AppUsageTracker'
import { OwnerPageMark } from './listeners/OwnerPageMark'
import { SessionSideEffects } from './listeners/SessionSideEffects'
import { BuildUpdateNotifier } from './stale-build/BuildUpdateNotifier'
import { lazyExtra } from '@/lib/lazy/lazyPage'

/** Toasts and questions: nothing shows them before a page has something to say. */
const Overlays = lazyExtra(() => import('./Overlays'), overlaysAreDue)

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
            <BuildUpdateNotifier />
            <OwnerPageMark />
            <RouteGate />
            <Suspense>
              <Overlays />
            </Suspense>
          </AppLocaleProvider>
        </WhiteLabelBrandingProvider>
      </BrowserRouter>
      <SessionSideEffects />
    </AuthProvider>
  )
}
