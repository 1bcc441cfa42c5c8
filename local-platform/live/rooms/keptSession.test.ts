/*
 * Tests how a room's session is written to the store piece by piece and read back, from both ends.
 * One test drives live pages and measures the written text, so that the cost of a visit does not
 * grow with the number of earlier guests. The others join a stub room to a KeptSession over a real
 * database in a temporary folder: they change the state, save it, and restore it into an empty
 * second room for comparison. The database is all that the two rooms share, so whatever the second
 * one knows was stored.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { AnnotationStroke } from '@protocol/room/records'
import { Clock } from '../../ground/clock'
import { openDatabase } from '../../ground/storage/database'
import { Records } from '../../ground/storage/records'
import { SessionParts } from '../../ground/storage/sessionParts'
import { personAt } from '../people/recognise'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'
import { removeEntry, setEntry } from './entries'
import { KeptSession } from './keptSession'
import type { LiveRoom } from './liveRoom'
import { type KeptMessage, newRoomState, type RoomState, stageOf } from './roomState'

const test = startLiveTest()

/** The characters that are written into the store of running sessions while `work` goes on. */
async function countWritten(work: () => Promise<unknown>): Promise<number> {
  // The spy still calls the real method, and on the prototype it sees the writes of every
  // instance.
  const write = vi.spyOn(SessionParts.prototype, 'write')
  await work()
  // The calls are gathered before mockRestore, which also clears them.
  const written = write.mock.calls.flatMap(([, changes]) => changes)
  write.mockRestore()
  // A removed part has null as its body, so only its name counts: ['field a', null] adds 7.
  return written.reduce((sum, [name, body]) => sum + name.length + (body?.length ?? 0), 0)
}

it.each(['meeting', 'webinar'])(
  'stores no more for the last guest of a %s than for the first',
  async (type) => {
    const hana = await test.host().enter()
    if (type === 'webinar') await hana.ask('meeting-state:session-update', { webinarStarted: true })
    await test.page('Stella').enter()
    const visit = async (page: TestPage) => {
      await page.enter()
      page.tell('meeting-state:leave')
      // A change is stored before any page is told of it, so waiting for this notice brings the
      // write for the leaving into the count.
      await hana.next('meeting-state:participant-left')
      page.close()
    }
    const written: number[] = []
    // Starting at 10 keeps all the names equally long, so a longer name cannot raise the count.
    for (let count = 10; count < 40; count += 1)
      written.push(await countWritten(() => visit(test.page(`Guest ${count}`))))
    const [first = 0] = written
    expect(first).toBeGreaterThan(500)
    // If the first visit writes 1000 characters, the thirtieth must stay below 1100. Writing a
    // list of all former guests again each time would exceed that.
    expect(written.at(-1)).toBeLessThan(first * 1.1)
  },
)

function openStore() {
  const folder = mkdtempSync(join(tmpdir(), 'halvo-session-'))
  const database = openDatabase(folder)
  onTestFinished(() => {
    database.close()
    rmSync(folder, { recursive: true })
  })
  // Both use the same database, so a transaction of the records also covers the parts written
  // within it.
  const records = new Records(database, new Clock())
  return { database, records, sessionParts: new SessionParts(database, records) }
}

/** As much of a room as its stored session needs. */
function roomWith(state: RoomState | null) {
  const room = {
    id: 'room',
    state,
    receipts: new Map(),
    participants: new Map(),
    changed: () => {},
    // Reads the state at the time of the call, so a state assigned later, by restore or by a test,
    // is the one that gets saved. The copy is shallow: nested records are shared with the room.
    record: (): RoomState | null => room.state && { ...room.state },
  }
  return room as unknown as LiveRoom
}

const beginSession = (sessionId: string) =>
  newRoomState({ sessionId, sittingId: '', startedAt: 1, sessionName: '', sessionType: 'meeting' })

const keyOf = (name: string) => `device:${name}` as const
const talkWith = (...people: string[]) => ({
  since: people.length,
  people,
  name: people.join(),
  eventId: null,
})
const stayFrom = (at: number) => ({
  names: ['Ann'],
  pages: [],
  personKeys: [],
  stays: [{ from: { id: `${at}`, at } }],
})

/** What happens in a session, and how its state changes with it. */
const HAPPENS: readonly ((state: RoomState) => void)[] = [
  (state) => {
    // The quotes and the line break check that an id survives being part of a stored name.
    for (const name of ['ann', 'bo', 'cy "1"\n']) {
      setEntry(state.identities, name, null)
      setEntry(state.personKeys, name, [keyOf(name)])
      setEntry(state.attendance, name, stayFrom(1))
    }
    state.admittedIds = ['ann', 'bo', 'cy "1"\n']
    state.talks = [talkWith('ann')]
  },
  (state) => {
    setEntry(state.attendance, 'ann', stayFrom(2))
    // Removing the middle one moves the last from index 2 to 1, so a list must not merely be added
    // to.
    state.admittedIds = ['ann', 'cy "1"\n']
    state.talks = [talkWith('ann', 'bo')]
  },
  (state) => {
    removeEntry(state.attendance, 'bo')
    setEntry(state.awayUntil, 'bo', 5)
    // The first talk shrinks from two people to one while a second one appears.
    state.talks = [talkWith('bo'), talkWith('cy', 'di', 'ed')]
  },
  (state) => {
    // Replaces the whole record: ann changes, di is new, and the stored entries of the other two
    // must go.
    state.identities = { ann: 'account', di: null }
    setEntry(state.identities, 'ed', null)
  },
  (state) => {
    const [one, two] = [1, 2].map((serverTs) => ({ id: `${serverTs}`, serverTs }) as KeptMessage)
    state.messages = [one!, two!]
  },
  (state) => {
    // Drops message 1 and changes message 2, which is already stored.
    state.messages = state.messages.slice(1).map((one) => ({ ...one, isPinned: true }))
  },
  (state) => {
    // At 500 points to a piece, these fill three: 0 to 499, 500 to 999 and 1000 to 1199. The
    // rising x would show pieces joined in the wrong order.
    const points = Array.from({ length: 1_200 }, (_, x) => ({ x, y: 0 }))
    const stroke = { id: 'line', points } as unknown as AnnotationStroke
    stageOf(state, '').annotation.strokes = [stroke]
  },
]

