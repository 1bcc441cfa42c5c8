import { expect, it } from 'vitest'
import { startLiveTest } from '../startLiveTest'

const test = startLiveTest()

it('holds as many people as its preset says; hosts and those who were inside always fit', async () => {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { maxParticipants: 2 } })
  const gus = await test.page('Gus').enter()
  expect(await test.page('Nia').askDoor()).toMatchObject({ status: 403, body: { code: 'capacity-reached' } })
  expect((await gus.askDoor()).status).toBe(200)
  expect((await test.host().askDoor()).status).toBe(200)
})
