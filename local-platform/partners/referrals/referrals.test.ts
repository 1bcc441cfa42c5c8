/*
 * Checks the referral routes over HTTP against one test platform that the tests here share: clicks
 * on links, codes told before a sign-up, and the sign-up itself. Stored records and used-up rate
 * limits carry over from one test to the next, which the expected counts have to allow for. One
 * test calls the affiliate functions directly instead.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { claimSlug, keepLinksOf, referrerOf } from './affiliates'
import { CLICKS } from './programRoutes'

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ settings: { STUDIO_SIGNUP_DISABLED: '' } })
})
afterAll(() => platform.stop())

it('counts each click on a referral link under an id of its own', async () => {
  const click = (slug: string) =>
    platform.call('GET', `/api/affiliate/redirect?slug=${slug}&track_only=1&dest=whitelabel`)
  // The codes differ only in case and end up as the same slug. These are the first two clicks
  // towards the limit.
  const [first, second] = [await click('Rita'), await click('rita')]
  expect(first.body.click_id).toMatch(/^[0-9a-f]{24}$/)
  expect(second.body.click_id).not.toBe(first.body.click_id)
  expect((await click('no_code')).status).toBe(400)
  const own = { token: await platform.signIn() }
  const { shareSlug } = (await platform.call('GET', '/api/affiliate/me', own)).body.data
  expect((await platform.call('GET', `/api/affiliate/redirect?slug=${shareSlug}`, own)).status).toBe(200)
  expect(platform.records.of(CLICKS).find({ slug: shareSlug }), 'a referrer has tried the link').toBeNull()
  // Extra clicks aren't stored, so that nobody can fill the disk.
  for (let more = 0; more < 150; more += 1) await click('rita')
  expect((await click('rita')).body.click_id).toMatch(/^[0-9a-f]{24}$/)
  // The two clicks at the start and 98 of the 150 fill the allowance of 100. The refused code and
  // the referrer's own click returned before the limiter was asked, so they used none of it.
  expect(platform.records.of(CLICKS).count()).toBe(100)
})

it('gives nobody the link of a deleted account, because its readers would pay a stranger', () => {
  claimSlug(platform, 'priya', 'priya')
  keepLinksOf(platform, 'priya')
  expect([referrerOf(platform, 'priya'), claimSlug(platform, 'mallory', 'priya')]).toEqual([null, 'priya-2'])
})

it.each([
  ['the sign-up', 'gus@example.com', { refCode: 'Rita' }, {}],
  ['what the page told before it', 'gina@example.com', {}, { refCode: 'Rita' }],
  ['the sign-up, whatever was told before it', 'gael@example.com', { refCode: 'Rita' }, { refCode: 'thief' }],
])('recognizes by %s who referred a new customer', async (_, email, named, intended) => {
  const intend = (body: object) =>
    platform.call('POST', '/api/affiliate/intent', { body: { email, ...body } })
  // For the first row this sends no code, so it is refused and stores nothing.
  await intend(intended)
  // A second referrer changes nothing.
  if ('refCode' in intended) await intend({ refCode: 'other-thief' })
  const form = { name: 'Gus Guest', email, password: 'ten letters', acceptedTerms: true, ageConfirmed: true }
  const { body } = await platform.call('POST', '/api/auth/register', { body: { ...form, ...named } })
  expect(body.user.referredBy).toBe('rita')
})

it('stores future sign-ups only for valid addresses, and limits them', async () => {
  const intend = async (email: string) =>
    (await platform.call('POST', '/api/affiliate/intent', { body: { email, refCode: 'rita' } })).status
  expect(await intend(`gus@${'x'.repeat(50_000)}.com`)).toBe(400)
  const statuses = new Set<number>()
  for (let count = 0; count < 61; count += 1) statuses.add(await intend(`gus${count}@example.com`))
  // A Set keeps the order of insertion, so this also proves that successes came first. With 60
  // allowed, 61 tries must reach the 429 even if no earlier test had used any.
  expect([...statuses]).toEqual([200, 429])
})
