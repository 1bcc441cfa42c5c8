/*
 * Decides what a visitor sees at an address: the page, a screen about the session, or a notice
 * when the page is refused inside a frame. The frame is checked first, and the session is looked
 * at only after that. The inner gate gathers user, address, branding and deletion news, has
 * `decideGateView` choose a view, and renders it. Buttons on the session screens call back into
 * the session, and the gate decides anew when its state changes.
 */
import { Suspense, useEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { loadMfaEnrollmentGate } from '@/components/chrome/mfa-grace/loadMfaEnrollmentGate'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { useBrandingContext } from '@/lib/branding/WhiteLabelBrandingProvider'
import { lazyExtra, lazyPage } from '@/lib/lazy/lazyPage'
import { isCustomDomainHost } from '@/lib/links/isCustomDomainHost'
import { createPageUrl } from '@/lib/links/pageUrl'
import { isNativeApp } from '@/lib/platform/device'
import { ACCOUNT_DELETION_STATUS_EVENT, type AccountDeletionStatus } from '@/lib/session/accountDeletion'
import { useAuth } from '@/lib/session/AuthProvider'
import { waitsForItsUser } from '@/lib/session/endSession'
import { getUserId, type User } from '@/lib/session/user'
import { FramedPage } from '@/pages.config'
import { isRefusedInFrame } from '../isRefusedInFrame'
import { PageErrorBoundary } from '../PageErrorBoundary'
import { RouteTable } from '../RouteTable'
import { classifyRoutePath } from './classifyRoutePath'
import { decideGateView } from './gateView'
import {
  AccountChangedScreen,
  SessionEndedScreen,
  SessionVerifyFailedScreen,
  SignInAgainCover,
  SignedOutScreen,
} from './SessionScreens'

/**
 * `lazyPage` is given a module with a default export here, so the named export is wrapped as one.
 */
const AccountDeletionScreen = lazyPage(async () => ({
  default: (await import('@/components/session/AccountDeletionScreen')).AccountDeletionScreen,
}))
const MfaEnrollmentGate = lazyPage(async () => ({ default: await loadMfaEnrollmentGate() }))

/** Not part of the first load: the page comes first. */
const PageBanners = lazyExtra(() => import('./PageBanners'))

/** What the page heard about the deletion of this user's account; a notice for somebody else does not count. */
function useDeletionNotice(user: User | null): AccountDeletionStatus | null {
  const userId = getUserId(user)
  const [notice, setNotice] = useState<{ userId: string; status: AccountDeletionStatus } | null>(null)
  useEffect(() => {
    const onStatus = (event: Event) => {
      const status = (event as CustomEvent<AccountDeletionStatus | null>).detail
      // Stores the status with the id of the user it was heard for. An event without a status
      // changes nothing.
      if (status) setNotice({ userId, status })
    }
    window.addEventListener(ACCOUNT_DELETION_STATUS_EVENT, onStatus)
    // The effect runs again for each new user id; an old listener would go on stamping notices
    // with the id of the user before.
    return () => window.removeEventListener(ACCOUNT_DELETION_STATUS_EVENT, onStatus)
  }, [userId])
  // Compared while rendering, so not even one render shows the old notice to a new user. After a
  // notice for `first`, the user `second` gets null.
  return notice?.userId === userId ? notice.status : null
}

/** Leads to the sign-in page, once for each address, and back here afterwards. */
function SignInRedirect({ returnTo }: { returnTo: string }) {
  const navigate = useNavigate()
  useEffect(() => {
    // Navigates in an effect, since rendering must not change the address. Replacing the entry
    // keeps Back from returning to the guarded page and being redirected again.
    // `/Dashboard?tab=elements#x` is passed on as `%2FDashboard%3Ftab%3Delements%23x`.
    void navigate(`${createPageUrl('Login')}?returnTo=${encodeURIComponent(returnTo)}`, { replace: true })
  }, [navigate, returnTo])
  return <LoaderScene variant="screen" />
}

/** Shows the page, or what has to happen first. */
function OwnGate() {
  const { user, isAuthenticated, isLoadingAuth, authError, checkAppState, logout, navigateToLogin } =
    useAuth()
  const { pathname, search, hash } = useLocation()
  const brand = useBrandingContext()
  const deletionNotice = useDeletionNotice(user)
  const address = pathname + search + hash
  // The flag says whether the site belongs to an agency's account; it makes the root a public
  // page.
  const route = classifyRoutePath(pathname, !!brand?.branding?.accountId)
  // True while the page is kept for its earlier user, though another account has signed in. It
  // goes into the decision and later picks the wording of the cover.
  const isWaiting = authError?.type === 'account_changed' && waitsForItsUser()
  // On a custom domain the branding may still be resolving. Until it is known, the root would
  // count as a private page, so the decision is told that the answer is pending.
  const view = decideGateView({
    pathname,
    route,
    user,
    isAuthenticated,
    isLoadingAuth,
    authError,
    deletionNotice,
    isWaiting,
    isBrandPending: !!brand?.isResolving && isCustomDomainHost(),
  })
  // Public pages show banners only in the phone app, or to users who must confirm their address.
  const hasBanners = !route.isPublicPage || isNativeApp() || Boolean(user?.awaitsProof)
  const loading = <LoaderScene variant="screen" />

  switch (view.show) {
    case 'account-deletion':
      return (
        <Suspense fallback={loading}>
          <AccountDeletionScreen initialStatus={view.status} />
        </Suspense>
      )
    case 'signed-out':
      return <SignedOutScreen />
    case 'session-ended':
      return <SessionEndedScreen onSignIn={navigateToLogin} />
    case 'loading':
      return loading
    // After the enrolment the session is checked again; its new state, not this screen, opens the
    // page.
    case 'mfa-enrollment':
      return (
        <Suspense fallback={loading}>
          <MfaEnrollmentGate onVerified={() => void checkAppState()} onSignOut={() => void logout()} />
        </Suspense>
      )
    case 'profile-unavailable':
      return (
        <SessionVerifyFailedScreen onRetry={() => void checkAppState()} onSignOut={() => void logout()} />
      )
    case 'account-changed':
      return <AccountChangedScreen />
    // Passes query and fragment along, so the visitor comes back to the same tab and place.
    case 'sign-in':
      return <SignInRedirect returnTo={address} />
    // The cover is placed beside the page, not in its stead: the route table stays mounted, and
    // with it what somebody was writing. The banners have a `Suspense` of their own without a
    // fallback, so the page does not wait for them.
    case 'page':
      return (
        <>
          {(isWaiting || authError?.type === 'sign_in_again') && <SignInAgainCover isTaken={isWaiting} />}
          {hasBanners && (
            <Suspense>
              <PageBanners pathname={pathname} route={route} />
            </Suspense>
          )}
          <PageErrorBoundary resetKey={address}>
            <LoadBoundary pending={loading}>
              <RouteTable />
            </LoadBoundary>
          </PageErrorBoundary>
        </>
      )
  }
}

/** Stands between the visitor and the pages. On a stage, where something could lie over them, none of their buttons show. */
export function RouteGate() {
  const { pathname } = useLocation()
  // The rest is a component of its own because hooks can't follow an early return. This way none
  // of its session hooks or redirects run for a refused page.
  if (!isRefusedInFrame(pathname)) return <OwnGate />
  return (
    <PageErrorBoundary resetKey={pathname}>
      <LoadBoundary pending={<LoaderScene variant="screen" />}>
        <FramedPage />
      </LoadBoundary>
    </PageErrorBoundary>
  )
}
