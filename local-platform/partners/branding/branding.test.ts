/*
 * Asks the whitelabel lookup over HTTP without a session, on one platform with the `checks` seed
 * that is started once for the file and stopped after it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
afterAll(() => platform.stop())

it("tells every visitor of an agency's domain its brand, and nothing for other domains", async () => {
  const resolve = async (host: string) =>
    (await platform.call('GET', `/api/users/whitelabel/resolve?hostname=${host}&v=2`)).body
  // The capital B must not matter: the route lowercases the hostname before it compares it with
  // verified domains.
  const { data } = await resolve('Brand.example.com')
  expect(data).toMatchObject({
    isWhiteLabeled: true,
    appName: 'Northlight Live',
    supportEmail: 'help@northlight.example.com',
  })
  expect(data.accountId).toMatch(/^[0-9a-f]{24}$/)
  // Pages only accept `data: null` as "no brand here". Anything else counts as a failure.
  expect(await resolve('elsewhere.example.com')).toEqual({ success: true, data: null })
})
