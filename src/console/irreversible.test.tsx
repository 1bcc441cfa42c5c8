/*
 * Checks the questions asked before actions that are hard to take back. One table feeds
 * `walkQuestions`: each entry says what to show, which steps lead to the question, how the answers
 * are labelled and what a yes must send. Components are rendered directly, while hooks that ask by
 * themselves are wrapped with `asking`. The mocks supply a workspace and a live webinar, and
 * entries add canned API answers where their screen has to read something first.
 */
import { expect, vi } from 'vitest'
import { asking, walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { requestJson } from '@/lib/api/requestJson'
import type { AgencyPageProps } from './agency/agencyTabs'
import AgencyMembersPage from './agency/pages/AgencyMembersPage'
import { CohostManagementCard } from './analytics/cohosts/CohostManagementCard'
import { CampaignDialogs } from './campaigns/CampaignDialogs'
import { useCampaignActions } from './campaigns/list/useCampaigns'
import { ShareLinksTable } from './campaigns/share-links/ShareLinksTable'
import { LiveWebinarBanner } from './frame/live/LiveWebinarBanner'
import ApiKeysDialog from './integrations/api-keys/ApiKeysDialog'
import { type LinkedProvider, useDisconnect } from './integrations/disconnecting'
import { useRtmpChanges } from './integrations/stream-destinations/useRtmpChanges'
import { InboundWebhookCard } from './integrations/webhooks/inbound/InboundWebhookCard'
import { useOutboundWebhooks } from './integrations/webhooks/outbound/useOutboundWebhooks'
import type { ClientMember } from './members/membersApi'
import { type MemberActions, useMembers } from './members/useMembers'
import { useOrderActions } from './monetize/orders/useOrderActions'
import { ProductRow } from './monetize/products/ProductRow'
import { RefundDialog } from './monetize/refunds/RefundDialog'
import OnboardingPage from './onboarding/OnboardingPage'
import { PayoutRequestConfirmDialog } from './referrals/payouts/PayoutRequestConfirmDialog'
import { WithdrawalRequestsTab } from './rewards/admin/WithdrawalRequestsTab'
import { useMeetingWords } from './sessions/detail/useMeetingWords'
import DeleteAccountDialog from './settings/account/DeleteAccountDialog'
import { useTeamActions } from './settings/team/useTeamActions'

// Components that read the session find nobody signed in. Those that need a user get one from the
// workspace mock below.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
// `vi.mock` is hoisted above the imports, so the components below already load with this
// workspace.
vi.mock('./access/WorkspaceProvider', () => ({
  useWorkspace: () => ({
    user: { id: 'u1' },
    client: {
      // Goes on to the real `requestJson`, so that requests made through the workspace's client
      // can be checked like the others. Only the method and the path are passed on, so a body
      // given to `send` would not show up in `sends`.
      send: (_: unknown, method: string, path: string) => requestJson(path, { method }),
      // Runs the work directly and hands back its result. The first argument is ignored.
      change: (_: unknown, work: () => unknown) => work(),
    },
  }),
}))

// Replaces `useAgenda` alone and keeps the rest of the module real.
vi.mock('./data/sessions', async (original) => ({
  ...(await original<object>()),
  // WEBINAR is declared further down, while this mock is hoisted. That works because the constant
  // is read when the hook is called, not when the factory runs. The owner 'u1' is the user of the
  // workspace mock.
  useAgenda: () => ({
    now: new Date(),
    webinarAlerts: [{ id: WEBINAR, title: 'Launch', status: 'live', start: new Date(), ownerId: 'u1' }],
  }),
}))

/**
 * Two different ids of 24 characters, so an expected path also proves which of the two things was
 * changed.
 */
const [ID, WEBINAR] = ['a'.repeat(24), 'b'.repeat(24)]
/**
 * Stands in for callbacks that have to return a promise.
 */
const nothing = async () => {}

/**
 * Returns a function, so nothing is rendered until the entry's turn comes. `asking` takes the act
 * first and the hook second: the hook is called inside a callback because hooks may run only
 * during a render, and its result goes to the act.
 */
const disconnecting = (provider: LinkedProvider) => () =>
  asking(
    ({ ask }) => ask(),
    () => useDisconnect(provider, nothing),
  )
/**
 * Cast because the object has just a few of the type's fields. Add to it if a member action starts
 * to read more.
 */
const member = { id: ID, name: 'Ann', hasAccount: true } as ClientMember
/**
 * Wraps an act on the member actions for the suspend, flag and sign-out entries, which differ only
 * in the action they run.
 */
const onMembers = (act: (actions: MemberActions) => unknown) => () =>
  asking(({ actions }) => act(actions), useMembers)
/**
 * The status decides the question. 'active' is answered with Remove or Cancel and 'pending' with
 * Revoke or 'Keep it', yet both send the same DELETE.
 */
const onTeam = (status: string) => () =>
  asking(({ remove }) => remove({ id: ID, displayName: 'Ann', status } as never), useTeamActions)
/**
 * Picks the method by its name. After a rotation the hook takes `data.id` from the answer, so that
 * entry needs an API answer with a `data` object; without it, destructuring would throw.
 */
const onOutboundWebhook = (name: 'askToRotate' | 'askToDelete') => () =>
  asking((webhooks) => webhooks[name](ID), useOutboundWebhooks)
/**
 * With no webinars to look a title up in, the card speaks of a 'Deleted webinar'. The steps of
 * both inbound entries find their buttons by that wording.
 */
const inboundWebhook = () => (
  <InboundWebhookCard
    webhook={{ id: ID, enabled: true, url: 'https://x.org/in' } as never}
    webinars={[]}
    secret={undefined}
    onIssued={() => {}}
    onChanged={nothing}
  />
)
/**
 * One pending request, shared by approving and rejecting. Both entries open it with 'Review'.
 */
const withdrawals = {
  'GET /admin/rewards/withdrawals': () => ({ requests: [{ _id: ID, status: 'pending' }] }),
}
/**
 * Spread into two entries. The room has one co-host and one open invite, so the same card offers
 * both a removal and a cancellation.
 */
const cohosts = {
  shows: () => <CohostManagementCard meetingId="desk" />,
  api: {
    'GET /rooms/desk': () => ({
      data: { coHostPeople: [{ id: 'u1', name: 'Ann' }], coHostInviteEmails: ['bo@x.org'] },
    }),
  },
}

// The keys name the cases. A line in `sends` is made of the method, the path and the JSON body if
// there is one, so '{}' at the end means an empty object was sent, while a bare path means no
// body. Where the body goes on with fields that aren't checked, `expect.stringContaining` matches
// just its start. A step is either the label of something to press or a pair of a field's label
// and the text to type.
walkQuestions({
  'disconnect GoHighLevel': {
    shows: disconnecting('gohighlevel'),
    no: 'Cancel',
    yes: 'Disconnect',
    sends: ['POST /integrations/ghl/disconnect {}'],
  },
  'disconnect the calendar': {
    shows: disconnecting('google_calendar'),
    no: 'Cancel',
    yes: 'Disconnect',
    sends: ['DELETE /calendar/google'],
  },
  'disconnect Quenta': {
    shows: disconnecting('quenta'),
    no: 'Cancel',
    yes: 'Disconnect',
    sends: ['POST /integrations/quenta/disconnect {}'],
  },
  'revoke the connections of Zapier': {
    shows: disconnecting('zapier'),
    no: 'Cancel',
    yes: 'Revoke',
    sends: ['DELETE /integrations/zapier/connections'],
  },
  'disconnect Stripe': {
    shows: disconnecting('stripe_connect'),
    no: 'Cancel',
    yes: 'Disconnect',
    sends: ['POST /integrations/stripe/disconnect'],
  },
  'delete a stream destination': {
    // The label ends up in the answer: 'Main' gives 'Delete Main'. An empty `destinations` is
    // enough, because the destination to delete is handed straight to `askToDelete`.
    shows: () =>
      asking(
        ({ askToDelete }) => askToDelete({ id: ID, label: 'Main' } as never),
        () =>
          useRtmpChanges({
            provider: 'youtube',
            destinations: [],
            onRefresh: async () => true,
            onDraftChange: () => {},
            onClose: () => {},
          }),
      ),
    no: 'Keep it',
    yes: 'Delete Main',
    sends: [`DELETE /streaming/destinations/${ID}`],
  },
  'rotate the secret of a webhook': {
    shows: onOutboundWebhook('askToRotate'),
    no: 'Keep it',
    yes: 'Rotate',
    sends: [`POST /webhooks/${ID}/rotate-secret`],
    api: { '*': () => ({ data: { id: ID } }) },
  },
  'delete a webhook': {
    shows: onOutboundWebhook('askToDelete'),
    no: 'Keep it',
    yes: 'Delete',
    sends: [`DELETE /webhooks/${ID}`],
  },
  'rotate the secret of an inbound webhook': {
    shows: inboundWebhook,
    steps: ['Rotate secret for Deleted webinar'],
    no: 'Keep it',
    yes: 'Rotate',
    sends: [`POST /inbound-webhooks/${ID}/rotate-secret`],
  },
  'delete an inbound webhook': {
    shows: inboundWebhook,
    steps: ['Delete inbound webhook for Deleted webinar'],
    no: 'Keep it',
    yes: 'Delete',
    sends: [`DELETE /inbound-webhooks/${ID}`],
  },
  'revoke an API key': {
    // The key's name is part of the button's label, so the step 'Revoke Till' can work only after
    // the list from the canned answer has loaded.
    shows: () => <ApiKeysDialog onClose={() => {}} />,
    steps: ['Revoke Till'],
    no: 'Keep active',
    yes: 'Revoke key',
    sends: [`DELETE /api-keys/${ID}`],
    api: { 'GET /api-keys': () => ({ data: [{ id: ID, name: 'Till', isWorking: true }] }) },
  },
  'suspend a member': {
    shows: onMembers(({ changeStatus }) => changeStatus.run(member, 'suspend')),
    no: 'Cancel',
    yes: 'Suspend',
    sends: [`POST /members/${ID}/suspend {"reason":"Suspended by admin","notifyMember":false}`],
  },
  'suspend several members': {
    shows: onMembers(({ changeMany }) => changeMany.run([ID], 'suspend', () => {})),
    no: 'Cancel',
    yes: 'Suspend',
    sends: [`POST /members/${ID}/suspend {"reason":"Bulk suspended by admin","notifyMember":false}`],
  },
  'flag several members': {
    shows: onMembers(({ changeMany }) => changeMany.run([ID], 'flag', () => {})),
    no: 'Cancel',
    yes: 'Flag',
    sends: [`POST /members/${ID}/flag {"reason":"Bulk flagged by admin","details":""}`],
  },
  'sign a member out': {
    shows: onMembers(({ forceLogout }) => forceLogout.run(member)),
    no: 'Cancel',
    yes: 'Force Logout',
    sends: [`POST /members/${ID}/force-logout`],
  },
  'remove somebody from the team': {
    shows: onTeam('active'),
    no: 'Cancel',
    yes: 'Remove',
    sends: [`DELETE /team/members/${ID}`],
  },
  'revoke an invitation': {
    shows: onTeam('pending'),
    no: 'Keep it',
    yes: 'Revoke',
    sends: [`DELETE /team/members/${ID}`],
  },
  'mark a webinar as ended': {
    // Takes no props: its webinar comes from the mocked `useAgenda`, hence WEBINAR and not ID in
    // the path.
    shows: () => <LiveWebinarBanner />,
    steps: ['Mark ended'],
    no: 'Keep active',
    yes: 'Mark as ended',
    sends: [expect.stringContaining(`PUT /entities/scheduled-meeting/${WEBINAR} {"status":"completed",`)],
  },
  'suspend a member of an agency': {
    // An empty `overview` and a cast replace the other props of an agency page. The member to
    // suspend comes from the canned answer.
    shows: () => <AgencyMembersPage {...({ overview: {} } as AgencyPageProps)} />,
    steps: ['Suspend'],
    no: 'Cancel',
    yes: 'Suspend',
    sends: [`PATCH /agency/members/${ID} {"status":"suspended"}`],
    api: {
      'GET /agency/members': () => ({
        members: [{ id: ID, name: 'Ann', email: 'ann@x.org', status: 'active' }],
      }),
    },
  },
  'request a payout': {
    // The dialog sends nothing by itself. It calls `onConfirm`, and `note` records the word
    // 'request', which takes the place of a request in `sends`. There are no steps because the
    // dialog is already the question.
    shows: (note) => (
      <PayoutRequestConfirmDialog
        amount="$50"
        offer={{ destination: 'ann@x.org', valueCents: 5000, feeCents: null } as never}
        run={{ payDate: '2027-01-15', cutoff: '2027-01-10' } as never}
        isBusy={false}
        error=""
        onConfirm={() => note('request')}
        onClose={() => {}}
      />
    ),
    steps: [],
    no: 'Cancel',
    yes: 'Confirm request',
    sends: ['request'],
  },
  'remove a co-host': {
    ...cohosts,
    steps: ['Remove co-host Ann'],
    no: 'Keep co-host',
    yes: 'Remove co-host',
    sends: ['POST /meeting/update-cohost {"meetingId":"desk","targetUserId":"u1","action":"demote"}'],
  },
  'cancel the invite of a co-host': {
    ...cohosts,
    steps: ['Cancel the co-host invite for bo@x.org'],
    no: 'Keep invite',
    yes: 'Cancel invite',
    sends: ['DELETE /rooms/desk/cohost-invites/bo%40x.org'],
  },
  'delete a transcript': {
    // Two different paths are given, so the expected 'DELETE /session' shows that the session's
    // path is used and the recording's isn't.
    shows: () =>
      asking(
        ({ askToDelete }) => askToDelete(),
        () => useMeetingWords({ ofSession: '/session', ofRecording: '/rec' } as never),
      ),
    no: 'Keep it',
    yes: 'Delete transcript',
    sends: ['DELETE /session'],
  },
  'book an order as paid': {
    // Only the id of the order is given, and the new status is the second argument of `mark`,
    // which then appears in the body.
    shows: () =>
      asking(
        ({ mark }) => mark({ _id: ID } as never, 'paid'),
        () => useOrderActions({ refresh: () => {} } as never),
      ),
    no: 'Cancel',
    yes: 'Mark as Paid',
    sends: [`PATCH /commerce/orders/${ID} {"status":"paid"}`],
  },
  'refund an order': {
    // A partial refund: 5 typed out of a total of 20. The button must read '$5.00', and the body
    // carries minor units, so 5 dollars become 500 cents.
    shows: () => (
      <RefundDialog
        order={{ _id: ID, total: 20, currency: 'USD', paymentStatus: 'paid' } as never}
        onOpenChange={() => {}}
        onDone={() => {}}
      />
    ),
    steps: [['Amount to refund', '5']],
    no: 'Cancel',
    yes: 'Record $5.00 refund',
    sends: [expect.stringContaining(`POST /commerce/orders/${ID}/refunds {"amountMinor":500,`)],
  },
  'delete a product': {
    // The product's name is part of the label of its delete button, so the step has to read
    // 'Delete Print'.
    shows: () => (
      <ProductRow product={{ _id: ID, name: 'Print' } as never} onEdit={() => {}} onChanged={() => {}} />
    ),
    steps: ['Delete Print'],
    no: 'Keep product',
    yes: 'Delete product',
    sends: [`DELETE /commerce/products/${ID}`],
  },
  'approve a withdrawal': {
    // Has no `no`, since this entry names no label for a refusal. The notes are left blank and are
    // still sent, as an empty string.
    shows: () => <WithdrawalRequestsTab readOnly={false} />,
    steps: ['Review'],
    yes: 'Approve & Process',
    sends: [`POST /admin/rewards/withdrawals/${ID}/approve {"processorNotes":""}`],
    api: withdrawals,
  },
  'reject a withdrawal': {
    // 'Reject & Refund' comes twice. As a step it leads to the field for the reason, and as the
    // final answer it sends the typed reason.
    shows: () => <WithdrawalRequestsTab readOnly={false} />,
    steps: ['Review', 'Reject & Refund', ['Enter rejection reason:', 'Wrong wallet']],
    no: 'Cancel',
    yes: 'Reject & Refund',
    sends: [`POST /admin/rewards/withdrawals/${ID}/reject {"rejectionReason":"Wrong wallet"}`],
    api: withdrawals,
  },
  'delete a campaign': {
    // `useCampaignActions` is a hook, so it needs a component around it. Calling it straight in
    // `shows`, which is a plain function, would break the rules of hooks.
    shows: () => {
      const Dialogs = () => (
        <CampaignDialogs
          dialog={{ kind: 'delete', campaign: { id: ID, title: 'Spring' } as never }}
          open={() => {}}
          campaigns={[]}
          templates={[]}
          brandKits={[]}
          actions={useCampaignActions(() => {})}
        />
      )
      return <Dialogs />
    },
    steps: [],
    no: 'Cancel',
    yes: 'Confirm Delete',
    sends: [`DELETE /entities/event/${ID}`],
  },
  'remove a share link': {
    // The body needs `event_id` besides the link's own id, so the row has to carry both.
    shows: () => (
      <ShareLinksTable
        label="Links"
        rows={[{ id: ID, event_id: 'e1', token: 't', holder_name: 'Ann' } as never]}
      />
    ),
    steps: ['Remove'],
    no: 'Cancel',
    yes: 'Remove',
    sends: [
      expect.stringContaining('POST /functions/eventShareLinkManager {"action":"remove","event_id":"e1",'),
    ],
  },
  'skip the tour for good': {
    // Only the capital differs: 'Skip Tour' opens the question and 'Skip tour' confirms it.
    // Matching labels without regard to case would mix them up. The profile change sends the flag
    // under both spellings.
    shows: () => <OnboardingPage />,
    steps: ["Let's Get Started", 'Skip Tour'],
    no: 'Continue tour',
    yes: 'Skip tour',
    sends: ['PATCH /auth/profile {"onboarding_completed":true,"onboardingCompleted":true}'],
  },
  'delete the own account': {
    // Two fields come before the answer, the password and the literal word DELETE. Both travel in
    // the body, so the request proves that the typed values are passed on.
    shows: () => <DeleteAccountDialog brandName="Halvo" onClose={() => {}} />,
    steps: [
      ['Enter your password to confirm', 'secret'],
      ['Type DELETE to confirm', 'DELETE'],
    ],
    no: 'Cancel',
    yes: 'Delete My Account',
    sends: ['POST /auth/delete-account {"password":"secret","confirmation":"DELETE"}'],
  },
})
