/*
 * Describes staff actions with lasting effects as entries for `walkQuestions`. An entry gives the
 * component to show, the steps that lead to the decision, the labels of the buttons and the
 * requests expected at the end. The helpers before the table build the components and the stubbed
 * answers of the server. Expected requests are written out with method, path and JSON body, so a
 * renamed field or an omitted empty reason no longer matches.
 */
import { walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { CommissionEvents } from './affiliates/detail/histories'
import { PayoutReviewActions } from './affiliates/operations/PayoutReviewActions'
import PlatformAnnouncements from './announcements/PlatformAnnouncements'
import type { StaffTabProps } from './frame/tabs'
import PlatformMfaHelpRequests from './support/PlatformMfaHelpRequests'
import { UserSecurityPanel } from './users/detail/UserSecurityPanel'

/**
 * One id serves as user, request, announcement and payout. It consists of plain letters, so
 * encoding leaves it unchanged in the expected paths.
 */
const ID = 'a'.repeat(24)
/**
 * The cast hides that the other props are missing: a screen that reads `role` or `onSelectUser`
 * here gets undefined.
 */
const STAFF = { canWrite: true } as StaffTabProps
/**
 * The type is taken from the panel's own props. The email matters beyond display, since the entry
 * for deleting an account types it as the confirmation.
 */
const USER = { id: ID, email: 'ann@x.org' } as Parameters<typeof UserSecurityPanel>[0]['user']
const security = () => <UserSecurityPanel canWrite user={USER} onDeleted={() => {}} />
/**
 * `more` is spread last, so an entry can add to or override the default request. This answer is
 * wrapped in `data` and the one for announcements is not; the client unwraps both.
 */
const helpRequests = (more = {}) => ({
  'GET /admin/platform/mfa-help': () => ({
    data: {
      items: [
        { id: ID, email: 'ann@x.org', status: 'open', hasAccount: true, phones: [], methods: [], ...more },
      ],
    },
  }),
})
/**
 * The flag decides which button the list offers: `Take down` for an active announcement, `Publish`
 * for an inactive one.
 */
const announcement = (is_active: boolean) => ({
  'GET /admin/platform/announcements': () => ({ announcements: [{ id: ID, message: 'Hello', is_active }] }),
})
/**
 * `as never` lets a partial row pass the type check. The program `referral` and the row's id
 * reappear as segments of the expected paths.
 */
const payout = (more: object) => () => (
  <PayoutReviewActions
    row={{ _id: ID, method: 'paypal', member: 'Ann', ...more } as never}
    program="referral"
  />
)
/**
 * Alone, this makes a row that can be approved or rejected. With `approvedAt` added, the row
 * offers to undo the approval instead.
 */
const due = { runDate: '2027-01-15', taxFormCheckedAt: '2027-01-01' }

// A step is either the label of something to press or a pair of a field's label and the text to
// type. Empty steps mean that the `yes` button is there from the start. `no` is given where a
// question can be cancelled, and `api` where the component loads its data first.
walkQuestions({
  'take a commission back': {
    // The commission's own id `c1` and the affiliate's id both stand in the expected path, so
    // swapping them would show.
    shows: () => (
      <CommissionEvents
        affiliateId={ID}
        detail={{ commissionEvents: [{ _id: 'c1', payoutStatus: 'pending', monthNumber: 1 }] } as never}
      />
    ),
    steps: [['Reason', 'Fraud'], 'Clawback'],
    no: 'Cancel',
    yes: 'Take it back',
    sends: [`POST /admin/affiliates/${ID}/commissions/c1/clawback {"reason":"Fraud"}`],
  },
  'book a payout as paid': {
    shows: payout({ isUnconfirmed: true }),
    steps: ['Mark as paid'],
    no: 'Cancel',
    yes: 'Mark as paid',
    sends: [
      `POST /admin/affiliates/payout-requests/referral/${ID}/confirm {"confirmedUnsent":false,"reason":""}`,
    ],
  },
  'approve a payout': {
    shows: payout(due),
    steps: [],
    yes: 'Approve',
    sends: [
      `POST /admin/affiliates/payout-requests/referral/${ID}/approve {"confirmedUnsent":false,"reason":""}`,
    ],
  },
  'reject a payout': {
    shows: payout(due),
    steps: [['Reason', 'Fraud']],
    yes: 'Reject payout',
    sends: [
      `POST /admin/affiliates/payout-requests/referral/${ID}/reject {"confirmedUnsent":false,"reason":"Fraud"}`,
    ],
  },
  'return an unsent payout to the balance': {
    shows: payout({ isUnconfirmed: true }),
    steps: ['I confirmed this was never sent'],
    yes: 'Return to balance',
    sends: [
      `POST /admin/affiliates/payout-requests/referral/${ID}/release {"confirmedUnsent":true,"reason":""}`,
    ],
  },
  'take the approval of a payout back': {
    shows: payout({ ...due, approvedAt: '2027-01-02' }),
    steps: [],
    yes: 'Undo approval',
    sends: [
      `POST /admin/affiliates/payout-requests/referral/${ID}/undo {"confirmedUnsent":false,"reason":""}`,
    ],
  },
  'take an announcement down': {
    // The body must hold `is_active` alone; sending the whole announcement along would not match.
    shows: () => <PlatformAnnouncements {...STAFF} />,
    steps: [],
    yes: 'Take down',
    sends: [`PUT /admin/platform/announcements/${ID} {"is_active":false}`],
    api: announcement(true),
  },
  'publish an announcement': {
    shows: () => <PlatformAnnouncements {...STAFF} />,
    steps: [],
    yes: 'Publish',
    sends: [`PUT /admin/platform/announcements/${ID} {"is_active":true}`],
    api: announcement(false),
  },
  'delete an announcement': {
    shows: () => <PlatformAnnouncements {...STAFF} />,
    steps: ['Delete'],
    no: 'Cancel',
    yes: 'Confirm',
    sends: [`DELETE /admin/platform/announcements/${ID}`],
    api: announcement(true),
  },
  'clear a second factor': {
    shows: () => <PlatformMfaHelpRequests {...STAFF} />,
    steps: ['Clear 2FA'],
    no: 'Cancel',
    yes: 'Clear 2FA',
    sends: [`POST /admin/platform/mfa-help/${ID}/clear {}`],
    api: helpRequests(),
  },
  'approve a new phone': {
    // Differs from clearing a second factor by `isRecovery`, which changes the labels; the
    // expected request is identical.
    shows: () => <PlatformMfaHelpRequests {...STAFF} />,
    steps: ['Approve new phone'],
    no: 'Cancel',
    yes: 'Approve new phone',
    sends: [`POST /admin/platform/mfa-help/${ID}/clear {}`],
    api: helpRequests({ isRecovery: true }),
  },
  'disable an account': {
    shows: security,
    steps: ['Disable'],
    no: 'Cancel',
    yes: 'Disable',
    sends: [`POST /admin/platform/users/${ID}/access {"mode":"disable","reason":""}`],
  },
  'open an account again': {
    shows: security,
    steps: [],
    yes: 'Enable',
    sends: [`POST /admin/platform/users/${ID}/access {"mode":"enable"}`],
  },
  'delete an account': {
    shows: security,
    steps: [['Delete Account', 'ann@x.org']],
    yes: 'Delete',
    sends: [`POST /admin/platform/users/${ID}/delete-account {"confirmation":"ann@x.org"}`],
  },
  'pause an account': {
    shows: security,
    steps: ['Pause'],
    no: 'Cancel',
    yes: 'Pause',
    sends: [`POST /admin/platform/users/${ID}/access {"mode":"pause","reason":""}`],
  },
})