it('restores a session as it was, also where storing was undone, or an earlier version has stored it', () => {
  const { database, ...store } = openStore()
  const state = beginSession('first')
  const room = roomWith(state)
  const session = new KeptSession(room, store)
  const expectRestored = () => {
    const other = roomWith(null)
    expect(new KeptSession(other, store).restore()).toBe(true)
    expect(other.state).toEqual(room.state)
    // toEqual ignores the order of keys, but the text shows it.
    expect(JSON.stringify(other.state?.attendance)).toBe(JSON.stringify(room.state?.attendance))
  }
  for (const happen of HAPPENS) {
    // The rollback undoes what is stored and what the session notes as stored, but the state in
    // memory keeps its change. The next save must therefore write that same change again.
    const undone = () =>
      store.records.transaction(() => {
        happen(state)
        session.save()
        throw new Error('undone')
      })
    expect(undone).toThrow('undone')
    session.save()
    expectRestored()
  }

  // Rebuilds the layout in which each field was one part. Stages and strokes keep their parts, so
  // they are left out of the fields below.
  database.exec("DELETE FROM session_parts WHERE name NOT LIKE 'stage%' AND name NOT LIKE 'stroke%'")
  const { messages, stages: _, ...fields } = state
  store.sessionParts.write(room.id, [
    ...Object.entries(fields).map(([name, value]) => [`field ${name}`, JSON.stringify(value)] as const),
    ...messages.map((one) => [`message ${one.serverTs}`, JSON.stringify(one)] as const),
  ])
  expectRestored()
  // The former session still notes the parts deleted above as stored, so a new one has to read the
  // store first.
  const updated = new KeptSession(room, store)
  updated.restore()
  // restore has given the room a new state object, so the change goes there and not into `state`.
  setEntry(room.state!.attendance, 'fay', stayFrom(3))
  // Must also remove the old 'field attendance': restore lets fields override the single entries,
  // so fay would be lost.
  updated.save()
  expectRestored()

  // Another session id makes save remove everything of the first session before it writes the
  // second.
  room.state = beginSession('second')
  updated.save()
  expectRestored()
})

it('knows who was with whom in a session that an earlier version has stored', () => {
  const store = openStore()
  const session = new KeptSession(roomWith(beginSession('first')), store)
  session.save()
  const stays = [{ from: { id: '1', at: 1 } }]
  const visit = { since: 5, personKeys: [keyOf('tablet')], names: ['Bo'], memberIds: ['bo'] }
  // Ann and Bo share the tablet's key, so only the names and stays can tell which of them was in
  // which talk.
  const parts = {
    'personKeys "ann"': [keyOf('tablet')],
    'personKeys "bo"': [keyOf('tablet')],
    'personKeys "host"': [keyOf('desk')],
    // Ann has had the page of Bo before him.
    'attendance "bo 1"': { names: ['Ann'], otherIds: ['ann', 'bo'], stays },
    'attendance "bo"': { names: ['Bo'], stays: [{ from: { id: '5', at: 5 } }] },
    'attendance "host"': { names: ['Hana'], stays, isHostOf: 'room' },
    'talk 0': { since: 0 },
    'talk-key [0,"device:tablet"]': keyOf('tablet'),
    'talk-name [0,"Ann"]': 'Ann',
    'talk 1': { since: 4 },
    'talk-key [1,"device:tablet"]': keyOf('tablet'),
    'talk-name [1,"Bo"]': 'Bo',
    'field currentVisit': visit,
    'field sessionName': 'For Cem',
    'field namedForNext': { at: 6, name: 'For Cem', nameBefore: 'For Bo' },
    'field eventId': 'workshop',
    'field nextSessionName': 'Workshop',
  }
  store.sessionParts.write(
    'room',
    Object.entries(parts).map(([name, value]) => [name, JSON.stringify(value)]),
  )
  const other = roomWith(null)
  const restored = new KeptSession(other, store)
  restored.restore()
  const state = other.state!
  // The page id 'bo' stays with Bo, while Ann's page leads to her own entry, 'bo 1'.
  expect([personAt(state, 'bo'), personAt(state, 'ann')]).toEqual(['bo', 'bo 1'])
  expect(state).toMatchObject({
    talks: [{ people: ['bo 1'] }, { people: ['bo'] }],
    currentVisit: { since: 5, people: ['bo'], name: 'For Bo', eventId: null },
    nextName: 'For Cem',
  })
  // Saving the converted state and reading it once more must change nothing.
  restored.save()
  const again = roomWith(null)
  new KeptSession(again, store).restore()
  expect(again.state).toEqual(state)
})
