/*
 * Lists, for each page with an address, the screens that a tour visits there. Fixed addresses are
 * plain strings; the others are functions that receive a finder and run when the screen is opened,
 * so ids, links and tokens come from the seed data of that moment. An entry without a person is
 * opened by a visitor who is not signed in, even where its function signs somebody in to look
 * something up. Pages with an empty list have no screen here. Entries for things that don't exist
 * name the refused requests that go with them.
 */
import { sendTestContract } from '../../../local-platform/contracts/testing/sendTestContract'
import type { PageKey } from '../../../protocol/addressBook'
import type { DOCUMENT_PAGES, OTHER_PAGES } from '../../../src/pages.config'
import type { TourScreen } from './TourScreen'

/**
 * The keys of three tables together. They are imported as types only, so the page configuration
 * isn't loaded when the tour runs.
 */
type AnyPage = PageKey | keyof typeof OTHER_PAGES | keyof typeof DOCUMENT_PAGES

/** The seven landing templates. Registration pages are drawn by the same ones. */
const TEMPLATES = {
  standard: 'Designing calm software',
  saas: 'Onboarding that pays for itself',
  promise: 'Close the deal on the first call',
  card: 'The remote offsite playbook',
  agenda: 'Customer research in a week',
  evergreen: 'Your first live launch',
  editorial: 'The craft of speaking live',
}

