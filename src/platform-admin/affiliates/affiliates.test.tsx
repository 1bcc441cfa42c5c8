/*
 * Drives the affiliate panels against a fake server and checks two things: what the screen says,
 * and which changes were sent. `open` renders a panel with its routes and returns a function that
 * lists the bodies sent so far. Routes are functions, so a test can alter their data midway to
 * play a colleague or an outage. The CSV export and the sorting need no screen and are called
 * directly.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { ConfirmDialogHost } from '@/components/dialogs/ConfirmDialogHost'
import { Toaster } from '@/components/toasts/Toaster'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { SystemAlertsPanel } from './alerts/SystemAlertsPanel'
import { AffiliateDetail } from './detail/AffiliateDetail'
import { PayoutReviewActions } from './operations/PayoutReviewActions'
import { ReferralOperationsView } from './operations/ReferralOperationsView'
import { RallyPayoutQueue } from './rally/RallyPayoutQueue'
import { toRallyCsv } from './rally/rallyPayouts'
import { sortAffiliates } from './table/affiliateColumns'

// Unmounting comes first, while the fake clock and the stubbed globals are still in place, so that
// components clean up in the same environment they ran in. Without the other two steps, a fake
// clock or a stub would leak into the next test.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Routes are written in short form: 'GET /alerts' becomes 'GET /admin/affiliates/alerts'. Only the
 * first space is replaced, which is the one after the method.
 */
function open(panel: ReactNode, routes: Parameters<typeof fakeApi>[0]) {
  const sent = fakeApi(
    Object.fromEntries(
      Object.entries(routes).map(([key, route]) => [key.replace(' ', ' /admin/affiliates'), route]),
    ),
  )
  render(<WithQueries>{panel}</WithQueries>)
  // Filters at the time of the call, so a test can ask repeatedly as requests arrive. Reads are
  // left out, because panels reload their lists and the number of loads is not what is tested.
  return () => sent.filter(({ method }) => method !== 'GET').map(({ body }) => body)
}

/**
 * Waits for the button to appear, and fails if two buttons share the name; tests with several rows
 * therefore look up all of them and pick by index.
 */
const button = (name: string) => screen.findByRole<HTMLButtonElement>('button', { name })
const press = async (name: string) => fireEvent.click(await button(name))
const fill = async (label: string, value: string) =>
  fireEvent.change(await screen.findByLabelText(label), { target: { value } })

it('completes a Rally payout with an amount above 0 only, once, and says why the server refused', async () => {
  const changes = open(<RallyPayoutQueue />, {
    'GET /rally-payouts': () => ({ data: [{ _id: 'p', status: 'pending', isHeld: true }] }),
    'POST /rally-payouts/p/complete': () => refusal(409, { message: 'This payout is already on its way.' }),
  })
  await screen.findByText('The account is paused or disabled')
  // The spaces around the id must be gone from the body that is checked at the end.
  await fill('Transaction ID', ' 0xabc ')
  await fill('Rally Amount Sent', '-5')
  const complete = await button('Complete')
  expect(complete.disabled).toBe(true)
  await fill('Rally Amount Sent', '5')
  // Submits the form itself, twice and before any answer. A disabled button does not stop an event
  // fired at the form, so the single body expected below shows that the submit handler refuses the
  // second one.
  fireEvent.submit(complete.form!)
  fireEvent.submit(complete.form!)
  expect(complete.disabled).toBe(true)
  await screen.findByText('This payout is already on its way.')
  expect(changes()).toEqual([{ actualRallySent: 5, transactionId: '0xabc', notes: '' }])
})

// The rows pair each status with and without its flag. Two of the four may ask for a receipt,
// which shows as a transaction field.
it('takes the receipt of a payout that a refund or a colleague has changed since it was sent', async () => {
  open(<RallyPayoutQueue />, {
    'GET /rally-payouts': () => ({
      data: [
        { _id: 'p', status: 'reconciliation_required', isChangedByRefund: true },
        { _id: 'q', status: 'reconciliation_required' },
        { _id: 'r', status: 'processing', isInRun: true },
        { _id: 's', status: 'processing' },
      ],
    }),
  })
  expect(await screen.findAllByLabelText('Transaction ID')).toHaveLength(2)
})

