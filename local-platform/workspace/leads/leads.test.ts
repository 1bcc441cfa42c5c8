import { expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'

const test = startLiveTest()

it('stores one lead for each address, from people in the room, for the host alone', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const signUp = async (email: string, more: object = {}) => {
    const body = { leadCaptureId: 'form', formData: { email }, admissionGrant: gus.grant, ...more }
    return (await test.platform.call('POST', '/api/leads/submit', { body })).status
  }
  expect(await signUp('gus@example.com')).toBe(404)
  const element = { id: 'form', type: 'lead_capture', name: 'Guide', data: { design: { v: 2 } } }
  await hana.ask('meeting-state:element-add', { element, stageScope: '' })

  expect(await signUp('no address')).toBe(400)
  expect(await signUp('out@example.com', { admissionGrant: '' })).toBeGreaterThanOrEqual(400)
  expect([await signUp('gus@example.com'), await signUp(' GUS@example.com')]).toEqual([200, 200])

  const { body: leads } = await test.platform.call('GET', '/api/leads', { token: hana.settings.token })
  expect(leads).toMatchObject([
    { leadCaptureName: 'Guide', participantName: 'Gus', formData: { email: 'gus@example.com' } },
  ])
  expect((await test.platform.call('GET', `/api/leads/${leads[0].id}`)).status).toBe(401)
})
