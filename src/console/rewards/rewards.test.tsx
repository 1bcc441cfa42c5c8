/*
 * Checks the rewards code from single functions up to whole screens. Configuration, balance,
 * badge, advice, withdrawal and export rules are called directly with small inputs, while screens
 * are rendered through `show` and get their data from the routes that a test gives `fakeApi`
 * before rendering. Where a text must be absent, the screen tests first wait for one that proves
 * loading has ended, since anything is absent while data is on its way.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { translate } from '@/lib/language/translate'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { RewardsSettingsTab } from './admin/RewardsSettingsTab'
import { RewardsUserManagementTab } from './admin/RewardsUserManagementTab'
import { transactionsCsv } from './admin/transactionLog'
import { TransactionLogsTab } from './admin/TransactionLogsTab'
import { WithdrawalRequestsTab } from './admin/WithdrawalRequestsTab'
import { getBadgeProgress } from './dialog/badges'
import { tipFor } from './dialog/projectEarnings'
import RewardsDialogContent from './dialog/RewardsDialogContent'
import { findWithdrawalProblem, WithdrawalCard } from './dialog/WithdrawalCard'
import { loadRewardsConfig, REWARDS_CONFIG_DEFAULTS } from './rewardsConfig'
import { normalizeRewardsBalance, readTransaction } from './rewardsRecords'

/**
 * 250 units at 0.4 dollars are worth exactly the minimum of 100, so the whole balance may just be
 * withdrawn.
 */
const FUNDS = { available: 250, terms: { price: 0.4, minimum: 100 } }

// Runs after a failed test as well, so the fake clock of the polling test cannot leak into the
// tests that follow it.
afterEach(() => void vi.useRealTimers())

function show(part: ReactNode) {
  render(<WithQueries>{part}</WithQueries>)
}

// The first case is answered by the server: `??` keeps the rate 0, and the `typeof` check drops
// the price '0.5' for the default. The second has no server answer and reads the stored settings,
// where the flat 0.55 beats the nested 0.5 while `host_reward` still comes from the nested
// setting.
it.each([
  [
    '0 as a rate, and no price that is a text',
    { 'GET /rewards/config': () => ({ success: true, tokenPrice: '0.5', rates: { host: 0 } }) },
    { token_price_usd: 0.4, host_reward: 0 },
  ],
  [
    'a flat setting over a nested one',
    {
      'GET /entities/settings': () => [
        { key: 'token_price_usd', value: 0.55 },
        { key: 'rewards_config', value: { token_price_usd: 0.5, host_reward: 2 } },
      ],
    },
    { token_price_usd: 0.55, host_reward: 2 },
  ],
  ['the defaults when nothing answers', {}, REWARDS_CONFIG_DEFAULTS],
])('configures itself with %s', async (_, routes, config) => {
  // The wildcard refuses whatever a case does not route; that refusal is what sends the last two
  // cases to the stored settings.
  fakeApi({ ...routes, '*': () => refusal(404) })
  expect(await loadRewardsConfig()).toMatchObject(config)
})

it('reads a balance in either spelling, where false is a value', () => {
  // Null in the first spelling gives way to the second, so 12 is read, but false counts as an
  // answer and must not be replaced by the true beside it.
  const raw = {
    availableBalance: null,
    available_balance: 12,
    weeklyStreakClaimed: false,
    weekly_streak_claimed: true,
  }
  expect(normalizeRewardsBalance(raw)).toMatchObject({ availableBalance: 12, weeklyStreakClaimed: false })
})

// The expected figures follow from the thresholds: 60 lies between 50 and 100, so progress is (60
// - 50) / (100 - 50) = 20 percent with 40 to go. Exactly 10 already holds its badge and starts the
// next stretch at 0. At 250 there is no next tier, which gives 100 and 0.
it.each([
  [0, undefined, 0, 1],
  [10, 'Not a Lurker', 0, 40],
  [60, 'In Charge', 20, 40],
  [250, 'Closes Live', 100, 0],
])('after %d hosted events holds the badge %s', (count, name, progress, remaining) => {
  const way = getBadgeProgress('host', count)
  expect([way.current?.name, way.progress, way.remaining]).toEqual([name, progress, remaining])
})