// The warning must stand both for a held request and for one without a hold. The row comes in as a
// prop, so the text is there at once and nothing has to be awaited.
it.each(['commission_refunded', undefined] as const)(
  'says before a payout is rejected where staff record that it was sent by hand (hold: %s)',
  (reviewHold) => {
    const row = { _id: 'p', runDate: '2027-01-15', method: 'rally', reviewHold } as const
    open(<PayoutReviewActions row={row} program="referral" />, {})
    screen.getByText(/If it has been sent by hand/)
  },
)

it('soon stops offering a payout that a colleague has sent, though nobody reloads the queue', async () => {
  // With shouldAdvanceTime the fake clock also moves along with real time. Otherwise the polling
  // inside findByText would stand still and the test would hang.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const queue = [{ _id: 'p', status: 'pending', affiliateName: 'Ravi' }]
  open(<RallyPayoutQueue />, { 'GET /rally-payouts': () => ({ data: queue }) })
  await screen.findByText('Ravi')
  // The route answers with this same array, so emptying it changes the next answer. Nothing is
  // pressed afterwards: the panel has to ask again by itself within the 30 seconds.
  queue.pop()
  await vi.advanceTimersByTimeAsync(30_000)
  await screen.findByText('No Rally payouts pending')
})

it('shows a stored rate of 0.07 as 7, and checks an override', async () => {
  const changes = open(<AffiliateDetail affiliateId="a" onBack={() => {}} />, {
    'GET /a': () => ({ affiliate: { _id: 'a', customCommissionRate: 0.07 } }),
    'PATCH /a': () => ({}),
  })
  // The rate is stored as a fraction. In floating point 0.07 * 100 gives 7.000000000000001, so the
  // exact '7' also proves that the figure is rounded for display.
  expect((await screen.findByLabelText<HTMLInputElement>('Percent override')).value).toBe('7')
  // The first two entries must be refused on the page. Zero is a real override, a decimal comma is
  // accepted, and an empty field removes the override.
  for (const [typed, note] of [
    ['100.5', 'Enter a commission percent from 0 to 100.'],
    ['seven', 'Enter a commission percent from 0 to 100.'],
    ['0', 'Commission override saved.'],
    ['7,5', 'Commission override saved.'],
    ['', 'Commission override cleared.'],
  ] as const) {
    await fill('Percent override', typed)
    await press('Save Override')
    await screen.findByText(note)
  }
  // Five saves lead to three requests: '0' is sent as 0, '7,5' as 0.075 and the empty field as
  // null. The two invalid entries never reach the server.
  const rates = [0, 0.075, null]
  expect(changes()).toEqual(rates.map((customCommissionRate) => ({ customCommissionRate })))
})

