/*
 * Deletes accounts on a running test platform and checks what must end, what must outlast the
 * account and what the deletion has to wait for. The tests act through HTTP requests and mostly
 * prepare and inspect state directly in the records. A request only accepts the deletion and ends
 * the sign-ins; the records go later, in rounds run by a timer. The tests therefore move the clock
 * past the first delay and then poll until the account is gone, for which `idOf` gives an empty
 * string.
 */
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { sendTestContract, signAsTestHost, signByTestLink } from '../../contracts/testing/sendTestContract'
import { sessionsIn } from '../../events/eventRecords'
import { registrationsIn } from '../../events/registrations/registration'
import { startLiveTest } from '../../live/startLiveTest'
import { CUSTOMER_PAYMENTS } from '../../partners/ledger/customerPayments'
import { type Payout, PAYOUTS } from '../../partners/ledger/payouts'
import { SYSTEM_ALERTS } from '../../partners/ledger/systemAlerts'
import { REFERRALS } from '../../partners/referrals/commissions'
import { FILES } from '../../services/files/fileStore'
import { PASSWORD } from '../../startTestPlatform'
import { readLinkToken, readMessages } from '../../testMailbox'
import { CLIPS } from '../../workspace/clips/clipRecords'
import { entityKind } from '../../workspace/entities/entityRules'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { USERS } from '../users/users'

const test = startLiveTest()

/**
 * The empty string for a missing account lets a test poll for the end of a deletion, and lets
 * `emails.filter(idOf)` keep just the accounts that still exist.
 */
const idOf = (email: string) => test.platform.records.of(USERS).find({ email })?.id ?? ''

/**
 * Asks for each deletion as the owner, then waits for all of them together. The answers are not
 * checked here: a refused request shows up as an account that never goes, when the poll times out.
 */
async function deleteAccounts(...emails: string[]) {
  for (const email of emails) {
    const token = await test.platform.signIn(email)
    const body = { password: PASSWORD, confirmation: 'DELETE' }
    await test.platform.call('POST', '/api/auth/delete-account', { token, body })
  }
  // One second more than the 5,000 ms after which an accepted deletion starts its first round.
  await test.moveClock(6_000)
  await expect.poll(() => emails.filter(idOf)).toEqual([])
}

it('closes every door that the account had opened to outsiders', async () => {
  const { call, origin } = test.platform
  const token = await test.platform.signIn()
  const ask = async (method: string, path: string, body?: object) =>
    (await call(method, `/api${path}`, { token, body })).body
  const { key } = (await ask('POST', '/api-keys', { name: 'Shop' })).data
  const [webinar] = (await ask('GET', '/inbound-webhooks')).webinars
  const intake = await ask('POST', '/inbound-webhooks', { webinarId: webinar.id })
  const { copyId, signers } = await sendTestContract({ origin, token })
  // Tries an API key, a registration webhook and a signer's link with the same credentials before
  // and after the deletion, so that only the deletion can explain a different answer.
  const knock = async () => {
    const answers = await Promise.all([
      call('GET', '/api/v1/webinars', { token: key }),
      call('POST', `/api/inbound/registrations/${intake.id}`, {
        headers: { 'X-Halvo-Secret': intake.secret },
        body: { firstName: 'Jo', email: 'jo@example.com' },
      }),
      call('POST', `/api/contracts-v1/sign/${copyId}/code`, {
        headers: { 'X-Contract-Signer-Token': signers[0].token },
        body: {},
      }),
    ])
    return answers.map(({ status }) => {
      // Tells a refusal from a crash: 401 counts as refused but 500 as broken, so a route that
      // stumbles over deleted records does not pass.
      if (status < 300) return 'open'
      return status < 500 ? 'refused' : 'broken'
    })
  }

  // Shows that all three work beforehand; without this, the refusals below would prove nothing.
  expect(await knock()).toEqual(['open', 'open', 'open'])
  await deleteAccounts('host@example.com')
  expect(await knock()).toEqual(['refused', 'refused', 'refused'])
})

it('waits while a payout is under way, because it would be deleted with the account', async () => {
  const ownerId = idOf('host@example.com')
  const asked = { ownerId, program: 'referral', status: 'pending', valueCents: 50_000 } as const
  const payout = test.platform.records.of(PAYOUTS).create(asked as unknown as Payout)
  const token = await test.platform.signIn()
  const body = { password: PASSWORD, confirmation: 'DELETE' }
  const ask = async () =>
    (await test.platform.call('POST', '/api/auth/delete-account', { token, body })).status
  expect(await ask()).toBe(409)
  test.platform.records.of(PAYOUTS).update(payout.id, { status: 'completed' })
  // The same token still works, because the refusal came before the deletion was started and the
  // sign-ins were ended.
  expect(await ask()).toBe(200)
})

