import { expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'

const test = startLiveTest()

const ask = (method: string, path: string, body?: object) =>
  test.platform.call(method, `/api/${path}`, { token: test.host().settings.token, body })

it("binds an overlay to a scene once, in the caller's own room, until the scene is deleted", async () => {
  const roomId: string = (await ask('GET', 'rooms')).body.data[0].id
  const sceneId: string = (await ask('POST', 'entities/scene-template', { name: 'Opening' })).body.id
  const ofScene = `scene-overlay-bindings/scenes/${sceneId}`
  const list = async () => (await ask('GET', `scene-overlay-bindings?roomId=${roomId}`)).body

  for (const overlayId of ['logo', 'logo', 'ticker']) await ask('POST', ofScene, { roomId, overlayId })
  await ask('PATCH', `${ofScene}/logo/visibility?roomId=${roomId}`, { is_visible: false })
  await ask('DELETE', `${ofScene}/ticker?roomId=${roomId}`)
  expect(await list()).toMatchObject([{ scene_id: sceneId, overlay_id: 'logo', is_visible: false }])

  expect((await ask('POST', ofScene, { roomId: 'a'.repeat(24), overlayId: 'logo' })).status).toBe(404)
  expect((await test.platform.call('GET', `/api/${ofScene}?roomId=${roomId}`)).status).toBe(401)
  await ask('DELETE', `entities/scene-template/${sceneId}`)
  expect(await list()).toEqual([])
})
