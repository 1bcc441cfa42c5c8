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
  const stop = () => post('stop', { 'X-Recording-Stop-Grant': stopGrant }, { sid })
  expect((await stop()).status).toBe(403)
  expect((await post('stop', asHost, { sid })).status).toBe(200)
})