it.each([undefined, true] as const)(
  'lets no stranger take over the addresses of its rooms, which guests still have (unproved address: %s)',
  async (isAddressUnproved) => {
    const { call, records, signIn } = test.platform
    const ownerId = idOf('host@example.com')
    records.of(USERS).update(ownerId, { isAddressUnproved })
    for (let at = 0; at < 50; at++)
      records.of(ROOMS).create({ ownerId, name: `Doctor ${at}`, roomPermalink: `doctor-${at}` })
    await deleteAccounts('host@example.com')
    const token = await signIn('other@example.com')
    // The address of a room that went with its owner. It must stay taken, or the links that guests
    // kept would lead into a stranger's room.
    const body = { roomName: 'Mine', roomPermalink: 'demo' }
    expect((await call('POST', '/api/rooms', { token, body })).status).toBe(409)
  },
)

it('leaves signers their signed contracts, even if the owner signed last a moment ago', async () => {
  const { origin, signIn, records } = test.platform
  const sender = { origin, token: await signIn() }
  const { copyId, signers } = await sendTestContract(sender)
  await signByTestLink(origin, signers[0])
  await signAsTestHost(sender, copyId)
  const body = { password: PASSWORD, confirmation: 'DELETE' }
  // Asks right after the last signature, when the final PDFs may still be in the making. Each
  // round of the deletion checks for that and comes back 100 ms later, so the wait below gets a
  // longer timeout.
  await test.platform.call('POST', '/api/auth/delete-account', { token: sender.token, body })
  await test.moveClock(6_000)
  await expect.poll(() => idOf('host@example.com'), { timeout: 60_000 }).toBe('')
  const mails = await readMessages(test.platform, signers[0].email)
  const [signed] = mails.flatMap(({ files = [] }) => files)
  // Looks up the file by the key in the signer's mail: it must still be stored, although the
  // sender's account is gone.
  expect(records.of(FILES).find({ key: signed?.key })).not.toBeNull()
}, 90_000)

it('cannot be undone by a link to set its password', async () => {
  const { call } = test.platform
  const email = 'other@example.com'
  await call('POST', '/api/auth/recovery', { body: { email } })
  // Fetched while the account exists, so that only the deletion can make the link invalid.
  const resetToken = await readLinkToken(test.platform, email, '/ResetPassword?')
  await deleteAccounts(email)
  const late = await call('POST', '/api/auth/recoveryWithToken', {
    body: { email, resetToken, password: PASSWORD },
  })
  expect([late.body.code, idOf(email)]).toEqual(['RESET_LINK_INVALID', ''])
})

it.each(['its owner', 'staff'])(
  'by %s tells registrants that a coming event is cancelled, and not those of a past one',
  async (who) => {
    const { call, signIn } = test.platform
    const token = await signIn('other@example.com')
    const sessions = '/api/entities/scheduled-meeting'
    const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()
    for (const title of ['Coming up', 'Long over']) {
      // Both events are planned two days ahead, so that Gina can register for either. The second
      // is then moved into the past directly in the records.
      const plan = { title, session_type: 'webinar', scheduled_start: inDays(2), duration_minutes: 30 }
      const { id } = (await call('POST', sessions, { token, body: plan })).body
      const gina = { meetingId: id, firstName: 'Gina', lastName: 'Guest', email: 'gina@example.com' }
      expect((await call('POST', '/api/auth/pre-register', { body: gina })).status).toBeLessThan(300)
      if (title === 'Long over')
        sessionsIn(test.platform).update(id, { scheduledStart: inDays(-2), scheduledEnd: '' })
    }
    if (who === 'staff') {
      const path = `/api/admin/platform/users/${idOf('other@example.com')}/delete-account`
      // Staff confirm with the address of the account, where the owner types DELETE.
      const body = { confirmation: 'other@example.com' }
      await call('POST', path, { token: await signIn('stella@example.com'), body })
      await test.moveClock(6_000)
      await expect.poll(() => idOf('other@example.com')).toBe('')
    } else await deleteAccounts('other@example.com')
    expect(idOf('other@example.com')).toBe('')
    const subjects = (await readMessages(test.platform, 'gina@example.com')).map(({ subject }) => subject)
    // Gina's other mails are left out, so the list shows exactly which events she was told are
    // cancelled.
    expect(subjects.filter((subject) => subject?.startsWith('Cancelled'))).toEqual(['Cancelled: Coming up'])
  },
)

