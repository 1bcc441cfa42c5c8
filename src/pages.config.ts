import { MAIN_PAGE, type PageKey } from '@protocol/addressBook'
import type { ComponentType } from 'react'
import { lazyPage } from '@/lib/lazy/lazyPage'

const PartnerCheckoutReturn = lazyPage(() => import('@/elements/selling/PartnerCheckoutReturn'), {
  pageEntry: true,
})

const RecipientSigningRoute = lazyPage(() => import('@/contracts/signing/RecipientSigningRoute'), {
  pageEntry: true,
})
const ConsolePage = lazyPage(() => import('@/console/ConsolePage'), { pageEntry: true })

/** The pages whose address is their key. */
export const PAGES = {
  Login: lazyPage(() => import('@/auth/sign-in/LoginPage'), { pageEntry: true }),
  SignUp: lazyPage(() => import('@/auth/sign-up/SignUpPage'), { pageEntry: true }),
  ForgotPassword: lazyPage(() => import('@/auth/password-reset/ForgotPasswordPage'), { pageEntry: true }),
  ResetPassword: lazyPage(() => import('@/auth/password-reset/ResetPasswordPage'), { pageEntry: true }),
  Admin: ConsolePage,
  Dashboard: ConsolePage,
  AdminAffiliates: lazyPage(() => import('@/platform-admin/affiliates/AdminAffiliates'), { pageEntry: true }),
  AffiliateDashboard: lazyPage(() => import('@/console/referrals/AffiliateDashboard'), { pageEntry: true }),
  CoHostDashboard: lazyPage(() => import('@/console/cohost/CoHostDashboard'), { pageEntry: true }),
  ConversionTracking: lazyPage(() => import('@/console/referrals/ConversionTracking'), { pageEntry: true }),
  EventLanding: lazyPage(() => import('@/public/event-landing/EventLandingPage'), { pageEntry: true }),
  ExitPage: lazyPage(() => import('@/attendee/exit/ExitPage'), { pageEntry: true }),
  Home: lazyPage(() => import('@/console/redirects/HomeRedirect'), { pageEntry: true }),
  Landing: lazyPage(() => import('@/public/pages/greeting/LandingPage'), { pageEntry: true }),
  MeetingNotes: lazyPage(() => import('@/assistant/notes/MeetingNotesPage'), { pageEntry: true }),
  Members: lazyPage(() => import('@/console/members/MembersPage'), { pageEntry: true }),
  NewEvent: lazyPage(() => import('@/dashboard/events/new-event/NewEventPage'), { pageEntry: true }),
  Onboarding: lazyPage(() => import('@/console/onboarding/OnboardingPage'), { pageEntry: true }),
  Register: lazyPage(() => import('@/public/register/RegisterPage'), { pageEntry: true }),
  Replay: lazyPage(() => import('@/attendee/replay/recording/ReplayPage'), { pageEntry: true }),
  RewardsAdmin: lazyPage(() => import('@/console/rewards/admin/RewardsAdmin'), { pageEntry: true }),
  Setup: lazyPage(() => import('@/console/redirects/SetupRedirect'), { pageEntry: true }),
  SharedClip: lazyPage(() => import('./attendee/shared-clip/SharedClipPage'), { pageEntry: true }),
  SharedPresentation: lazyPage(() => import('./elements/sharing/SharedPresentationPage'), {
    pageEntry: true,
  }),
  Studio: lazyPage(() => import('@/studio/gate/StudioRouteGate'), { pageEntry: true }),
  UserEvents: lazyPage(() => import('@/dashboard/events/list/UserEventsPage'), { pageEntry: true }),
  Viewer: lazyPage(() => import('@/attendee/viewer/ViewerPage'), { pageEntry: true }),
  WaitingRoom: lazyPage(() => import('@/attendee/waiting-room/WaitingRoomPage'), { pageEntry: true }),
  WebinarLanding: lazyPage(() => import('@/attendee/landing/WebinarLandingPage'), { pageEntry: true }),
  WebinarPublicLanding: lazyPage(() => import('@/attendee/landing/WebinarPublicLandingPage'), {
    pageEntry: true,
  }),
  PostEventReplay: lazyPage(() => import('@/attendee/replay/post-event/PostEventReplayPage'), {
    pageEntry: true,
  }),
  Checkout: PartnerCheckoutReturn,
  CheckoutSuccess: PartnerCheckoutReturn,
  PromoLanding: lazyPage(() => import('@/public/pages/promo/PromoLandingPage'), { pageEntry: true }),
  WhitelabelReferralRedirect: lazyPage(() => import('@/auth/referral/WhitelabelReferralRedirect'), {
    pageEntry: true,
  }),
} satisfies Record<PageKey, ComponentType>

export const PAGE_REGISTRY = { Pages: PAGES, mainPage: MAIN_PAGE } as const

/** The pages that the route table gives an address of their own. */
export const OTHER_PAGES = {
  Agency: lazyPage(() => import('@/console/agency/AgencyPage'), { pageEntry: true }),
  /** On an agency's own site the account is given; elsewhere it stands in the address. */
  AgencySalesPage: lazyPage(() => import('@/console/agency/AgencySalesPage'), { pageEntry: true }),
  AccountView: lazyPage(() => import('@/platform-admin/account-view/AccountView'), { pageEntry: true }),
  BrandKitEditor: lazyPage(() => import('@/dashboard/brand-kits/editor/BrandKitEditor'), { pageEntry: true }),
  AdminRecording: lazyPage(() => import('@/recordings/detail/AdminRecording'), { pageEntry: true }),
  TextUpdatesSignup: lazyPage(() => import('@/public/pages/text-updates/TextUpdatesSignupPage'), {
    pageEntry: true,
  }),
  AcceptInvite: lazyPage(() => import('@/auth/invite/AcceptInvitePage'), { pageEntry: true }),
  WarmHandoffClaim: lazyPage(() => import('@/clinic/claim/WarmHandoffClaimPage'), { pageEntry: true }),
  WarmHandoffThanks: lazyPage(() => import('@/clinic/claim/WarmHandoffThanksPage'), { pageEntry: true }),
  PartnerCheckoutReturn,
  ZapOAuthAuthorize: lazyPage(() => import('@/auth/authorize/ZapOAuthAuthorize'), { pageEntry: true }),
  ContractSigner: lazyPage(() => import('@/contracts/earlier/signer/ContractSigner'), { pageEntry: true }),
  WebinarEvent: lazyPage(() => import('@/attendee/landing/WebinarEventRedirect'), { pageEntry: true }),
}

/** The whole page in documents of their own, without session, query cache or branding around them. */
export const DOCUMENT_PAGES = {
  ContractSignerV1: RecipientSigningRoute,
  ContractSignerUnavailable: RecipientSigningRoute,
  RecordingRender: lazyPage(() => import('@/compositor/RecordingRender'), { pageEntry: true }),
  MfaRecoveryAction: lazyPage(() => import('@/auth/second-factor/recovery-action/MfaRecoveryAction'), {
    pageEntry: true,
  }),
}

/** Pages for those who build the application. They are no part of a shipped build. */
export const DEV_PAGES: readonly { path: string; Page: ComponentType }[] = __DEV_PAGES__
  ? [{ path: '/__kit', Page: lazyPage(() => import('@/kit/KitPage')) }]
  : []