it('takes one commission back for its own reason, only after a question, and says why the server refused', async () => {
  const eventOf = (_id: string, commissionAmountCents: number) => ({
    _id,
    monthNumber: 1,
    payoutStatus: 'pending',
    commissionAmountCents,
  })
  const changes = open(
    <>
      <AffiliateDetail affiliateId="a" onBack={() => {}} />
      <ConfirmDialogHost />
    </>,
    {
      'GET /a': () => ({
        affiliate: { _id: 'a' },
        commissionEvents: [eventOf('first', 990), eventOf('second', 500)],
      }),
      'POST /a/commissions/second/clawback': () =>
        refusal(409, { message: 'Only a pending commission can be taken back.' }),
    },
  )
  // Each commission has its own reason field; this takes the second one. The first stays empty,
  // which is why its button is expected to be disabled below.
  const [, reason] = await screen.findAllByLabelText<HTMLInputElement>('Reason')
  fireEvent.change(reason!, { target: { value: 'Fraud' } })
  const buttons = screen.getAllByRole<HTMLButtonElement>('button', { name: 'Clawback' })
  expect(buttons.map(({ disabled }) => disabled)).toEqual([true, false])
  // The first round cancels, the second confirms. Finding no request at the second question proves
  // that cancelling sent nothing. Each round waits for the dialog to close, or the next could find
  // the old question still on the page.
  for (const answer of ['Cancel', 'Take it back']) {
    fireEvent.click(buttons[1]!)
    await screen.findByText('Take back this commission of $5.00?')
    expect(changes()).toEqual([])
    await press(answer)
    await waitFor(() => expect(screen.queryByRole('alertdialog')).toBeNull())
  }
  await screen.findByText('Only a pending commission can be taken back.')
  // Exactly one request went out, and the reason is still in its field after the refusal, so staff
  // need not type it again.
  expect([changes(), reason!.value]).toEqual([[{ reason: 'Fraud' }], 'Fraud'])
})

it.each([
  ['refused', 403],
  ['lost with the connection, and the list with it', 500],
])('keeps the notes of an alert whose resolution was %s', async (_, status) => {
  // The list loads normally at first. In the 500 case the resolve route flips this flag, so every
  // later load of the list fails too; with 403 the list goes on working.
  let isDown = false
  open(<SystemAlertsPanel />, {
    'GET /alerts': () =>
      isDown ? refusal(500) : { data: [{ _id: 'x', type: 'x_y', status: 'new' }], total: 1 },
    'POST /alerts/x/resolve': () => {
      isDown = status === 500
      return refusal(status, { message: 'It was not resolved.' })
    },
  })
  await press('Resolve')
  await fill('Resolution notes', 'Done')
  await press('Save')
  await screen.findByText('It was not resolved.')
  if (isDown) await screen.findByText('This page could not load. Please try again.')
  // The form has to outlive the failed reload: the notes remain even while the page says that it
  // could not load.
  expect(screen.getByLabelText<HTMLInputElement>('Resolution notes').value).toBe('Done')
})

it('does not say for hours that all is clear', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true })
  // Shared with the route, like the payout queue above: the alert pushed later appears in the next
  // answer, and the panel must fetch it unasked within a minute.
  const alerts: object[] = []
  open(<SystemAlertsPanel />, { 'GET /alerts': () => ({ data: alerts, total: alerts.length }) })
  await screen.findByText('All clear for now.')
  alerts.push({ _id: 'x', type: 'payout_unconfirmed', status: 'new' })
  await vi.advanceTimersByTimeAsync(60_000)
  await screen.findByText('Payout unconfirmed')
})

it('approves no PayPal request before its tax form, and links to no script', async () => {
  // The form has been uploaded but not checked, which is what keeps Approve disabled at first.
  const row = { _id: 'p', method: 'paypal', runDate: '2027-01-15', taxFormUploadedAt: '2027-01-01' }
  const changes = open(<PayoutReviewActions row={row} program="referral" />, {
    'GET /payout-requests/p/tax-form': () => ({
      data: { url: 'javascript:alert(1)', uploadedAt: '2027-01-01' },
    }),
    'POST /payout-requests/p/tax-form/checked': () => ({}),
  })
  expect((await button('Approve')).disabled).toBe(true)
  await press('Open tax form')
  await press('Mark checked')
  // The address that the server gave has a javascript: scheme, so it must not end up in a link.
  // Marking the form as checked still works and sends the upload date along.
  expect(screen.queryByRole('link')).toBeNull()
  await waitFor(() => expect(changes()).toEqual([{ uploadedAt: '2027-01-01' }]))
})

