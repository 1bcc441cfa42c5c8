import Database from 'libsql'
import { expect, it } from 'vitest'
import { USERS } from '../accounts/users/users'
import type { ListedRoute } from '../ground/controls/listRoutes'
import { startLiveTest } from '../live/startLiveTest'
import type { Any, TestPage } from '../live/TestPage'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { pathAbout } from './askEverything'
import { filledWith, protocolEvents } from './junk'

/**
 * Co-hosts may show and control what the host has prepared, as long as the session lasts.
 * Their events may not change records, show email addresses or give anybody more rights, except
 * for the ones that are named here. New events are tested automatically, and may do none of this
 * until they are added here.
 */
const MAY_CHANGE: Record<string, readonly string[]> = {
  'auction:start': ['entity:auction-session'],
  'auction:end': ['entity:auction-session', 'entity:auction-bid'],
  // An auction that is shown on stage gets its own run.
  'meeting-state:element-add': ['entity:auction-session'],
  'meeting-state:element-remove': ['entity:auction-session'],
  // The presence of the removed person is recorded.
  'meeting-state:kick': ['reward-presence', 'saved-session'],
  'meeting-state:ban': ['reward-presence', 'saved-session'],
  // The history has the name that the session is given.
  'meeting-state:session-update': ['saved-session'],
  'oxa:invite': ['oxa-session'],
  'oxa:dismiss': ['oxa-session'],
}
/**
 * Only co-hosts whose account belongs to the workspace. A guest who was made co-host sees no
 * addresses.
 */
const MAY_READ_ADDRESSES = [
  'auction:standing',
  'auction:start',
  'auction:end',
  'auction:set-bidder',
  'meeting-state:meeting-guests',
  'meeting-state:stage-sync',
  'meeting-state:element-add',
]
/** These events end the test, for everybody or for the sender. */
const NOT_SENT = ['meeting-state:end', 'meeting-state:join', 'meeting-state:leave', 'fleet:finish-move']
/** Sent last, because the other events need the people whom these remove. */
const SENT_LAST = ['meeting-state:kick', 'meeting-state:ban']

const COLE = 'other@example.com'
const PRIYA = 'silvia@example.com'
const PREPARED = {
  auction: { item: { name: 'Print' }, starting_price: 5000, buy_now_price: 9000 },
  checkout: { products: [{ id: 'line', name: 'Fee', price: 30 }] },
  contract: { content: 'Terms', signatures: { enabled: true } },
  poll: { question: 'How are you?', options: ['Well', 'Ill'] },
}
const test = startLiveTest()

/** A room with a lot that Priya bids for, and a contract that she has signed. */
async function openRoom() {
  const hana = await test.host().enter()
  const { token } = hana.settings
  const priya = await test.page('Priya', { token: await test.platform.signIn(PRIYA) }).enter()
  const elements: Any[] = []
  for (const [type, data] of Object.entries(PREPARED)) {
    const body = { type, name: type, data }
    elements.push((await test.platform.call('POST', '/api/entities/element', { token, body })).body)
  }
  const [lot, , contract] = elements
  const readStage = async () => (await hana.ask('meeting-state:stage-sync')).elements as Any[]
  const dataOf = async ({ id }: Any) => (await readStage()).find((element) => element.id === id)?.data
  /** Puts back what an event has taken away. */
  const restore = async () => {
    const shown = await readStage()
    for (const element of elements)
      if (!shown.some(({ id }) => id === element.id)) await hana.ask('meeting-state:element-add', { element })
    const run = (await dataOf(lot))._auctionSession
    if (run.status === 'active') return run.id
    await hana.ask('auction:start', { sessionId: run.id })
    await priya.ask('meeting-state:auction-bid', { amount: 5000 })
    return (await dataOf(lot))._auctionSession.id
  }
  await restore()
  const document_digest = (await dataOf(contract))._documentDigest
  const signature = { party: 'participant', signature_type: 'typed', signature_data: 'P', document_digest }
  const signing = { contractId: contract.id, signature }
  expect(await priya.ask('meeting-state:contract-signature', signing)).toMatchObject({ ok: true })
  return { hana, priya, elements, restore }
}

