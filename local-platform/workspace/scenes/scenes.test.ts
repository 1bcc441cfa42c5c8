/*
 * Runs the scene and overlay routes over HTTP against a live test platform, signed in as its host
 * unless a test passes another token or none. The first test follows bindings from creation to the
 * deletion of their scene; the second checks who sees a scene and who may change it. Both create
 * their own scene, so neither depends on the other.
 */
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

  // "logo" is sent twice on purpose. The list below must then hold one entry, as toMatchObject
  // also compares the length of arrays.
  for (const overlayId of ['logo', 'logo', 'ticker']) await ask('POST', ofScene, { roomId, overlayId })
  await ask('PATCH', `${ofScene}/logo/visibility?roomId=${roomId}`, { is_visible: false })
  await ask('DELETE', `${ofScene}/ticker?roomId=${roomId}`)
  expect(await list()).toMatchObject([{ scene_id: sceneId, overlay_id: 'logo', is_visible: false }])

  // The scene and the overlay are valid here, so the 404 can only come from the room.
  expect((await ask('POST', ofScene, { roomId: 'a'.repeat(24), overlayId: 'logo' })).status).toBe(404)
  expect((await test.platform.call('GET', `/api/${ofScene}?roomId=${roomId}`)).status).toBe(401)
  await ask('DELETE', `entities/scene-template/${sceneId}`)
  // Nobody deleted the "logo" binding itself; it goes with its scene, through the record.deleted
  // event.
  expect(await list()).toEqual([])
})

it('shows the scenes of a workspace only there, beside those of the platform', async () => {
  const body = { name: 'Launch', description: 'Not before May', ownerId: null }
  const { id } = (await ask('POST', 'entities/scene-template', body)).body
  const namesFor = async (email: string) => {
    const token = await test.platform.signIn(email)
    const { body: scenes } = await test.platform.call('GET', '/api/entities/scene-template', { token })
    return scenes.map(({ name }: { name: string }) => name)
  }
  expect(await namesFor('host@example.com')).toEqual(expect.arrayContaining(['Launch', 'Community panel']))
  expect(await namesFor('cole@example.com')).toContain('Launch')
  // An exact match, unlike the two above: an account without scenes of its own sees the platform's
  // scene and nothing else.
  expect(await namesFor('other@example.com')).toEqual(['Community panel'])
  const token = await test.platform.signIn('other@example.com')
  const path = `/api/entities/scene-template/${id}`
  expect((await test.platform.call('GET', path, { token })).status).toBe(404)
  const [{ id: ofPlatform }] = (await ask('GET', 'entities/scene-template?name=Community%20panel')).body
  // A platform scene is visible to this caller, so changing it is answered with 403, not with the
  // 404 that hides a foreign scene.
  expect((await ask('PUT', `entities/scene-template/${ofPlatform}`, { name: 'Mine' })).status).toBe(403)
})