it('says that a colleague was quicker, though the request has left the list', async () => {
  const run = { windowStart: '', windowEnd: '', reviewStart: '', reviewEnd: '', payDate: '2027-01-15' }
  // With the form already checked, Approve can be pressed straight away.
  const row = { _id: 'p', method: 'paypal', runDate: '2027-01-15', taxFormCheckedAt: '2027-01-01' }
  let isPaid = false
  open(
    <>
      <ReferralOperationsView view="runs" />
      <Toaster />
    </>,
    {
      'GET /operations': () => ({
        data: {
          runs: { referral: run, studio: run },
          requests: { referral: isPaid ? [] : [row], studio: [] },
          canReview: true,
          payoutsEnabled: true,
        },
      }),
      'POST /payout-requests/referral/p/approve': () => {
        // The flag flips in the same step as the refusal, so the reloaded list has lost the row,
        // and the row's component with it. The message can then only be seen if it is shown
        // outside the row, which is why the Toaster is rendered beside the view.
        isPaid = true
        return refusal(409, { message: 'This request has already been processed.' })
      },
    },
  )
  await press('Approve')
  await screen.findByText('This request has already been processed.')
  expect(screen.queryByRole('button', { name: 'Approve' })).toBeNull()
})

it('says why a referrer was refused, though the order has left the list with its form', async () => {
  let isCredited = false
  const changes = open(
    <>
      <ReferralOperationsView view="orders" />
      <Toaster />
    </>,
    {
      'GET /operations': () => ({
        data: { uncredited: isCredited ? [] : [{ _id: 'u', amountCents: 9_900 }], canAssign: true },
      }),
      'POST /uncredited/u/referrer': () => {
        // The same situation for an order: once it counts as credited, the reload removes it
        // together with the form that was just sent.
        isCredited = true
        return refusal(409, { message: 'This order is no longer uncredited.' })
      },
    },
  )
  await fill('Referrer email', 'ana@example.com')
  await fill('Reason', 'Told us')
  await press('Save referrer')
  await screen.findByText('This order is no longer uncredited.')
  // The form is gone while the message is still there, and the one request carried both fields as
  // typed.
  expect(screen.queryByLabelText('Referrer email')).toBeNull()
  expect(changes()).toEqual([{ email: 'ana@example.com', reason: 'Told us' }])
})

it('exports no cell that a spreadsheet would run', () => {
  const payout = { _id: 'p', affiliateName: 'A "B"', suggestedRallyAmount: -5, walletAddress: '=SUM(A1)' }
  // Index 1 is the first row after the header. Quotes inside a cell are doubled, and a cell that
  // begins with - or = gets a leading apostrophe, so -5 is written as '-5 and a spreadsheet reads
  // it as text.
  expect(toRallyCsv([payout]).split('\n')[1]).toBe(`"A ""B""","","$0.00","'-5","'=SUM(A1)","",""`)
})

it('exports the payout to a paused account as held: the file is all that its sender sees', () => {
  const payouts = [
    { _id: 'p', status: 'pending' },
    { _id: 'q', status: 'pending', isHeld: true },
  ]
  // The empty slot skips the header. Both payouts have the status 'pending', so the word "held" in
  // the second row can come only from isHeld.
  const [, open, held] = toRallyCsv(payouts).split('\n')
  expect([open, held]).toEqual([expect.stringContaining('"pending"'), expect.stringContaining('"held"')])
})

it('sorts a nameless affiliate by their address, and Orvane members as earning no commission', () => {
  const rows = [
    { _id: 'zoe', userId: { name: 'Zoe' }, customCommissionRate: 0.07 },
    { _id: 'unknown' },
    { _id: 'orvane', userId: { email: 'ana@example.com' }, affiliateType: 'genealogy_member' },
  ]
  // The rows start in an order that matches neither expectation, so a sort that did nothing would
  // fail.
  const order = (key: string) => sortAffiliates(rows, key, 'asc').map(({ _id }) => _id)
  // By commission, the genealogy_member counts as 0 and comes before 0.07. The row with no rate at
  // all comes last, so a missing rate is not treated as zero.
  expect([order('name'), order('commission')]).toEqual([
    ['orvane', 'unknown', 'zoe'],
    ['orvane', 'zoe', 'unknown'],
  ])
})