// The order of the rules matters: the last pace earns under 10 a week, yet a balance of 250 leaves
// nothing missing, so eligibility is told first. A balance of 190 is worth 76 of the 100 dollars,
// and the missing 24 cut the wait from 19 weeks to 5.
it.each([
  [{ host: 0, invite: 50, attend: 35 }, 'Host events to maximize earnings'],
  [{ host: 21, invite: 3, attend: 35 }, 'Inviting more people'],
  [{ host: 1, invite: 4, attend: 5 }, 'to reach $100 faster!'],
  [{ host: 7, invite: 20, attend: 14 }, 'withdraw in 19 weeks'],
  [{ host: 7, invite: 20, attend: 14 }, 'withdraw in 5 weeks', 190],
  [{ host: 1, invite: 4, attend: 5 }, 'eligible to withdraw', 250],
])('advises the pace %o', (pace, tip, available = 0) =>
  expect(tipFor(translate, pace, REWARDS_CONFIG_DEFAULTS, available)).toContain(tip),
)

// The limits are tested from both sides. 249 units are worth 99.60 dollars and fall short, while
// 249.99 are worth 99.996, which counts as 100.00 to the cent and passes.
it.each([
  [NaN, '0x1', 'Please enter a valid amount'],
  [250.01, '0x1', 'Insufficient balance'],
  [249, '0x1', 'Minimum withdrawal is $100'],
  [250, '', 'Please enter a wallet address'],
  [249.99, '0x1', null],
])('judges a withdrawal of %d to "%s"', (amount, wallet, problem) =>
  expect(findWithdrawalProblem(translate, FUNDS, amount, wallet)).toBe(problem),
)

// The patterns are what an empty list, the default price or the given funds would show; after a
// refused request they would pass for real data.
it.each([
  ['open requests', <WithdrawalRequestsTab key="" readOnly />, /No open withdrawal/],
  ['the price', <RewardsSettingsTab key="" readOnly />, /0\.4000/],
  ['a withdrawal', <WithdrawalCard key="" {...FUNDS} />, /eligible/],
])('shows a failure to load %s as a failure', async (_, part, result) => {
  fakeApi({ '*': () => refusal(500) })
  show(part)
  await screen.findByRole('button', { name: 'Try again' })
  expect(screen.queryByText(result)).toBeNull()
})

it.each([
  [{}, /^Approving books/, true],
  [{ isHeld: true }, 'The account is paused or disabled', true],
  [{ isInRun: true }, /If it had been sent before, record that here/, true],
  [{ isInRun: true, status: 'processing' }, /don’t send it by hand/, false],
  [{ isOwnGift: true }, /A colleague has to approve/, false],
])(
  'says before anything is sent that a withdrawal which is %o may not be',
  async (state, words, isOffered) => {
    // `state` is spread last so that a case can replace the pending status with its own.
    const request = { _id: 'w', status: 'pending', tokensRequested: 250, ...state }
    fakeApi({ 'GET /admin/rewards/withdrawals': () => ({ requests: [request] }) })
    show(<WithdrawalRequestsTab readOnly={false} />)
    fireEvent.click(await screen.findByRole('button', { name: 'Review' }))
    screen.getByText(words)
    const approve = screen.queryByRole<HTMLButtonElement>('button', { name: 'Approve & Process' })
    // A missing button gives undefined and a disabled one gives true, so both count as not
    // offered.
    expect(approve?.disabled === false).toBe(isOffered)
  },
)

it('soon says in the open review that a colleague has already paid the withdrawal', async () => {
  // `shouldAdvanceTime` lets the fake clock move along with real time; without it the polling
  // inside `findByRole` would stand still.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const request = { _id: 'w', status: 'pending' }
  fakeApi({ 'GET /admin/rewards/withdrawals': () => ({ requests: [request] }) })
  show(<WithdrawalRequestsTab readOnly={false} />)
  fireEvent.click(await screen.findByRole('button', { name: 'Review' }))
  // The route hands out this same object, so the change reaches the open review with its next
  // request, which has to come within the 30 seconds advanced below.
  request.status = 'completed'
  await vi.advanceTimersByTimeAsync(30_000)
  await screen.findByText('This request has already been processed.')
  expect(screen.queryByRole('button', { name: 'Approve & Process' })).toBeNull()
})

