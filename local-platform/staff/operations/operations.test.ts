/*
 * Tests the staff's operations pages through their HTTP routes, against one platform that is
 * started with the 'checks' seed. The tests share its records and Adam's token, so what one of
 * them changes is there for those after it. Most of them prepare records directly in the store or
 * through other routes, and then compare what a page answers.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { USERS } from '../../accounts/users/users'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'

let platform: TestPlatform
let token: string

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  token = await platform.signIn('adam@example.com')
})
afterAll(() => platform.stop())

const read = async (path: string) =>
  (await platform.call('GET', `/api/admin/platform${path}`, { token })).body.data
/**
 * The exclamation mark suits seeded accounts only: a name that is not there makes the test throw
 * at once.
 */
const idOf = (name: string) => platform.records.of(USERS).find({ email: `${name}@example.com` })!.id

it('finds rooms by name, link, id or their owner’s address, and partners who have never opened the portal', async () => {
  const [ownerId, rooms] = [idOf('adam'), platform.records.of(ROOMS)]
  rooms.create({ ownerId, name: 'Zebra talks', roomPermalink: 'z1', sessionType: 'webinar' })
  rooms.create({ ownerId, name: 'Zebra weekly', roomPermalink: 'z2' })
  // A studio room is left out of the listing, which is why the next search finds two rooms and not
  // three. Its own id still finds it.
  const quick = rooms.create({ ownerId, name: 'Zebra quick', roomPermalink: '', isStudioRoom: true })
  expect((await read('/rooms?search=zEBRA')).total).toBe(2)
  expect((await read('/rooms?search=z2')).rooms).toMatchObject([{ roomName: 'Zebra weekly' }])
  expect((await read(`/rooms?search=${quick.id}`)).rooms).toMatchObject([{ roomName: 'Zebra quick' }])
  // The "@" turns this into a search by owner. The room without a type counts as 'meeting', which
  // sorts before 'webinar', so it comes first on a page of one.
  expect((await read('/rooms?search=adam@&sortBy=roomType&limit=1')).rooms).toMatchObject([
    { roomName: 'Zebra weekly' },
  ])

  platform.records.of(USERS).update(ownerId, { whitelabelEnabled: true })
  // Neither client has ever signed in, so the one membership is Adam's own as the owner. Only the
  // client who was sent a welcome mail counts as a pending invitation.
  for (const [name, sendWelcomeEmail] of [
    ['listed', false],
    ['invited', true],
  ]) {
    const body = { name, email: `${name}@clients.example`, sendWelcomeEmail }
    await platform.call('POST', `/api/members/${ownerId}`, { token, body })
  }
  expect((await read('/partners?search=ADAM@')).partners).toMatchObject([
    { ownerId, enabled: true, memberships: 1, pendingInvitations: 1 },
  ])
})

it('counts rewards that were taken back against the net figure, not against what was issued', async () => {
  for (const amount of [5, -2])
    await platform.call('POST', '/api/admin/rewards/adjust', {
      token,
      body: { userId: idOf('stella'), amount, reason: 'Test' },
    })
  // Other rows may stand beside this one, so the test asks only that it is among them.
  expect((await read('/costs')).tokensToday).toContainEqual({
    _id: { day: expect.any(String), actionType: 'adjustment' },
    count: 2,
    amount: 3,
    issued: 5,
  })
})

it('is degraded after a recording has failed today, and leaves out unknown figures', async () => {
  const recordings = platform.records.of(RECORDINGS)
  // The stop time is set to now, so the recording falls within the last 24 hours whenever it
  // started.
  recordings.update(recordings.find({ status: 'completed' })!.id, {
    status: 'failed',
    stoppedAt: new Date().toISOString(),
  })
  const { checks, signals, database, deploy } = await read('/health')
  expect(checks).toContainEqual(expect.objectContaining({ id: 'recordings', status: 'degraded' }))
  expect(signals.failedRecordings24h).toBe(1)
  expect([database.serverStatus, deploy.region]).toEqual([undefined, undefined])
})

it('counts only the staff who can sign in', async () => {
  const stella = idOf('stella')
  // With Stella disabled no super admin is left, so the item fails although her record still
  // exists.
  platform.records.of(USERS).update(stella, { staffBlock: 'disabled' })
  const [access] = (await read('/launch-checklist')).categories
  expect(access.items[0]).toMatchObject({ id: 'super-admin', status: 'fail' })
  expect(JSON.stringify(access)).not.toContain('stella@example.com')
  // Her account is restored because the platform is shared with the test that follows.
  platform.records.of(USERS).update(stella, { staffBlock: undefined })
})

it('remembers over a restart on which day a change first ran', async () => {
  // The comparison covers the ids and deployedAt, so notes that were stored anew at the restart
  // would show up here.
  const before = await read('/changelog')
  await platform.restart()
  expect(await read('/changelog')).toEqual(before)
})
