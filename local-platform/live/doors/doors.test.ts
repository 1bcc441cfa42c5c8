import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { TestPage } from '../testing'

let platform: TestPlatform
let hostToken: string
const pages: TestPage[] = []
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
beforeEach(async () => {
  await platform.call('POST', '/local/reset')
  hostToken = await platform.signIn()
})
afterEach(() => pages.splice(0).forEach((page) => page.close()))
afterAll(() => platform.stop())

function page(name: string, settings: ConstructorParameters<typeof TestPage>[2] = {}) {
  const made = new TestPage(platform, name, settings)
  pages.push(made)
  return made
}
const host = (room?: string) => page('Hana', { token: hostToken, room })

it('lets a host open the room and a guest follow', async () => {
  const guest = page('Gus')
  expect(await guest.askDoor()).toMatchObject({ status: 403, body: { code: 'ROOM_NOT_STARTED' } })

  const hana = await host().enter()
  const gus = await guest.enter()
  expect(await hana.next('meeting-state:participant-joined')).toMatchObject({ name: 'Gus', role: 'attendee' })
  const { snapshot } = (await gus.snapshot()).body
  expect(snapshot.hostId).toBe(hana.participantId)
  expect(Object.keys(snapshot.participants)).toEqual([String(hana.uid), String(gus.uid)])
  expect(snapshot.sessionId).toMatch(/^demo-/)
})