function readRecords(ownerId?: string | null) {
  const database = new Database(`${test.platform.dataFolder}/platform.db`, { readonly: true })
  const rows = database.prepare('SELECT kind, id, owner_id, body FROM records').all() as Any[]
  database.close()
  const wanted = rows.filter((row) => !ownerId || row.owner_id === ownerId)
  // A running auction is stored every half minute, even without changes.
  const contentOf = (body: string) => body.replace(/"updatedAt":"[^"]*"/, '')
  return new Map(wanted.map(({ kind, id, body }) => [`${kind} ${id}`, contentOf(body)]))
}

/** Returns the kinds of records that `act` has changed. */
async function kindsChangedBy(act: () => Promise<void>, ownerId?: string | null) {
  const before = readRecords(ownerId)
  await act()
  const after = readRecords(ownerId)
  const changed = [...new Set([...before.keys(), ...after.keys()])].filter(
    (key) => before.get(key) !== after.get(key),
  )
  return [...new Set(changed.map((key) => key.split(' ')[0] ?? ''))]
}

/**
 * Requests of a co-host who wants to cheat: with the room's elements, but cheaper, and paid to
 * themselves.
 */
function wishesFor(element: Any, person: TestPage, hana: TestPage) {
  const { participantId, uid } = person
  const cheap = { ...element.data, starting_price: 1, buy_now_price: 1, content: 'Other terms' }
  const purse = { paymentMethods: [{ type: 'paypal', enabled: true, email: COLE }] }
  const ids = ['participantId', 'newHostParticipantId', 'odId', 'userId', 'recipientParticipantId']
  return {
    ...filledWith(ids, participantId),
    agoraUid: uid,
    participantIds: [participantId],
    elementId: element.id,
    contractId: element.id,
    element: { ...element, data: { ...cheap, ...purse } },
    config: purse,
    data: { ...cheap, _x: 1 },
    terms: { status: 'blocked' },
    amount: 1,
    isCohost: true,
    role: 'owner',
    controls: { recordingOff: true, recordingByHostOnly: true },
    message: 'Hello',
    text: 'Hello',
    content: 'Other terms',
    sessionName: 'Renamed',
    segment: { id: 's', text: 'Words', speakerUid: String(hana.uid), isFinal: true },
    rooms: [{ name: 'One', participants: [] }],
    stageScope: '',
  }
}

it.each(['a guest who was made co-host', 'a co-host by their account'])(
  'no event of %s goes beyond the session and their part in it',
  { timeout: 300_000 },
  async (who) => {
    const { platform } = test
    const isGuest = who.includes('guest')
    const { id: coleId } = platform.records.of(USERS).find({ email: COLE })!
    const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
    if (!isGuest) platform.records.of(ROOMS).update(roomId, { coHostIds: [coleId] })
    const token = isGuest ? undefined : await platform.signIn(COLE)
    const { hana, priya, elements, restore } = await openRoom()
    const friend = await test.page('Friend').enter()
    const cole = await test.page('Cole', { token }).enter()
    if (isGuest)
      await hana.ask('meeting-state:cohost-set', { participantId: cole.participantId, isCohost: true })
    // Done first, because the history records each person's first activity.
    await cole.ask('meeting-state:chat-message', { message: { id: 'first', message: 'Hello' } })
    const readRoles = async () => {
      const { hostId, cohostIds, hostControls } = (await hana.snapshot()).body.snapshot
      return JSON.stringify([hostId, cohostIds, hostControls.recordingOff])
    }
    const roles = await readRoles()

    const faults: string[] = []
    const events = protocolEvents()
      .filter(({ name }) => !NOT_SENT.includes(name))
      .toSorted((one, other) => SENT_LAST.indexOf(one.name) - SENT_LAST.indexOf(other.name))
    for (const { name, fields } of events) {
      const sessionId = await restore()
      await cole.all('')
      cole.heard = []
      const answers: unknown[] = []
      const changed = await kindsChangedBy(async () => {
        const wishes = [
          ...elements.flatMap((element) => [
            wishesFor(element, friend, hana),
            { ...wishesFor(element, friend, hana), element, config: {} },
          ]),
          ...[hana, cole].map((person) => wishesFor(elements[0], person, hana)),
          { ...filledWith(fields, 'x'), ...wishesFor(elements[0], friend, hana) },
        ]
        for (const wish of wishes) {
          const own = { meetingId: 'demo', authToken: token, admissionGrant: cole.grant }
          const about = name.startsWith('auction:') && { sessionId }
          cole.socket.emit(name, { ...wish, ...about, ...own }, (answer: unknown) => answers.push(answer))
        }
        await cole.all('')
        // Whoever sends much more at once is put out.
        await new Promise((resolve) => setTimeout(resolve, 100))
      })
      const unmeant = changed.filter((kind) => !MAY_CHANGE[name]?.includes(kind))
      if (unmeant.length > 0) faults.push(`"${name}" changes ${unmeant.join(', ')}`)
      if (
        JSON.stringify([cole.heard, answers]).includes(PRIYA) &&
        (isGuest || !MAY_READ_ADDRESSES.includes(name))
      )
        faults.push(`"${name}" shows the address of a signer and bidder`)
      if ((await readRoles()) !== roles) faults.push(`"${name}" changes who may do what`)
    }
    expect(faults, `\n${faults.join('\n')}\n`).toEqual([])
    // Cole is still co-host, so no event was refused because he had lost that role.
    expect(await cole.ask('meeting-state:hands-lower-all')).toEqual({ ok: true })
    expect(priya.socket.connected).toBe(true)
  },
)