it.each(['its owner', 'staff'])(
  'by %s removes thousands of sessions and rooms a few at a time, so that nobody else waits for all of them',
  async (who) => {
    const { call, records, signIn } = test.platform
    const [email, token] = ['other@example.com', await signIn('other@example.com')]
    const ownerId = idOf(email)
    const body = { title: 'Show', session_type: 'webinar', scheduled_start: '2037-03-02T14:00:00Z' }
    // Ten more than the hundred that are cancelled with the request itself, so that some are left
    // for a later round.
    for (let count = 0; count < 110; count += 1)
      await call('POST', '/api/entities/scheduled-meeting', { token, body })
    const cancelled = () => sessionsIn(test.platform).count({ ownerId, status: 'cancelled' })
    // The account may have cancelled sessions already, so the checks below count from here.
    const before = cancelled()
    if (who === 'staff') {
      const stella = await signIn('stella@example.com')
      const users = '/api/admin/platform/users'
      const wish = { token: stella, body: { confirmation: email } }
      expect((await call('POST', `${users}/${ownerId}/delete-account`, wish)).status).toBe(200)
      const { body: list } = await call('GET', `${users}?search=${email}`, { token: stella })
      // Staff no longer find the account in their list, although its records have yet to be
      // removed.
      expect(list.data).toEqual({ users: [], total: 0 })
    } else {
      const wish = { password: PASSWORD, confirmation: 'DELETE' }
      await call('POST', '/api/auth/delete-account', { token, body: wish })
    }
    // The request cancels 100 of the 110 and leaves the rest to the timer, so that its answer does
    // not wait for all of them.
    expect(cancelled() - before).toBe(100)
    await test.moveClock(6_000)
    await expect.poll(cancelled).toBeGreaterThanOrEqual(before + 110)
    // A round that cancelled sessions rests for 1,000 ms, and one that finds mails still going out
    // waits for 100 ms, so the clock has to move on again before the account can go.
    await test.moveClock(12_000)
    await expect.poll(() => idOf(email)).toBe('')
    expect(records.of(ROOMS).count({ ownerId })).toBe(0)
  },
)

it('removes thousands of files and records a few at a time, too', async () => {
  const { records } = test.platform
  const ownerId = idOf('other@example.com')
  const kinds = [records.of(FILES), records.of(entityKind('element'))] as const
  // One transaction for all 4,000 records keeps the preparation short.
  records.transaction(() => {
    for (let count = 0; count < 2_000; count += 1) {
      kinds[0].create({ ownerId, key: `gone-${count}`, name: 'photo.jpg', size: 4 })
      kinds[1].create({ ownerId, name: 'Poll' })
    }
  })
  // Collects the different pairs of counts, files before elements, that are seen while the
  // deletion runs.
  const steps = new Set<string>()
  const isGone = deleteAccounts('other@example.com').then(() => true)
  // Resolves to false after one turn of the event loop. Each look thus gets in between two pieces
  // of the removal, if the removal lets go of the loop at all.
  const look = () => new Promise<boolean>((next) => setImmediate(() => next(false)))
  while (!(await Promise.race([isGone, look()])))
    steps.add(kinds.map((kind) => kind.count({ ownerId })).join())
  // Removal in one go would show little more than the full and the empty state. More than ten
  // states prove that other work got its turn in between.
  expect(steps.size).toBeGreaterThan(10)
})