it('adjusts the balance as it is now, and repeats a lost adjustment under its key', async () => {
  let availableBalance = 7
  const sent = fakeApi({
    'GET /admin/users': () => ({ data: [{ id: 'u1', name: 'Ada', email: 'ada@example.com' }] }),
    'GET /entities/user-token-balance': () => [{ userId: 'u1', availableBalance }],
  })
  const requests = (path: string) => sent.filter((request) => request.path.startsWith(path))
  show(<RewardsUserManagementTab readOnly={false} />)
  const adjust = await screen.findByRole('button', { name: 'Adjust Digital Rewards' })
  // Changed after the list was loaded with 7; the dialog must show 9 and therefore has to read the
  // balance again when it opens.
  availableBalance = 9
  fireEvent.click(adjust)
  await screen.findByText('Current Balance: 9.00 digital rewards')
  fireEvent.change(screen.getByLabelText('Reason'), { target: { value: 'Prize' } })
  for (const [turn, value] of ['5', '5', '6'].entries()) {
    fireEvent.change(screen.getByLabelText('Adjustment Amount'), { target: { value } })
    fireEvent.submit(await screen.findByRole('button', { name: 'Apply Adjustment' }))
    // Loading the list and opening the dialog make two reads, and each submission adds one: three
    // after the first, five after the last. Waiting for that keeps the submissions apart.
    await waitFor(() => expect(requests('/entities/user-token-balance')).toHaveLength(turn + 3))
  }
  const [first, repeated, changed] = requests('/admin/rewards/adjust').map(({ headers }) =>
    headers.get('Idempotency-Key'),
  )
  // Sending 5 again is a repeat and keeps its key, whereas 6 is a different adjustment and needs a
  // new one.
  expect([repeated === first, changed === first]).toEqual([true, false])
})

// The apostrophe makes a spreadsheet take the formula as text, and inner quotes are doubled as CSV
// requires. The amount also begins with a sign but must stay a plain -5.
it('exports a stranger’s name so that no spreadsheet runs it, and a debit as a number', () => {
  const row = readTransaction({ created_date: '2026-03-06T12:00:00Z', tokens_amount: -5 })
  expect(transactionsCsv([{ ...row, userLabel: '=HYPERLINK("x")' }])).toContain(
    '"\'=HYPERLINK(""x"")","","-5"',
  )
})

it('finds a transaction that is older than the latest hundred', async () => {
  const all = Array.from({ length: 300 }, (_, index) => ({
    id: `t${index}`,
    userId: index < 299 ? 'new' : 'old',
  }))
  fakeApi({
    '*': ({ path }) => {
      // Requests with a limit get that many transactions, others get the user. The single row of
      // 'old' is the last of 300, so it can be found only if the tab asks for at least that many.
      const limit = new URLSearchParams(path.split('?')[1]).get('limit')
      return limit ? all.slice(0, Number(limit)) : [{ id: 'old', name: 'Ada Early' }]
    },
  })
  show(<TransactionLogsTab />)
  fireEvent.change(await screen.findByRole('searchbox'), { target: { value: 'ada' } })
  await screen.findByRole('rowheader', { name: 'Ada Early' })
})

it('says beside the form why a withdrawal was not sent: in the Studio, toasts wait until the rewards are closed', async () => {
  fakeApi({
    'GET /rewards/withdrawals': () => ({ requests: [] }),
    'POST /rewards/withdrawals': () => refusal(400, { message: 'Enter a valid Rally wallet address.' }),
  })
  show(<WithdrawalCard {...FUNDS} />)
  fireEvent.click(await screen.findByRole('button', { name: 'MAX' }))
  const send = screen.getByRole('button', { name: 'Request Withdrawal' })
  // The first click fails on the empty address, the second on the server's refusal; both reasons
  // must appear in the rendered card itself.
  fireEvent.click(send)
  await screen.findByText('Please enter a wallet address')
  fireEvent.change(screen.getByLabelText('Wallet address'), { target: { value: '0x1' } })
  fireEvent.click(send)
  await screen.findByText('Withdrawal request failed: Enter a valid Rally wallet address.')
})

it('denies nobody their badges because the balance could not be loaded', async () => {
  fakeApi({ '*': () => refusal(503) })
  show(<RewardsDialogContent />)
  await screen.findByText('Rewards are temporarily unavailable')
  for (const tab of ['Badges', 'Calculator']) {
    // The tabs react to pressing the mouse button, so a bare click event would not stand in for
    // it.
    fireEvent.mouseDown(screen.getByRole('tab', { name: tab }))
    await screen.findByText(tab === 'Badges' ? 'Rewards are temporarily unavailable' : 'Earnings Calculator')
    // Such texts would present an unknown balance as a count of zero.
    expect(screen.queryByText(/No badge yet|more needed/)).toBeNull()
  }
})
