/*
 * Maps addresses to pages. Pages with a key get their route from the list of keys, inside the
 * shared layout; the others are written out one by one, and a few addresses only redirect. React
 * Router picks the most specific match whatever the order of the routes, so the room route for a
 * single segment and the final catch-all get what nothing else claims. The table also sets the
 * scroll position when the pathname changes, so it has to be rendered inside a router.
 */
import { type ReactNode, useEffectEvent, useLayoutEffect } from 'react'
import { Navigate, Route, Routes, useLocation, useNavigationType, useParams } from 'react-router'
import { isTakenSegment, PAGE_KEYS, type PageKey } from '@protocol/addressBook'
import { PageLayout } from '@/components/chrome/PageLayout'
import { useWhiteLabelBranding } from '@/lib/branding/WhiteLabelBrandingProvider'
import { createPageUrl } from '@/lib/links/pageUrl'
import { useAuth } from '@/lib/session/AuthProvider'
import { DEV_PAGES, NotFoundPage, OTHER_PAGES, PAGE_REGISTRY, PAGES } from '@/pages.config'

/** Pages with routes of their own below. */
const SPECIAL_PAGES: readonly PageKey[] = ['Admin', 'Landing']

function inLayout(name: string, page: ReactNode): ReactNode {
  return <PageLayout currentPageName={name}>{page}</PageLayout>
}

function registryPage(key: PageKey): ReactNode {
  // Held in a capitalised constant, because JSX would take a lower-case name for an HTML element.
  const Page = PAGES[key]
  return inLayout(key, <Page />)
}

/** The root leads to the main page; on an agency's own site, visitors see what the agency sells. */
function RootPage() {
  // Undefined when there is no branding or it names no account; both cases end in the redirect
  // below.
  const accountId = useWhiteLabelBranding()?.accountId
  const { isAuthenticated } = useAuth()
  if (accountId && !isAuthenticated) return <OTHER_PAGES.AgencySalesPage accountId={accountId} />
  // Replaces the entry for the root. If it stayed in the history, Back would land on it and be
  // sent forward again.
  return <Navigate to={createPageUrl(PAGE_REGISTRY.mainPage)} replace />
}

/** A path of one segment is a room, unless the segment can never be a room's name. */
function RoomLinkPage() {
  const { roomId = '' } = useParams()
  // The page is rendered in place, so the address stays as it was typed: `/my-room` shows the
  // studio under `/my-room`, while `/oauth` is taken and shows the not-found page.
  return isTakenSegment(roomId) ? <NotFoundPage /> : registryPage('Studio')
}

/** Redirects an older address of a page to its present one, with query and fragment. */
function MovedPage({ to }: { to: (id: string) => string }) {
  const { id = '' } = useParams()
  const { search, hash } = useLocation()
  // `useParams` returns the id decoded, so it is encoded again; otherwise an id such as `a%2Fb`
  // would become `a/b` and split into two segments. `search` and `hash` bring their own `?` and
  // `#`, or are empty, so they can simply be appended.
  return <Navigate to={to(encodeURIComponent(id)) + search + hash} replace />
}

/** Shows a page that was opened by a link from its top. After Back, the browser returns to where the person was. */
function useTopOfPage() {
  const { pathname } = useLocation()
  const navigationType = useNavigationType()
  // An effect event sees the latest navigation type without being a reason to run the effect. As a
  // dependency, a change from `POP` to `PUSH` would scroll to the top even when just the query had
  // changed.
  const showTop = useEffectEvent(() => {
    // `POP` is also the type of the first load, so a reloaded page keeps the place that the
    // browser restores.
    if (navigationType !== 'POP') window.scrollTo(0, 0)
  })
  // Runs before the browser paints, so the new page is not seen at the scroll position of the old
  // one. A change from `?edit=e` to `?edit=f` leaves the pathname alone and does not scroll.
  useLayoutEffect(() => showTop(), [pathname])
}

export function RouteTable() {
  useTopOfPage()
  return (
    <Routes>
      <Route path="/" element={<RootPage />} />
      <Route path="/Landing" element={<Navigate to="/Dashboard" replace />} />
      <Route path="/Admin" element={<PAGES.Admin />} />
      <Route path="/Admin/*" element={<PAGES.Admin />} />
      {PAGE_KEYS.filter((key) => !SPECIAL_PAGES.includes(key)).map((key) => (
        <Route key={key} path={createPageUrl(key)} element={registryPage(key)} />
      ))}

      <Route path="/agency" element={<OTHER_PAGES.Agency />} />
      <Route path="/agency-sales/:accountId" element={<OTHER_PAGES.AgencySalesPage />} />
      <Route path="/Dashboard/view-as/:visitId" element={<OTHER_PAGES.AccountView />} />
      <Route
        path="/Dashboard/brand-kit/new"
        element={inLayout('Dashboard', <OTHER_PAGES.BrandKitEditor />)}
      />
      <Route
        path="/Dashboard/brand-kit/:id/edit"
        element={inLayout('Dashboard', <OTHER_PAGES.BrandKitEditor />)}
      />
      <Route
        path="/Dashboard/recordings/:recordingId"
        element={inLayout('AdminRecording', <OTHER_PAGES.AdminRecording />)}
      />
      <Route
        path="/admin/recordings/:id"
        element={<MovedPage to={(id) => `/Dashboard/recordings/${id}`} />}
      />

      <Route path="/recording/:shareToken" element={registryPage('Replay')} />
      <Route path="/recording-preview/:id" element={<MovedPage to={(id) => `/recording/${id}`} />} />
      <Route path="/shared/clip/:shareToken" element={registryPage('SharedClip')} />
      <Route path="/shared/:shareCode" element={registryPage('SharedPresentation')} />

      <Route path="/text-updates" element={<OTHER_PAGES.TextUpdatesSignup />} />
      <Route path="/invite/:token" element={<OTHER_PAGES.AcceptInvite />} />
      <Route path="/handoff/claim/:token" element={<OTHER_PAGES.WarmHandoffClaim />} />
      <Route path="/handoff/thanks" element={<OTHER_PAGES.WarmHandoffThanks />} />
      <Route path="/checkout/success" element={<OTHER_PAGES.PartnerCheckoutReturn outcome="success" />} />
      <Route path="/checkout/cancel" element={<OTHER_PAGES.PartnerCheckoutReturn outcome="cancel" />} />
      <Route path="/oauth/authorize" element={<OTHER_PAGES.ZapOAuthAuthorize />} />
      <Route path="/contracts/sign/:token" element={<OTHER_PAGES.ContractSigner />} />
      <Route path="/r/:slug/whitelabel" element={<PAGES.WhitelabelReferralRedirect />} />
      <Route path="/r/:slug" element={<PAGES.PromoLanding />} />
      <Route path="/webinar/:roomId/event" element={<OTHER_PAGES.WebinarEvent />} />

      {DEV_PAGES.map(({ path, Page }) => (
        <Route key={path} path={path} element={<Page />} />
      ))}
      <Route path="/:roomId" element={<RoomLinkPage />} />
      <Route path="*" element={<NotFoundPage />} />
    </Routes>
  )
}