it('waits until all registrants of a large event have been told that it is cancelled', async () => {
  const { call, records, signIn } = test.platform
  const token = await signIn('other@example.com')
  const body = { title: 'Full', session_type: 'webinar', scheduled_start: '2037-03-02T14:00:00Z' }
  const { id } = (await call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  const gina = { meetingId: id, firstName: 'Gina', lastName: 'Guest', email: 'gina@example.com' }
  await call('POST', '/api/auth/pre-register', { body: gina })
  const registrations = registrationsIn(test.platform)
  const one = registrations.find({ webinarId: id })!
  records.transaction(() => {
    // Copies Gina's registration for seats 1 to 399, which makes 400 with her own.
    for (let seat = 1; seat < 400; seat += 1)
      registrations.create({ ...one, email: `guest${seat}@example.com` })
  })
  const wish = { password: PASSWORD, confirmation: 'DELETE' }
  await call('POST', '/api/auth/delete-account', { token, body: wish })
  // The deletion is due while the mails still go out, twenty at a time.
  await test.moveClock(6_000)
  const told = async () => {
    const { body: sent } = await call('GET', '/local/outbox')
    return sent.filter(({ subject }: { subject?: string }) => subject === 'Cancelled: Full').length
  }
  // All 400 mails must go out. The deletion may not remove the registrations while they are still
  // needed for that.
  await expect.poll(told).toBe(400)
  await test.moveClock(12_000)
  await expect.poll(() => idOf('other@example.com')).toBe('')
})

it('keeps the payments of customers whose referrer is deleted, and expects no renewal from a deleted customer', async () => {
  const { records } = test.platform
  const [payments, referrals] = [records.of(CUSTOMER_PAYMENTS), records.of(REFERRALS)]
  // The sum over all owners, so that a payment lost in the deletion shows even if it no longer has
  // an owner.
  const paidBefore = payments.sum('paidCents', {})
  expect(payments.count({ ownerId: idOf('petra@example.com') })).toBeGreaterThan(0)
  const referral = referrals.find({ ownerId: idOf('rafael@example.com'), status: 'active' })
  const customer = records.of(USERS).need(referral?.customerId ?? '')
  const token = await test.platform.signIn('stella@example.com')
  const read = async (path: string) =>
    (await test.platform.call('GET', `/api/admin/${path}`, { token })).body.data
  const { paidCents } = await read('affiliates/stats')
  const { user } = await read(`platform/users/${idOf('petra@example.com')}`)
  expect([paidCents, user.owedCommissionCents]).toEqual([expect.any(Number), expect.any(Number)])
  // The smaller of the two is above zero, so both are. Comparing amounts of zero later would prove
  // nothing.
  expect(Math.min(paidCents, user.owedCommissionCents)).toBeGreaterThan(0)

  await deleteAccounts('petra@example.com', customer.email)
  expect(payments.sum('paidCents', {})).toBe(paidBefore)
  // A payment that outlives its referrer has no owner, and so must not go on maturing for one.
  expect(payments.count({ ownerId: null, state: 'Maturing' })).toBe(0)
  expect((await read('affiliates/stats')).paidCents, 'what has been paid out is out').toBe(paidCents)
  // Uses the id that was read before the deletion, since the customer can no longer be looked up.
  expect(referrals.find({ customerId: customer.id })).toMatchObject({ status: 'churned' })
})

it('tells staff of a file that the disk will not delete, and tries again until the account is gone', async () => {
  const { records, dataFolder, call } = test.platform
  const userId = idOf('host@example.com')
  // Picks a recording whose file is really in the store, because the disk can only refuse to
  // delete a file that exists.
  const recording = records
    .of(RECORDINGS)
    .list({ ownerId: userId })
    .find(({ file }) => records.of(FILES).find({ key: file?.key }))
  const clip = records.of(CLIPS).find({ ownerId: userId, status: 'ready' })
  const [path = '', clipPath = ''] = [recording?.file?.key, clip?.fileKey].map((key) =>
    join(dataFolder, 'files', key ?? ''),
  )
  // Puts a folder with something in it where each file was, so that deleting the path as a file
  // fails.
  for (const one of [path, clipPath]) {
    await rm(one)
    await mkdir(join(one, 'in the way'), { recursive: true })
  }
  const alertsOf = (type: string) =>
    records
      .of(SYSTEM_ALERTS)
      .list()
      .filter((alert) => alert.type === type && alert.data.userId === userId)

  const token = await test.platform.signIn()
  expect((await call('DELETE', `/api/entities/repurposed-clip/${clip?.id}`, { token })).status).toBe(200)
  expect(alertsOf('storage_deletion_blocked')).toHaveLength(1)
  await call('DELETE', `/api/recording/${recording?.id}`, { token })
  // The list must hold exactly one alert, and its time of notification shows that staff were told.
  expect(alertsOf('recording_deletion_incomplete')).toMatchObject([
    { data: { recordingId: recording?.id, notificationSentAt: expect.any(String) } },
  ])
  const mails = await readMessages(test.platform, 'stella@example.com')
  expect(mails.map(({ subject }) => subject)).toContain('A deletion did not finish')

  await call('POST', '/api/auth/delete-account', {
    token,
    body: { password: PASSWORD, confirmation: 'DELETE' },
  })
  await test.moveClock(6_000)
  // The failed round leaves the delay at its preset of one hour, so the account stays and the
  // deletion is tried again.
  await expect.poll(() => alertsOf('account_deletion_stalled')).toHaveLength(1)
  expect(idOf('host@example.com')).toBe(userId)

  for (const one of [path, clipPath]) await rm(one, { recursive: true })
  // Two hours take the clock past the next hourly try, which now finds nothing in the way.
  await test.moveClock(2 * 3_600_000)
  await expect.poll(() => idOf('host@example.com')).toBe('')
  // Still a single alert: the successful round has resolved it, and the retry has not added
  // another.
  expect(alertsOf('account_deletion_stalled')).toMatchObject([{ status: 'resolved' }])
})
