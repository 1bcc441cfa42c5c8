import { expect, it } from 'vitest'
import { sendTestContract } from '../../contracts/testing/sendTestContract'
import { startLiveTest } from '../../live/startLiveTest'
import { CUSTOMER_PAYMENTS } from '../../partners/ledger/customerPayments'
import { REFERRALS } from '../../partners/referrals/commissions'
import { PASSWORD } from '../../startTestPlatform'
import { USERS } from '../users/users'

const test = startLiveTest()

const idOf = (email: string) => test.platform.records.of(USERS).find({ email })?.id ?? ''

async function deleteAccounts(...emails: string[]) {
  for (const email of emails) {
    const token = await test.platform.signIn(email)
    const body = { password: PASSWORD, confirmation: 'DELETE' }
    await test.platform.call('POST', '/api/auth/delete-account', { token, body })
  }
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
    return answers.map(({ status }) => (status < 300 ? 'open' : status < 500 ? 'refused' : 'broken'))
  }

  expect(await knock()).toEqual(['open', 'open', 'open'])
  await deleteAccounts('host@example.com')
  expect(await knock()).toEqual(['refused', 'refused', 'refused'])
})

it('keeps what customers have paid when their referrer goes, and expects no renewal of a deleted customer', async () => {
  const { records } = test.platform
  const [payments, referrals] = [records.of(CUSTOMER_PAYMENTS), records.of(REFERRALS)]
  const paidBefore = payments.sum('paidCents', {})
  expect(payments.count({ ownerId: idOf('petra@example.com') })).toBeGreaterThan(0)
  const referral = referrals.find({ ownerId: idOf('rafael@example.com'), status: 'active' })
  const customer = records.of(USERS).need(referral?.customerId ?? '')

  await deleteAccounts('petra@example.com', customer.email)
  expect(payments.sum('paidCents', {})).toBe(paidBefore)
  expect(payments.count({ ownerId: null, state: 'Maturing' })).toBe(0)
  expect(referrals.find({ customerId: customer.id })).toMatchObject({ status: 'churned' })
})