/** Every page with an address of its own. A new page fails the type check until it has a line here. */
export const PAGE_SCREENS: Record<AnyPage, readonly TourScreen[]> = {
  Login: [{ area: 'doors', name: 'sign-in', at: '/Login' }],
  SignUp: [{ area: 'doors', name: 'sign-up', at: '/SignUp' }],
  ForgotPassword: [{ area: 'doors', name: 'forgot-password', at: '/ForgotPassword' }],
  ResetPassword: [
    { area: 'doors', name: 'reset-without-link', at: '/ResetPassword' },
    {
      area: 'doors',
      name: 'reset-password',
      // The order matters: the recovery request needs the proof, and the mail must have been
      // requested before its link can be read. The request carries no token, as somebody who
      // forgot their password has none.
      async at(find) {
        const email = 'paula@example.com'
        const proof = await find.platform.proveHuman('recovery')
        await find.platform.call('POST', '/api/auth/recovery', { email }, undefined, proof)
        return find.linkFor(email, '/ResetPassword')
      },
    },
  ],
  AcceptInvite: [
    { area: 'doors', name: 'invite', at: (find) => find.linkFor('ines@example.com', '/invite/') },
    { area: 'doors', name: 'invite-gone', at: '/invite/nothing', refused: /invite\/nothing/ },
  ],
  MfaRecoveryAction: [{ area: 'doors', name: 'recovery-link', at: '/mfa/recovery' }],
  ZapOAuthAuthorize: [{ area: 'doors', name: 'connect-service', at: '/oauth/authorize' }],

  // These addresses show the console. Its sections are listed separately.
  Admin: [],
  Dashboard: [],
  Home: [],
  Landing: [],
  Setup: [],
  WebinarEvent: [],

  Onboarding: [{ area: 'home', name: 'onboarding', by: 'other', at: '/Onboarding' }],
  UserEvents: [{ area: 'sessions', name: 'events', by: 'host', at: '/UserEvents' }],
  NewEvent: [{ area: 'sessions', name: 'new-event', by: 'host', at: '/NewEvent' }],
  AdminRecording: [
    {
      area: 'recordings',
      name: 'recording',
      by: 'host',
      async at(find) {
        // Asked without a name, so as the demo host, who also opens the screen. The first
        // recording in the answer is used, whichever it is.
        const { recordings } = await find.get<{ recordings: { id: string; name?: string }[] }>(
          '/recording/user/list',
        )
        return `/Dashboard/recordings/${recordings[0]?.id}`
      },
    },
  ],
  BrandKitEditor: [
    { area: 'branding', name: 'new-kit', by: 'host', at: '/Dashboard/brand-kit/new' },
    {
      area: 'branding',
      name: 'kit',
      by: 'host',
      // The kit is looked up by its name among the demo host's records, so renaming it in the seed
      // makes this throw.
      at: async (find) => `/Dashboard/brand-kit/${await find.idOf('brand-kit', 'name', 'Lumen Labs')}/edit`,
    },
  ],
  Members: [{ area: 'settings', name: 'members', by: 'alma', at: '/Members' }],
  AffiliateDashboard: [{ area: 'referrals', name: 'affiliate-page', by: 'petra', at: '/AffiliateDashboard' }],
  CoHostDashboard: [{ area: 'referrals', name: 'cohost', by: 'cole', at: '/CoHostDashboard' }],
  ConversionTracking: [{ area: 'referrals', name: 'conversion', at: '/ConversionTracking' }],
  AdminAffiliates: [{ area: 'staff', name: 'affiliates-page', by: 'stella', at: '/AdminAffiliates' }],
  RewardsAdmin: [{ area: 'staff', name: 'rewards-page', by: 'stella', at: '/RewardsAdmin' }],
  AccountView: [
    {
      area: 'staff',
      name: 'account-view',
      by: 'stella',
      async at(find) {
        // Two accounts take part. Signing in without an email gives the demo host, whose id says
        // which account to view. The request is then sent as stella, the same person who opens the
        // screen, and the visit id in its answer completes the address.
        const { id } = (await find.platform.signIn()).user
        const { data } = await find.send<{ data: { visitId: string } }>(
          `/admin/platform/view-as/users/${String(id)}`,
          {},
          'stella',
        )
        return `/Dashboard/view-as/${data.visitId}`
      },
    },
  ],
  MeetingNotes: [{ area: 'assistant', name: 'notes', by: 'host', at: '/MeetingNotes' }],

  // The portal's tabs are listed separately.
  Agency: [],
  AgencySalesPage: [
    {
      area: 'agency',
      name: 'sales-page',
      async at(find) {
        // Signs in only to learn the id of alma's account. The browser that opens the page stays
        // signed out, as a customer's would be.
        const { id } = (await find.platform.signIn('alma@example.com')).user
        return `/agency-sales/${String(id)}`
      },
    },
  ],

  EventLanding: Object.entries(TEMPLATES).map(([name, title]) => ({
    area: 'public',
    name: `event-${name}`,
    // The key names the picture and the title finds the record: "saas" gives the screen
    // "event-saas" with the id of the event "Onboarding that pays for itself". A title that no
    // seeded event has throws when its screen is opened.
    at: async (find) => `/EventLanding?id=${await find.idOf('event', 'title', title)}`,
  })),
  Register: [
    {
      area: 'public',
      name: 'register',
      // Uses a title from the table above, but looks it up among scheduled meetings, not events.
      // The seed needs a record of both kinds with this title, so a change to it affects two
      // screens.
      at: async (find) => `/Register?webinar_id=${await find.sessionId(TEMPLATES.saas)}`,
    },
    { area: 'public', name: 'register-gone', at: '/Register?webinar_id=nothing', refused: /nothing/ },
  ],
  TextUpdatesSignup: [{ area: 'public', name: 'text-updates', at: '/text-updates' }],
  PromoLanding: [{ area: 'public', name: 'promo', at: '/r/petra-lindqvist' }],
  WhitelabelReferralRedirect: [],
  Checkout: [{ area: 'public', name: 'checkout', at: '/Checkout' }],
  CheckoutSuccess: [],
  PartnerCheckoutReturn: [
    { area: 'public', name: 'checkout-success', at: '/checkout/success' },
    { area: 'public', name: 'checkout-cancel', at: '/checkout/cancel' },
  ],

  WebinarLanding: [
    {
      area: 'attendee',
      name: 'webinar',
      at: async (find) => `/WebinarLanding?webinar_id=${await find.sessionId('Product tour')}`,
    },
  ],
  WebinarPublicLanding: [
    {
      area: 'attendee',
      name: 'public-webinar',
      // The same session as the entry above, shown by the other landing page.
      at: async (find) => `/WebinarPublicLanding?webinar_id=${await find.sessionId('Product tour')}`,
    },
  ],
  WaitingRoom: [
    {
      area: 'attendee',
      name: 'waiting-room',
      // Swaps just the path of the mailed link. Whatever follows it, which tells the page who is
      // coming, stays as it was sent.
      at: async (find) =>
        (await find.linkFor('rita@example.com', '/Viewer')).replace('/Viewer', '/WaitingRoom'),
    },
  ],
  Viewer: [
    { area: 'attendee', name: 'find-room', at: '/Viewer' },
    { area: 'attendee', name: 'viewer', at: (find) => find.linkFor('rita@example.com', '/Viewer') },
    {
      area: 'attendee',
      name: 'before-start',
      // The same address as the entry before; pressing "Join" leads on to what an attendee sees
      // next.
      at: (find) => find.linkFor('rita@example.com', '/Viewer'),
      press: ['Join'],
    },
    {
      area: 'attendee',
      name: 'queue',
      // Starts like the "waiting-room" screen and goes one step further by pressing "Join".
      at: async (find) =>
        (await find.linkFor('rita@example.com', '/Viewer')).replace('/Viewer', '/WaitingRoom'),
      press: ['Join'],
    },
  ],
  ExitPage: [
    { area: 'attendee', name: 'exit', at: '/ExitPage?reason=left' },
    { area: 'attendee', name: 'exit-ended', at: '/ExitPage?reason=ended' },
  ],
  Replay: [{ area: 'attendee', name: 'replay', at: '/recording/open-house' }],
  PostEventReplay: [
    {
      area: 'attendee',
      name: 'event-replay',
      // Needs a different session from the landing pages above, so both titles must stay in the
      // seed.
      at: async (find) => `/PostEventReplay?webinar_id=${await find.sessionId('Studio basics')}`,
    },
  ],
  SharedClip: [{ area: 'attendee', name: 'clip', at: '/shared/clip/clip-youtube' }],
  SharedPresentation: [
    { area: 'attendee', name: 'presentation-gone', at: '/shared/nothing', refused: /shared-presentations/ },
  ],

  ContractSignerV1: [
    {
      area: 'contracts',
      name: 'signing',
      // Sends a contract with the demo host's token each time the screen is opened, instead of
      // relying on a seeded one. The first signer's link is then cut down to its path. No person
      // is set, so the signer arrives through the link alone, without a session.
      async at(find) {
        const sender = { origin: find.platform.origin, token: await find.tokenOf() }
        const { signers } = await sendTestContract(sender, { name: 'Studio lease' })
        return signers[0].link.replace(find.platform.origin, '')
      },
    },
  ],
  ContractSignerUnavailable: [{ area: 'contracts', name: 'signing-gone', at: '/contracts/v1/sign/' }],
  ContractSigner: [
    { area: 'contracts', name: 'uploaded-gone', at: '/contracts/sign/nothing', refused: /public-sign/ },
  ],

  WarmHandoffClaim: [
    { area: 'clinic', name: 'claim-gone', at: '/handoff/claim/nothing', refused: /warm-handoff/ },
  ],
  WarmHandoffThanks: [{ area: 'clinic', name: 'claim-thanks', at: '/handoff/thanks' }],

  Studio: [
    { area: 'studio', name: 'prejoin', at: '/demo' },
    { area: 'studio', name: 'prejoin-host', by: 'host', at: '/demo' },
    { area: 'studio', name: 'password', at: '/secret' },
    { area: 'studio', name: 'room-unknown', at: '/no-such-room', refused: /no-such-room/ },
  ],
  RecordingRender: [],
}
