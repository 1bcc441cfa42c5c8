/*
 * Checks that the server doesn't read thousands of records in one turn of the event loop, during
 * which everybody else has to wait. `watchReading` counts the calls of `JSON.parse` in each turn,
 * which works because the server runs in the same process as the test. One test multiplies records
 * of many kinds and asks the GET routes for them. The other fills a room with sessions and also
 * tries requests that write and the end of a meeting. The data is created before the counting
 * starts, so that filling isn't weighed.
 */
import { expect, it, vi } from 'vitest'
import { USERS } from '../accounts/users/users'
import { shareLinksIn } from '../events/campaigns/campaignRecords'
import { eventPagesIn, sessionsIn } from '../events/eventRecords'
import type { ListedRoute } from '../ground/controls/listRoutes'
import { letOthersWork } from '../ground/inPieces'
import { oneOf } from '../ground/storage/conditions'
import { startLiveTest } from '../live/startLiveTest'
import { API_KEYS } from '../services/connections/automation/apiKeys'
import { INTAKES } from '../services/webhooks/intakes'
import { LEADS } from '../workspace/leads/leads'
import { RECORDINGS } from '../workspace/recordings/recordingRecords'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { pathAbout } from './askEverything'
import { multiplyRecords } from './multiplyRecords'

const test = startLiveTest()

/**
 * How many sessions one room has, and how many rooms, links and keys there are. A script creates
 * that many in two days, a clinic in some years.
 */
const MANY = 4_000
/** The most records that may be read at once, while everybody else waits. */
const MAX_AT_ONCE = 3_000

/**
 * Gives one room of the host many future sessions, and gives the host and an agency's owner many
 * rooms.
 */
