/*
 * Checks that a stop grant is judged by its holder's rights at the moment of use, not at the
 * moment of issue. Each test starts a recording, reports the fake browser as ready, collects a
 * grant for a second person and then takes that person's rights away. The refused stop is tried
 * before the permitted one, while the recording still runs.
 */
import { expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'
import { fakeBrowsers } from './testing/fakeBrowsers'

const test = startLiveTest()

it.each([
  ['ban', {}],
  ['cohost-set', { isCohost: false }],
])('lets nobody stop a recording by an earlier grant after a %s', async (decision, more) => {
  const browsers = fakeBrowsers()
  const [hana, cora] = [await test.host().enter(), await test.page('Cora').enter()]
  const { participantId } = cora
  const post = (path: string, headers: Record<string, string>, body: object) =>
    test.platform.call('POST', `/api/recording/${path}`, { headers, body: { meetingId: 'demo', ...body } })
  const asHost = { 'X-Halvo-Admission': hana.grant! }
  const { sid } = (await post('start', asHost, {})).body
  await post('ready', {}, { readyToken: browsers[0]!.readyToken })
  await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  const headers = { 'X-Halvo-Admission': cora.grant! }
  const { stopGrant } = (await test.platform.call('GET', '/api/recording/stop-grant/demo', { headers })).body
  expect(stopGrant).toEqual(expect.any(String))
  await hana.ask(`meeting-state:${decision}`, { participantId, ...more })
  // Sends the grant without an admission or token, so nothing else can let the request through.
  const stop = () => post('stop', { 'X-Recording-Stop-Grant': stopGrant }, { sid })
  expect((await stop()).status).toBe(403)
  // Also proves that the refused attempt stopped nothing: a recording that was already saving
  // would answer 409, and a missing one 404.
  expect((await post('stop', asHost, { sid })).status).toBe(200)
})

it('lets hosts stop their recording even if their sign-in has ended, but nobody who has left the team', async () => {
  const browsers = fakeBrowsers()
  const { call, signIn } = test.platform
  const [hana, ada] = [await test.host().enter(), await signIn('ada@example.com')]
  const token = await signIn()
  const body = { meetingId: 'demo' }
  const { sid, stopGrant } = (await call('POST', '/api/recording/start', { token, body })).body
  await call('POST', '/api/recording/ready', { body: { readyToken: browsers[0]!.readyToken } })
  const ofAda = (await call('GET', '/api/recording/stop-grant/demo', { token: ada })).body.stopGrant
  const team = (await call('GET', '/api/team/members', { token })).body.data
  const { id } = team.find(({ email }: { email: string }) => email === 'ada@example.com')
  expect((await call('DELETE', `/api/team/members/${id}`, { token })).status).toBe(200)
  hana.close()
  // With all three sign-ins ended, only the grants are left to decide.
  for (const one of [token, hana.settings.token, ada]) await call('POST', '/api/auth/logout', { token: one })

  const stop = async (grant: string) => {
    const headers = { 'X-Recording-Stop-Grant': grant }
    return (await call('POST', '/api/recording/stop', { headers, body: { sid } })).status
  }
  expect([await stop(ofAda), await stop(stopGrant)]).toEqual([403, 200])
})