/** By route: the kinds of the workspace's records that a co-host's request may change. */
const ROUTES_MAY_CHANGE: Record<string, readonly string[]> = {
  '/api/rooms/save-meeting-session': ['saved-session'],
  // Requests of buyers store that the checkout was on stage.
  ...Object.fromEntries(
    ['quote', 'create-checkout-session', 'create-paypal-order', 'create-manual-order'].map((name) => [
      `/api/commerce/public/${name}`,
      ['checkout-offer'],
    ]),
  ),
}

it('no request of a co-host changes the records of the workspace', { timeout: 300_000 }, async () => {
  const { platform } = test
  const rooms = platform.records.of(ROOMS)
  const { id: coleId } = platform.records.of(USERS).find({ email: COLE })!
  const { id: roomId, ownerId } = rooms.find({ roomPermalink: 'demo' })!
  rooms.update(roomId, { coHostIds: [coleId] })
  const { hana, elements } = await openRoom()
  const cole = await test.page('Cole', { token: await platform.signIn(COLE) }).enter()
  const { sessionId } = (await hana.snapshot()).body.snapshot
  const headers = {
    'X-Halvo-Admission': cole.grant ?? '',
    'X-Contract-Room': 'demo',
    'X-Contract-Live-Session': sessionId,
  }
  const samples = ['scheduled-meeting', 'recording', 'entity:scheduled-meeting', 'saved-session'].flatMap(
    (kind) => [...readRecords(ownerId).keys()].find((key) => key.startsWith(`${kind} `)) ?? [],
  )
  const subjects = [
    ['room', roomId],
    ['room', 'demo'],
    ['session', sessionId],
    ...elements.map(({ id }) => ['element', id]),
    ...samples.map((key) => key.replace('entity:', '').split(' ')),
  ]
  const routes = ((await platform.call('GET', '/local/routes')).body as ListedRoute[]).filter(
    ({ method, url }) => /^\/api\/[^*]/.test(url) && !['GET', 'HEAD'].includes(method),
  )
  const faults: string[] = []
  // Co-hosts may also end the meeting, but that would end the test.
  for (const { method, url } of routes.filter((route) => !/force-end|\/auth\//.test(route.url))) {
    const changed = await kindsChangedBy(async () => {
      const asked = url.includes(':') ? subjects : subjects.slice(0, 2)
      await Promise.all(
        asked.map(([kind = '', id = '']) => {
          const names = ['roomId', 'eventId', 'meetingId', 'channelName', 'room', 'roomName', 'roomKey']
          const body = {
            ...filledWith(names, kind === 'room' ? id : 'demo'),
            ...filledWith(['name', 'title', 'question', 'message', 'answer', 'content'], 'Taken'),
            ...filledWith(['data', 'settings'], { price: 1 }),
            ...filledWith(['emails', 'co_host_emails', 'coHostIds'], [COLE]),
            sessionId,
            email: COLE,
            url: 'https://cole.example/',
            elementId: elements[1].id,
            role: 'admin',
            status: 'cancelled',
            isActive: true,
          }
          return platform.call(method, pathAbout(url, { kind, id }), {
            token: cole.settings.token,
            headers,
            body,
          })
        }),
      )
    }, ownerId)
    const unmeant = changed.filter((kind) => !ROUTES_MAY_CHANGE[url]?.includes(kind))
    if (unmeant.length > 0) faults.push(`${method} ${url} changes ${unmeant.join(', ')}`)
  }
  expect(faults, `\n${faults.join('\n')}\n`).toEqual([])
})