async function fillWorkspaces(token: string) {
  const { call, records } = test.platform
  const room = records.of(ROOMS).find({ roomPermalink: 'lobby' })!
  const plan = { title: 'Sync', room_id: room.id, scheduled_start: '2037-03-02T14:00:00Z' }
  const { id } = (await call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  const session = sessionsIn(test.platform).get(id)!
  const { id: agencyId } = records.of(USERS).find({ email: 'alma@example.com' })!
  const [ownerId, userId] = [room.ownerId, room.ownerId ?? '']
  const { id: eventId } = eventPagesIn(test.platform).create({ ownerId, linkedMeetingId: session.id })
  const held = { ownerId, eventId, holderName: 'Mia', holderType: 'tier1', status: 'active' } as const
  const lead = records.of(LEADS).list()[0]!
  const recording = records.of(RECORDINGS).find({ ownerId, status: 'completed' })!
  const intake = { ownerId, webinarId: session.id, enabled: true, secretDigest: '', secretEnding: '' }
  // `mark` keeps tokens, digests and permalinks distinct, and `hour` places the sessions one hour
  // apart. The first step has hour 200 and the last one 4,199, so they all lie in the future.
  const addOne = (mark: string, hour: number) => {
    shareLinksIn(test.platform).create({ ...held, holderEmail: mark, token: mark, linkId: mark })
    records.of(INTAKES).create({ ...intake, requestCount: hour })
    records.of(API_KEYS).create({ ownerId, userId, name: 'Key', prefix: '', digest: mark })
    // Half of the steps add a recording, which makes 2,000 for the one planned session.
    if (hour % 2 === 0) records.of(RECORDINGS).create({ ...recording, eventId: session.id })
    // There are few of these, because each session reads all of them.
    if (hour % 40 === 0) records.of(LEADS).create({ ...lead, ownerId, roomId: room.id, signer: mark })
    const scheduledStart = new Date(Date.now() + hour * 3_600_000).toISOString()
    sessionsIn(test.platform).create({ ...session, scheduledStart })
    // Makes 4,000 rooms for each of the two owners. The owner's id in the permalink keeps the two
    // rooms of a step apart.
    for (const owner of [ownerId, agencyId])
      records.of(ROOMS).create({ ...room, ownerId: owner, roomPermalink: `room-${owner}-${mark}` })
  }
  // The inner loop moves `count`, so this one has no step of its own. The work is done in 20
  // transactions of 200 steps, with a pause before each.
  for (let count = 0; count < MANY;) {
    // Otherwise the server would close the connection after some seconds of silence.
    await letOthersWork()
    records.transaction(() => {
      for (const end = count + 200; count < end; count += 1) addOne(`${count}`, count + 200)
    })
  }
  return { room, session }
}

/**
 * Counts the records that are read in one round of the event loop. Returns the places that have
 * read too many.
 */
function watchReading(mostAtOnce = MAX_AT_ONCE) {
  // `inThisRound` counts the current turn, and `most` is the highest such count since `weigh` last
  // reset it.
  let [inThisRound, most, isOver] = [0, 0, false]
  // The spy needs the original function. If it called `JSON.parse` by name, it would call itself
  // without end.
  const { parse } = JSON
  // One call stands for one record. Other JSON, such as the body of a request, is counted along
  // with them.
  vi.spyOn(JSON, 'parse').mockImplementation((...given) => {
    inThisRound += 1
    most = Math.max(most, inThisRound)
    return parse(...given)
  })
  // `setImmediate` calls back in a later turn of the loop, so the count falls to zero whenever the
  // work really gives way. Work that merely awaits settled promises stays in the same turn, and
  // its reading adds up.
  const nextRound = () => {
    inThisRound = 0
    if (!isOver) setImmediate(nextRound)
  }
  nextRound()
  const faults: string[] = []
  return {
    faults,
    // The limit itself is allowed: with the default, 3,000 records pass and 3,001 are a fault.
    // Calls must not overlap, because they share one maximum.
    async weigh(what: string, work: () => Promise<unknown>) {
      most = 0
      await work()
      if (most > mostAtOnce) faults.push(`${what} reads ${most} records in one go`)
    },
    // Without this the rounds would go on for good. One that is already scheduled still runs, but
    // it schedules no other.
    end() {
      isOver = true
    },
  }
}

/** Every address that answers a GET request. */
const listGetRoutes = async () =>
  ((await test.platform.call('GET', '/local/routes')).body as ListedRoute[]).flatMap(({ method, url }) =>
    method === 'GET' && /^\/api\/[^*]/.test(url) ? url : [],
  )

/**
 * The words that a route's address has in common with the names of its records, such as "copies"
 * and "copy".
 */
const stemsIn = (text: string) =>
  text.split(/[^a-z]+/).flatMap((word) => (word.length > 3 ? word.slice(0, 3) : []))

it('an account with much of everything is read a little at a time, too', async () => {
  const { call, signIn, records } = test.platform
  const staff = await signIn('stella@example.com')
  const times = 1_500
  const copied = await multiplyRecords(test.platform, times)
  const tokens = new Map<string, string>()
  // Signs in each owner of copied records, so that accounts are asked about what is theirs.
  for (const { email, id } of records.of(USERS).list({ id: oneOf(copied.map(({ ownerId }) => ownerId)) }))
    tokens.set(id, await signIn(email))
  // With 1,500 copies the limit is 1,400. Reading all copies of a kind at once is a fault, while a
  // smaller number of other records may be read along the way.
  const { faults, weigh, end } = watchReading(times - 100)
  const ask = (path: string, token = staff) => weigh(path, () => call('GET', path, { token }))
  for (const url of await listGetRoutes()) {
    const isForStaff = url.startsWith('/api/admin/')
    // Addresses without a parameter are tried by each owner, or by staff if they are admin routes.
    // The others are asked about single records below.
    if (!url.includes(':')) for (const token of isForStaff ? [staff] : tokens.values()) await ask(url, token)
    const stems = stemsIn(url)
    for (const { kind, id, ownerId } of url.includes(':') ? copied : []) {
      // The general entity routes don't name a kind in their address, so they are paired with
      // `entity:` kinds without a common word.
      const isEntity = url.includes('/entities/') && kind.startsWith('entity:')
      // Pairs a route with the kinds that share a stem: "copies" and "copy" both give "cop", and
      // words of up to three letters give none. Asking for each record at each route would take
      // far more requests.
      if (!isEntity && !stemsIn(kind).some((stem) => stems.includes(stem))) continue
      // If an owner has no token in the map, the default of `ask` applies and staff asks.
      await ask(pathAbout(url, { kind, id }), isForStaff ? staff : tokens.get(ownerId))
    }
  }
  end()
  expect([...new Set(faults)]).toEqual([])
}, 300_000)

it('thousands of sessions and rooms are read a little at a time, whatever is asked', async () => {
  const { call, signIn } = test.platform
  const host = await signIn()
  const { room, session } = await fillWorkspaces(host)
  const { faults, weigh, end } = watchReading()
  const ids = Object.fromEntries(['room', 'roomId', 'meetingId'].map((name) => [name, room.id]))
  // Routes expect their ids under different names, so one query has them all and goes with each
  // request.
  const query = new URLSearchParams({
    ...ids,
    roomKey: 'lobby',
    sessionId: session.id,
    webinarId: session.id,
  })
  const routes = await listGetRoutes()
  for (const token of [host, await signIn('alma@example.com')])
    for (const url of routes) {
      const path = pathAbout(url, { kind: 'scheduled-meeting', id: room.id })
      await weigh(url, () => call('GET', `${path}?${query}`, { token }))
    }
  const sessions = '/api/entities/scheduled-meeting'
  // These requests don't just list something, but may still have to look through the many
  // sessions.
  const changes: [method: string, path: string, body: object][] = [
    ['POST', '/api/oxa/chat', { message: 'What meetings do I have?' }],
    ['POST', '/api/functions/analytics.getGlobalStats', { range: '30d' }],
    ['POST', sessions, { title: 'One more', room_id: room.id }],
    ['PUT', `${sessions}/${session.id}`, { title: 'Another name' }],
  ]
  for (const [method, path, body] of changes)
    await weigh(`${method} ${path}`, () => call(method, path, { token: host, body }))

  const hana = await test.host({ room: 'lobby' }).enter()
  const gus = await test.page('Gus', { room: 'lobby' }).connect()
  gus.tell('join-waiting-room', { odId: gus.participantId, odName: 'Gus' })
  await gus.next('waiting-room-join-complete')
  // The host's answer isn't the end of the work. Waiting for the guest's notice means that the
  // reading done for it is weighed, too.
  await weigh('the end of a meeting while somebody waits', async () => {
    await hana.ask('meeting-state:end')
    await gus.next(['waiting-room-closed', 'waiting-room-session-pending'])
  })
  end()
  expect(faults).toEqual([])
}, 300_000)
