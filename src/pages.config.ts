import type { ComponentType } from 'react'
import { MAIN_PAGE, type PageKey } from '@protocol/addressBook'
import { lazyPage } from '@/lib/lazy/lazyPage'

type ImportPage<Props> = () => Promise<{ default: ComponentType<Props> }>

/** A page that does without the query cache: doors, pages that ask nothing, and documents of their own. */
const plainPage = <Props extends object>(importPage: ImportPage<Props>) =>
  lazyPage(importPage, { pageEntry: true })

/** A page that asks the API through the query cache, which comes along with the first of them. */
const page = <Props extends object>(importPage: ImportPage<Props>) =>
  plainPage(async () => {
    const [module, { inQueries }] = await Promise.all([importPage(), import('@/app/inQueries')])
    return module.default ? { default: inQueries(module.default) } : module
  })

const PartnerCheckoutReturn = plainPage(() => import('@/elements/selling/PartnerCheckoutReturn'))

const RecipientSigningRoute = plainPage(() => import('@/contracts/signing/RecipientSigningRoute'))
const ConsolePage = page(() => import('@/console/ConsolePage'))

/** The pages whose address is their key. */
export const PAGES = {
  Login: plainPage(() => import('@/auth/sign-in/LoginPage')),
  SignUp: plainPage(() => import('@/auth/sign-up/SignUpPage')),
  ForgotPassword: plainPage(() => import('@/auth/password-reset/ForgotPasswordPage')),
  ResetPassword: plainPage(() => import('@/auth/password-reset/ResetPasswordPage')),
  Admin: ConsolePage,
  Dashboard: ConsolePage,
  AdminAffiliates: page(() => import('@/platform-admin/affiliates/AdminAffiliates')),
  AffiliateDashboard: page(() => import('@/console/referrals/AffiliateDashboard')),
  CoHostDashboard: page(() => import('@/console/cohost/CoHostDashboard')),
  ConversionTracking: page(() => import('@/console/referrals/ConversionTracking')),
  EventLanding: page(() => import('@/public/event-landing/EventLandingPage')),
  ExitPage: page(() => import('@/attendee/exit/ExitPage')),
  Home: page(() => import('@/console/redirects/HomeRedirect')),
  Landing: plainPage(() => import('@/public/pages/greeting/LandingPage')),
  MeetingNotes: page(() => import('@/assistant/notes/MeetingNotesPage')),
  Members: page(() => import('@/console/members/MembersPage')),
  NewEvent: page(() => import('@/dashboard/events/new-event/NewEventPage')),
  Onboarding: page(() => import('@/console/onboarding/OnboardingPage')),
  Register: page(() => import('@/public/register/RegisterPage')),
  Replay: page(() => import('@/attendee/replay/recording/ReplayPage')),
  RewardsAdmin: page(() => import('@/console/rewards/admin/RewardsAdmin')),
  Setup: page(() => import('@/console/redirects/SetupRedirect')),
  SharedClip: page(() => import('./attendee/shared-clip/SharedClipPage')),
  SharedPresentation: page(() => import('./elements/sharing/SharedPresentationPage')),
  Studio: page(() => import('@/studio/gate/StudioRouteGate')),
  UserEvents: page(() => import('@/dashboard/events/list/UserEventsPage')),
  Viewer: page(() => import('@/attendee/viewer/ViewerPage')),
  WaitingRoom: page(() => import('@/attendee/waiting-room/WaitingRoomPage')),
  WebinarLanding: page(() => import('@/attendee/landing/WebinarLandingPage')),
  WebinarPublicLanding: page(() => import('@/attendee/landing/WebinarPublicLandingPage')),
  PostEventReplay: page(() => import('@/attendee/replay/post-event/PostEventReplayPage')),
  Checkout: PartnerCheckoutReturn,
  CheckoutSuccess: PartnerCheckoutReturn,
  PromoLanding: plainPage(() => import('@/public/pages/promo/PromoLandingPage')),
  WhitelabelReferralRedirect: plainPage(() => import('@/auth/referral/WhitelabelReferralRedirect')),
} satisfies Record<PageKey, ComponentType>

export const PAGE_REGISTRY = { Pages: PAGES, mainPage: MAIN_PAGE } as const

/** The pages that the route table gives an address of their own. */
export const OTHER_PAGES = {
  Agency: page(() => import('@/console/agency/AgencyPage')),
  /** On an agency's own site the account is given; elsewhere it stands in the address. */
  AgencySalesPage: page(() => import('@/console/agency/AgencySalesPage')),
  AccountView: page(() => import('@/platform-admin/account-view/AccountView')),
  BrandKitEditor: page(() => import('@/dashboard/brand-kits/editor/BrandKitEditor')),
  AdminRecording: page(() => import('@/recordings/detail/AdminRecording')),
  TextUpdatesSignup: page(() => import('@/public/pages/text-updates/TextUpdatesSignupPage')),
  AcceptInvite: plainPage(() => import('@/auth/invite/AcceptInvitePage')),
  WarmHandoffClaim: page(() => import('@/clinic/claim/WarmHandoffClaimPage')),
  WarmHandoffThanks: plainPage(() => import('@/clinic/claim/WarmHandoffThanksPage')),
  PartnerCheckoutReturn,
  ZapOAuthAuthorize: plainPage(() => import('@/auth/authorize/ZapOAuthAuthorize')),
  ContractSigner: page(() => import('@/contracts/earlier/signer/ContractSigner')),
  WebinarEvent: page(() => import('@/attendee/landing/WebinarEventRedirect')),
}

/** What shows at an address that nothing else answers. */
export const NotFoundPage = plainPage(async () => ({
  default: (await import('@/components/chrome/PageNotFound')).PageNotFound,
}))

/** Shows in place of a page that must not open within another one. */
export const FramedPage = plainPage(async () => ({
  default: (await import('@/components/chrome/FramedNotice')).FramedNotice,
}))

/** The whole page in documents of their own, without session, query cache or branding around them. */
export const DOCUMENT_PAGES = {
  ContractSignerV1: RecipientSigningRoute,
  ContractSignerUnavailable: RecipientSigningRoute,
  RecordingRender: plainPage(() => import('@/compositor/RecordingRender')),
  MfaRecoveryAction: plainPage(() => import('@/auth/second-factor/recovery-action/MfaRecoveryAction')),
}

/** Pages for those who build the application. They are no part of a shipped build. */
export const DEV_PAGES: readonly { path: string; Page: ComponentType }[] = __DEV_PAGES__
  ? [{ path: '/__kit', Page: page(() => import('@/kit/KitPage')) }]
  : []
