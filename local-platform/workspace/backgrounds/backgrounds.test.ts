/*
 * Tests the background pictures of rooms over HTTP: who may add, list and remove them, and when
 * the stored files disappear. All tests share one platform, so pictures and changed rooms carry
 * over from one to the next.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { USERS } from '../../accounts/users/users'
import { TestPage } from '../../live/TestPage'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { ROOMS } from '../rooms/roomRecord'

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
afterAll(() => platform.stop())

/**
 * The files contain only zeros, so nothing but their name and size can decide whether they are
 * accepted.
 */
function upload(token: string, name: string, size: number, roomId = 'demo') {
  const form = new FormData()
  form.append('background', new Blob([new Uint8Array(size)]), name)
  form.append('roomId', roomId)
  return platform.call('POST', '/api/virtual-backgrounds/upload', { token, body: form })
}
const list = async (token: string) =>
  (await platform.call('GET', '/api/virtual-backgrounds/room/demo', { token })).body
/**
 * A file may disappear some time after the reply, so this asks for up to five seconds.
 */
const isGone = (address: string) =>
  vi.waitUntil(async () => (await fetch(address)).status === 404, { timeout: 5_000 })

it('stores the pictures of a room: people who run it add and remove them, and everybody in it sees them', async () => {
  const [host, guest] = [await platform.signIn(), await platform.signIn('other@example.com')]
  // Exactly 5 MB is still accepted; the last test tries one byte more.
  const { data: photo } = (await upload(host, 'office.jpg', 5 * 2 ** 20)).body
  const body = { prompt: 'A sunny studio', roomId: 'demo' }
  const drawn = (await platform.call('POST', '/api/openai/generate-background', { token: host, body })).body
  // The newest comes first, so the drawn picture precedes the photo. The lists must have the same
  // length, which needs a demo room without other pictures: this test has to run before those that
  // leave some there.
  expect(await list(guest)).toMatchObject(
    [drawn.background, photo].map(({ id, name, url }) => ({ id, name, url })),
  )

  const remove = (token: string) => platform.call('DELETE', `/api/virtual-backgrounds/${photo.id}`, { token })
  // A guest gets 404, just as for a room that doesn't exist.
  expect((await upload(guest, 'mine.png', 10)).status).toBe(404)
  expect((await remove(guest)).status).toBe(404)
  expect((await remove(host)).status).toBe(200)
  expect(await list(host)).toHaveLength(1)
  await isGone(photo.url)
})

it('deletes them with their room, except one that another room offers', async () => {
  const token = await platform.signIn()
  const rooms = platform.records.of(ROOMS)
  const [secret, lobby] = ['secret', 'lobby'].map((roomPermalink) => rooms.find({ roomPermalink })!)
  const [office, logo] = [
    (await upload(token, 'office.jpg', 10, 'secret')).body.data,
    (await upload(token, 'logo.jpg', 10, 'secret')).body.data,
  ]
  // The lobby now shows the logo by its address, without a background record of its own.
  rooms.update(lobby!.id, { meetingBackgroundImage: logo.url })
  expect((await platform.call('DELETE', `/api/rooms/${secret!.id}`, { token })).status).toBe(200)
  // Waiting for the office picture first shows that the clearing has taken place. Otherwise the
  // logo might be found merely because nothing was deleted yet.
  await isGone(office.url)
  expect((await fetch(logo.url)).status).toBe(200)
})

it('protects them from a co-host whom the host has put out of the running room', async () => {
  const [host, other] = [await platform.signIn(), await platform.signIn('other@example.com')]
  const rooms = platform.records.of(ROOMS)
  const userId = platform.records.of(USERS).find({ email: 'other@example.com' })?.id ?? ''
  rooms.update(rooms.find({ roomPermalink: 'demo' })?.id ?? '', { coHostIds: [userId] })
  const { data: photo } = (await upload(host, 'shelf.jpg', 10)).body
  const remove = () => platform.call('DELETE', `/api/virtual-backgrounds/${photo.id}`, { token: other })
  const hana = new TestPage(platform, 'Hana', { token: host })
  const olga = new TestPage(platform, 'Olga', { token: other })
  await hana.enter()
  await olga.enter()
  // Olga may still upload here, so the refusal below comes from the ban and not from a missing
  // role.
  expect((await upload(other, 'mine.png', 10)).status).toBe(200)
  await hana.ask('meeting-state:ban', { participantId: olga.participantId })
  expect((await remove()).status).toBe(404)
  // The platform outlives this test, so the pages must not stay connected.
  for (const page of [hana, olga]) page.close()
})

// The first two are refused for the file, the last for its room, although its file would pass.
it.each([
  ['a picture above 5 MB', 'large.png', 5 * 2 ** 20 + 1, 'demo', 400],
  ['a file that is no photo', 'page.svg', 10, 'demo', 400],
  ['a room that does not exist', 'office.png', 10, 'nowhere', 404],
])('refuses %s', async (_, name, size, roomId, status) => {
  expect((await upload(await platform.signIn(), name, size, roomId)).status).toBe(status)
})
