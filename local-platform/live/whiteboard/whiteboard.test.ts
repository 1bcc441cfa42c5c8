/*
 * Drives whiteboards as pages do: a page asks over HTTP for a board and a ticket, joins with that
 * ticket over a socket, and sends changes there. Most tests begin with `openBoard`, whose `visit`
 * lets further pages join, and then compare what hosts, guests and the recorder receive. Two tests
 * of the size limits call `changeBoard` on the records instead. What somebody sees depends on who
 * is in the room, so the tests wait for people to come and go before they draw.
 */
import { io, type Socket } from 'socket.io-client'
import { afterEach, expect, it, vi } from 'vitest'
import { type Mark, WHITEBOARD_NAMESPACE } from '@protocol/whiteboard'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { startLiveTest } from '../startLiveTest'
import type { Any, TestPage } from '../TestPage'
import { BOARDS, changeBoard, marksOf } from './boards'

const test = startLiveTest()
/**
 * Every socket that `join` opens is listed here. `splice(0)` empties the list as it returns it, so
 * that no test closes the sockets of another.
 */
const sockets: Socket[] = []
afterEach(() => sockets.splice(0).forEach((socket) => socket.disconnect()))

/**
 * The tests compare stored marks with this same object, so a field that was added or lost on the
 * way shows up.
 */
const line = (id: string) => ({ id, kind: 'ink', color: [1, 2, 3], size: 6, points: [[1, 2]] })

/**
 * Speaks for a page with its token and its grant. A page without a grant sends an empty header.
 */
const ask = (page: Pick<TestPage, 'grant' | 'settings'>, path: string, body: object = {}) =>
  test.platform.call('POST', `/api/agora/whiteboard/${path}`, {
    token: page.settings.token,
    headers: { 'X-Halvo-Admission': page.grant ?? '' },
    body,
  })

/**
 * Resolves once the server has answered the join, with the marks in `answer`. That answer is a
 * picture of this moment; later changes arrive only as `board:changed`.
 */
async function join(uuid: string, roomToken: string) {
  const socket = io(test.platform.origin + WHITEBOARD_NAMESPACE, {
    forceNew: true,
    transports: ['websocket'],
  })
  // Listed before the join is answered, so that the socket of a failed join is closed as well.
  sockets.push(socket)
  const answer = await socket.emitWithAck('board:join', { uuid, roomToken })
  return { socket, answer, change: (change: unknown) => socket.emitWithAck('board:change', change) }
}

/**
 * Tells the room which board its stage has and whether it is open. With `isOpen` false the hosts
 * have put it away.
 */
const show = (host: TestPage, roomUUID: string, isOpen = true, stageScope = '') =>
  host.ask('meeting-state:whiteboard-session', { session: { roomUUID, isOpen }, stageScope })

/**
 * Creates the board, announces it and only then joins as its host. The announcement matters for
 * readers, who get no ticket while the board is not open.
 */
async function openBoard(host = test.host()) {
  const hana = await host.enter()
  const { uuid, roomToken } = (await ask(hana, 'create-room')).body
  await show(hana, uuid)
  // Asks for a new ticket at each visit, so the role and the marks fit the moment of the visit and
  // not that of an earlier one.
  const visit = async (page: TestPage) =>
    join(uuid, (await ask(page, 'room-token', { roomUUID: uuid })).body.token)
  return { hana, uuid, visit, board: await join(uuid, roomToken) }
}

it('gives a stage one board, keeps its marks in order however often they are sent, and ends it with the meeting', async () => {
  const { hana, uuid, board, visit } = await openBoard()
  expect((await ask(hana, 'create-room')).body.uuid).toBe(uuid)
  // The second `b` changes a known mark, which keeps its place. The order is thus b, a, c, and
  // after `c` is removed b, a. The field `secret` must not come back to anybody.
  for (const id of ['b', 'a', 'c', 'b']) await board.change({ put: { ...line(id), secret: 1 } })
  await board.change({ remove: ['c', 'unknown'] })
  expect((await visit(await test.page('Gus').enter())).answer.marks).toEqual([line('b'), line('a')])

  await hana.ask('meeting-state:end')
  // The sockets close on their own after the meeting's end is answered, so this has to be waited
  // for.
  await vi.waitFor(() => expect(board.socket.connected).toBe(false))
  expect([test.platform.records.of(BOARDS).get(uuid), marksOf(test.platform.records, uuid)]).toEqual([
    null,
    [],
  ])
})

it('gives a board that the hosts have put away to nobody who may not draw', async () => {
  const { hana, uuid, visit, board } = await openBoard()
  await board.change({ put: line('of the client before') })
  await show(hana, uuid, false)
  const bea = await test.page('Bea').enter()
  // Bea would be a reader, and readers get 404 while the board is put away. Hana is a writer, to
  // whom that check does not apply.
  expect((await ask(bea, 'room-token', { roomUUID: uuid })).status).toBe(404)
  expect((await visit(hana)).answer.ok).toBe(true)
  await show(hana, uuid)
  expect((await visit(bea)).answer.ok).toBe(true)
})

it('shows a patient in a doctor’s personal room nothing that the doctor has noted after the one before', async () => {
  const token = await test.platform.signIn('klara@example.com')
  const body = { name: 'Quick Meeting', session_type: 'meeting' }
  const { id: room } = (await test.platform.call('POST', '/api/entities/event-folder', { token, body })).body
  const { hana: klara, visit, board } = await openBoard(test.page('Klara', { room, token }))
  await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  await board.change({ put: line('prepared') })
  const pia = await test.page('Pia', { room }).enter()
  await board.change({ put: line('ofPia') })
  // `tell` waits for no answer. The notice to Klara shows that Pia is gone before the next mark is
  // drawn.
  pia.tell('meeting-state:leave', { leftOnPurpose: true })
  await klara.next('meeting-state:participant-left')
  // The note must be accepted: if it were refused, its absence from Peter's board would prove
  // nothing.
  expect(await board.change({ put: line('aboutPia') })).toEqual({ ok: true })
  const peter = await test.page('Peter', { room }).enter()
  // Pia's mark and the note made after she left are both held back. Only what was there before she
  // came is left.
  expect((await visit(peter)).answer.marks.map(({ id }: Any) => id)).toEqual(['prepared'])
})

it('shows each guest what hosts have prepared and what is drawn with them; hosts see pale what was drawn with others', async () => {
  const { hana, visit, board } = await openBoard()
  const draw = (id: string, more: object = {}) => board.change({ put: { ...line(id), ...more } })
  const text = (id: string, words: string) => ({
    id,
    kind: 'text',
    color: [1, 2, 3],
    size: 8,
    at: [1, 1],
    text: words,
  })
  // Visits anew each time and writes a mark as its id, its words and whether it is pale: the text
  // `name` with the words Ada becomes `nameAda (pale)` for a host while somebody else is there.
  const seenBy = async (page: TestPage) =>
    (await visit(page)).answer.marks.map(
      ({ id, text: words = '', isPast }: Any) => `${id}${words}${isPast ? ' (pale)' : ''}`,
    )
  // The name also serves as the device, so that Ada is known as the same guest when she comes a
  // second time.
  const come = (name: string) => test.page(name, { door: { registrationDevice: name } }).enter()
  // Waits until Hana has heard of it, so that what follows happens in a room without this guest.
  const leave = async (page: TestPage) => {
    await page.ask('meeting-state:leave')
    await hana.next('meeting-state:participant-left')
  }
  await draw('sheet')
  // Both texts are prepared before anybody comes. Only `name` is changed with Ada later, and so
  // only `name` becomes part of her talk.
  for (const id of ['goal', 'name']) await board.change({ put: text(id, '?') })
  const ada = await come('Ada')
  await draw('ofAda')
  await draw('rubbed', { kind: 'rub' })
  await board.change({ put: text('name', 'Ada') })
  const all = ['sheet', 'goal?', 'nameAda', 'ofAda', 'rubbed']
  expect(await seenBy(ada)).toEqual(all)
  await leave(ada)
  // With no guest there, hosts see nothing pale, although Ada's talk is over.
  expect(await seenBy(hana)).toEqual(all)
  // Drawn while the host is alone, so it counts as prepared: Bea gets it, and so does Ada when she
  // is back.
  await draw('next')

  board.socket.io.opts.reconnectionDelay = 10
  // Listens before Bea comes, because the host's page may be back before `come` has finished. The
  // socket is connected already, so the next `connect` is its return.
  const isBack = new Promise<void>((back) => board.socket.once('connect', back))
  const bea = await come('Bea')
  // The host's open page comes back by itself.
  await isBack
  const ofHost = await visit(hana)
  const ofBea = await visit(bea)
  const heard: unknown[] = []
  ofBea.socket.on('board:changed', (change) => heard.push(change))
  // The text `name` is missing altogether, even its prepared question mark, since it went over to
  // Ada's talk. The eraser's line `rubbed` is of that talk too, but stays because marks that Bea
  // sees lie before it.
  expect(await seenBy(bea)).toEqual(['sheet', 'goal?', 'rubbed', 'next'])
  // An eraser's line is never made pale; only Ada's text and ink are.
  expect(await seenBy(hana)).toEqual(['sheet', 'goal?', 'nameAda (pale)', 'ofAda (pale)', 'rubbed', 'next'])
  // Hana corrects Ada's name, and Bea must not see that either.
  await ofHost.change({ put: text('name', 'Ada Smith') })
  // Sent after the correction, so that once Bea has heard of this mark, a notice about Ada's name
  // would have reached her too.
  await ofHost.change({ put: line('ofBea') })
  expect(await seenBy(bea)).toEqual(['sheet', 'goal?', 'rubbed', 'next', 'ofBea'])
  expect(heard).toEqual([{ put: line('ofBea') }])
  await leave(bea)
  // Ada finds the corrected name: a change to a mark of a past talk leaves it in that talk. What
  // was drawn with Bea is missing.
  expect(await seenBy(await come('Ada'))).toEqual([
    'sheet',
    'goal?',
    'nameAda Smith',
    'ofAda',
    'rubbed',
    'next',
  ])
})

it('hides from the next guest what was drawn for the one before, even if it arrives late', async () => {
  const { hana, visit, board } = await openBoard()
  const see = (name: string) => test.page(name, { door: { registrationDevice: name } }).enter()
  const ada = await see('Ada')
  // Ada's talk lasts a minute, so a mark drawn 30 seconds before it arrives falls into her time
  // although she has left by then.
  await test.moveClock(60_000)
  await ada.ask('meeting-state:leave')
  await hana.next('meeting-state:participant-left')
  board.socket.disconnect()
  const bea = await see('Bea')
  const host = await visit(hana)
  // The order has to rise with each change of a page: `wasTaken` takes an order that is not above
  // the last one from the same page for a repeat.
  const late = { page: 'p', order: 1, agoMs: 30_000 }
  expect(await host.change({ put: line('ofAda'), ...late })).toEqual({ ok: true })
  // Drawn just now, so it belongs to Bea's talk, although it comes over the same connection as the
  // late mark.
  await host.change({ put: line('ofBea'), ...late, order: 2, agoMs: 0 })
  const idsFor = async (page: TestPage) => (await visit(page)).answer.marks.map(({ id }: Any) => id)
  expect([await idsFor(bea), await idsFor(hana)]).toEqual([['ofBea'], ['ofAda', 'ofBea']])
})

it('shows a guest who is back what was drawn with them, but nothing of the one between', async () => {
  const { hana, visit } = await openBoard()
  const come = (name: string) => test.page(name, { door: { registrationDevice: name } }).enter()
  const leave = async (page: TestPage) => {
    await page.ask('meeting-state:leave')
    await hana.next('meeting-state:participant-left')
  }
  // Joins anew for each mark, so that no draw depends on a connection from before a guest came or
  // left.
  const draw = async (id: string) => (await visit(hana)).change({ put: line(id) })
  const idsFor = async (page: TestPage) => (await visit(page)).answer.marks.map(({ id }: Any) => id)
  const first = await come('Bea')
  await draw('debts')
  await leave(first)
  const ann = await come('Ann')
  await draw('divorce')
  await leave(ann)
  const bea = await come('Bea')
  await draw('plan')
  // Two visits of Bea's count as one talk, while Ann's mark between them stays hidden. Cem, who is
  // new, gets nothing of either.
  expect(await idsFor(bea)).toEqual(['debts', 'plan'])
  await leave(bea)
  expect(await idsFor(await come('Cem'))).toEqual([])
})

it('lets no eraser remove what was drawn with others, who find it as they left it', async () => {
  const { hana, visit, board } = await openBoard()
  const come = (name: string) => test.page(name, { door: { registrationDevice: name } }).enter()
  const leave = async (page: TestPage) => {
    await page.ask('meeting-state:leave')
    await hana.next('meeting-state:participant-left')
  }
  const rub = (id: string) => ({ ...line(id), kind: 'rub' })
  await board.change({ put: line('sheet') })
  const ada = await come('Ada')
  for (const put of [line('ofAda'), rub('first')]) await (await visit(hana)).change({ put })
  await leave(ada)
  const bea = await come('Bea')
  const ofBea = await visit(hana)
  await ofBea.change({ put: rub('second') })
  // Gives the layer of an ink mark or, for an eraser's line, the layers that it spares. Both are
  // places in one list of talks that is made for each answer, so they have a meaning only within
  // that answer.
  const layersFor = async (page: TestPage) =>
    (await visit(page)).answer.marks.map(({ id, layer, spares }: Any) => [id, layer ?? spares])
  // Ada's talk is the only one set apart, so its place is 0. The sheet was prepared and has no
  // layer. `first` was drawn with Ada and spares nothing, so it rubs out her ink; `second` was
  // drawn with Bea and spares layer 0.
  const all = [
    ['sheet', undefined],
    ['ofAda', 0],
    ['first', []],
    ['second', [0]],
  ]
  // Bea's eraser was not there yet when `ofBea` joined. Ada's ink had a layer even then, because
  // it was pale.
  expect([await layersFor(hana), ofBea.answer.marks[1]]).toMatchObject([all, { layer: 0, isPast: true }])
  await leave(bea)
  // Nothing is pale any more, yet the layer stays: `second` still names Ada's talk among those it
  // spares.
  expect(await layersFor(hana)).toEqual(all)
  expect(await layersFor(await come('Ada'))).toEqual(all)
})

it('lets nobody draw or erase in a talk from before they came, whatever time they claim', async () => {
  const { hana, uuid, visit } = await openBoard()
  await hana.ask('meeting-state:whiteboard-session', { session: { roomUUID: uuid, interactive: true } })
  const come = (name: string) => test.page(name, { door: { registrationDevice: name } }).enter()
  const ada = await come('Ada')
  await (await visit(ada)).change({ put: line('ofAda') })
  // Puts the moment that Bea claims, 30 seconds ago, into the time when Ada was there and Bea was
  // not.
  await test.moveClock(60_000)
  await ada.ask('meeting-state:leave')
  await hana.next('meeting-state:participant-left')
  const ofBea = await visit(await come('Bea'))
  const long = { page: 'p', agoMs: 30_000 }
  await ofBea.change({ put: { ...line('rubbed'), kind: 'rub' }, ...long, order: 1 })
  await ofBea.change({ put: line('drawn'), ...long, order: 2 })
  const marks = (await visit(hana)).answer.marks.map(({ id, isPast, spares }: Any) => [id, isPast ?? spares])
  // Had the claimed time counted, `drawn` would be pale like Ada's mark, and `rubbed` would not
  // spare her layer.
  expect(marks).toEqual([
    ['ofAda', true],
    ['rubbed', [0]],
    ['drawn', undefined],
  ])
})

it('lets a guest draw only while the board is interactive, whatever token they still have', async () => {
  const { hana, uuid, visit } = await openBoard()
  const gus = await test.page('Gus').enter()
  // Resolves when Gus has heard of this very setting. Notices with the other value are passed
  // over.
  const setInteractive = (interactive: boolean) => {
    hana.tell('meeting-state:whiteboard-session', { session: { roomUUID: uuid, isOpen: true, interactive } })
    return gus.next(
      'meeting-state:whiteboard-session-changed',
      (notice) => notice.whiteboardSession.interactive === interactive,
    )
  }
  expect((await ask(gus, 'create-room')).status).toBe(403)
  // This ticket says reader for as long as it lives. The board becomes interactive afterwards, and
  // the ticket still does not let Gus draw.
  const asReader = await visit(gus)
  await setInteractive(true)
  const asWriter = await visit(gus)
  expect(await asReader.change({ put: line('a') })).toMatchObject({ ok: false })
  expect(await asWriter.change({ put: line('b') })).toEqual({ ok: true })
  expect(await gus.ask('meeting-state:whiteboard-session', { session: { roomUUID: 'junk' } })).toMatchObject({
    ok: false,
  })
  await setInteractive(false)
  // The reverse does not hold: a writer's ticket stops working as soon as the board is no longer
  // interactive.
  expect(await asWriter.change({ remove: ['b'] })).toMatchObject({ ok: false })
  // Shows that both refusals had no effect: `a` was not stored and `b` was not removed.
  expect(marksOf(test.platform.records, uuid)).toEqual([line('b')])
})

it('accepts no board from people who may only draw on it, and stores nothing else that they send about it', async () => {
  const hana = await test.host().enter()
  // Guests may draw from here on, so the refusals below are about announcing a board and not about
  // drawing.
  await hana.ask('meeting-state:host-controls-update', { controls: { allowGuestWhiteboard: true } })
  const gus = await test.page('Gus').enter()
  const say = (page: TestPage, session: object) => page.ask('meeting-state:whiteboard-session', { session })
  expect(await say(gus, { roomUUID: 'made-up' })).toMatchObject({ ok: false })
  const { uuid: roomUUID } = (await ask(hana, 'create-room')).body
  expect(await say(hana, { roomUUID, isOpen: true, openedBy: 'Hana' })).toMatchObject({ ok: true })
  for (const isOpen of [false, null, 0]) expect(await say(gus, { isOpen })).toMatchObject({ ok: false })
  const readSession = async () => (await hana.snapshot()).body.snapshot.whiteboardSession
  const opened = await readSession()
  // A page repeats this until it is heard. The repeat must not put the board before what was shown
  // meanwhile.
  await test.moveClock(5_000)
  await say(hana, { isOpen: true })
  // Neither the long extra field nor the claimed time may change what the room keeps.
  await say(gus, { more: 'x'.repeat(9_000), _shownAt: 0 })
  expect(await readSession()).toEqual(opened)
  expect(opened).toEqual({ roomUUID, isOpen: true, openedBy: 'Hana', _shownAt: expect.any(Number) })
})

it('limits a board to what reaches every page, and has space again when something is removed', () => {
  const { records } = test.platform
  const { id } = records.of(BOARDS).create({ roomId: 'a', sittingId: 'b', stageScope: '' })
  // Thirds and sevenths have long decimals, so each mark takes well over ten thousand characters
  // and the board fills up with few marks.
  const points = Array.from({ length: 500 }, (_, index) => [100 + index / 3, 100 + index / 7] as const)
  const draw = (count: number) => {
    const mark: Mark = { id: `m${count}`, kind: 'ink', color: [1, 2, 3], size: 6, points }
    return changeBoard(records, id, { put: mark }) !== null
  }
  let count = 0
  // Ends with `count` as the number of the first mark that was refused; those from 0 to `count -
  // 1` are stored.
  while (draw(count)) count += 1
  // Passes only within 5 percent of ten million characters. This shows that the length stopped the
  // loop and not the number of marks.
  expect(JSON.stringify(marksOf(records, id)).length / 10_000_000).toBeCloseTo(1, 1)
  // Sending a known mark again unchanged adds nothing, so even a full board takes it.
  expect(draw(0)).toBe(true)
  changeBoard(records, id, { remove: ['m0', 'm1'] })
  // Two marks were removed, so two of the same size fit and the third does not.
  expect([draw(count), draw(count + 1), draw(count + 2)]).toEqual([true, true, false])
})

it('takes no more text than pages can show at once', () => {
  const { records } = test.platform
  const { id } = records.of(BOARDS).create({ roomId: '', sittingId: '', stageScope: '', ownerId: null })
  const write = (index: number) => {
    // A line break takes two characters in JSON and counts 50 more as text. Each mark thus weighs
    // about 104,000, and some 96 fit into ten million. By their JSON alone, about 4,000 each, all
    // 200 would fit.
    const text = '\n'.repeat(2_000)
    const mark: Mark = { id: `m${index}`, kind: 'text', color: [1, 2, 3], size: 1, at: [0, 0], text }
    return changeBoard(records, id, { put: mark })
  }
  // `changeBoard` returns null for a mark without room, so the filter leaves those that were
  // stored.
  const taken = Array.from({ length: 200 }, (_, index) => write(index)).filter(Boolean)
  expect(taken.length).toBeGreaterThan(50)
  expect(taken.length).toBeLessThan(150)
})

it('sends the whole board to everybody, but not to people who ask for it all the time', async () => {
  const { hana, uuid, visit } = await openBoard()
  const gus = await test.page('Gus').enter()
  const { token } = (await ask(gus, 'room-token', { roomUUID: uuid })).body
  // The joins beyond the limit reject, which would make `Promise.all` fail as a whole.
  const visits = await Promise.allSettled(Array.from({ length: 14 }, () => join(uuid, token)))
  expect(visits.filter(({ status }) => status === 'fulfilled')).toHaveLength(10)
  // Gus has used up his own joins, not those of others.
  expect((await visit(hana)).answer.ok).toBe(true)
})

it('shows a board to nobody outside its room, and to nobody who was removed', async () => {
  const { hana, uuid, visit } = await openBoard()
  const elsewhere = await test.host({ room: 'show' }).enter()
  // The board exists, but belongs to another sitting. The answer is the same 404 as for a board
  // that does not exist.
  expect((await ask(elsewhere, 'room-token', { roomUUID: uuid })).status).toBe(404)
  // This ticket is a real one, but for the board of the other room, so it must not open this one.
  expect((await join(uuid, (await ask(elsewhere, 'create-room')).body.roomToken)).answer).toEqual({
    ok: false,
  })
  expect((await ask(hana, 'create-room', { stageScope: 'no-such-room' })).status).toBe(403)

  const gus = await test.page('Gus').enter()
  const { socket } = await visit(gus)
  await hana.ask('meeting-state:kick', { participantId: gus.participantId })
  await vi.waitFor(() => expect(socket.connected).toBe(false))
})

// Each change is wrong in one way: no object at all, a point far outside, a colour that is no
// list, a text that merely has a length, an id that is no string.
it.each([
  null,
  { put: { ...line('a'), points: [[1, 1e9]] } },
  { put: { ...line('a'), color: 'url(x)' } },
  { put: { ...line('a'), kind: 'text', at: [1, 1], text: { length: 1 } } },
  { remove: [{}] },
])('refuses a change like %j', async (change) => {
  const { board } = await openBoard()
  expect(await board.change(change)).toEqual({ ok: false, reason: 'not_allowed' })
})

it('lets the recorder look, but neither draw nor start a board', async () => {
  const browsers = fakeBrowsers()
  const { hana, uuid, board } = await openBoard()
  await board.change({ put: line('a') })
  const { token } = hana.settings
  await test.platform.call('POST', '/api/recording/start', { token, body: { meetingId: 'demo' } })
  // The recorder has no grant from the door. Its pass goes into the same header, and exists only
  // once the recording has started a browser.
  const recorder = { grant: browsers[0]!.readyToken, settings: test.page('Recorder').settings }
  expect((await ask(recorder, 'create-room')).status).toBe(403)
  const watched = await join(uuid, (await ask(recorder, 'room-token', { roomUUID: uuid })).body.token)
  expect(watched.answer.marks).toEqual([line('a')])
  expect(await watched.change({ put: line('b') })).toMatchObject({ reason: 'not_allowed' })
})

it('records no drawings for other guests, even when the host is alone again', async () => {
  const browsers = fakeBrowsers()
  const { hana, uuid, visit, board } = await openBoard()
  await board.change({ put: line('prepared') })
  // Lets a guest come, draws one mark with them and returns the way to let them leave. Ada is sent
  // away at once, Bea only after the recorder has joined.
  const see = async (name: string) => {
    const guest = await test.page(name, { door: { registrationDevice: name } }).enter()
    await (await visit(hana)).change({ put: line(name) })
    return async () => {
      await guest.ask('meeting-state:leave')
      await hana.next('meeting-state:participant-left')
    }
  }
  await (
    await see('Ada')
  )()
  const leave = await see('Bea')
  const { token } = hana.settings
  await test.platform.call('POST', '/api/recording/start', { token, body: { meetingId: 'demo' } })
  const recorder = { grant: browsers[0]!.readyToken, settings: test.page('Recorder').settings }
  const watch = async () => join(uuid, (await ask(recorder, 'room-token', { roomUUID: uuid })).body.token)
  const recorded = await watch()
  const heard: unknown[] = []
  recorded.socket.on('board:changed', (change) => heard.push(change))
  await leave()
  const alone = await visit(hana)
  // Ada's talk is long over, so this change is for hosts alone and the recorder must not hear of
  // it. `next`, sent after it, is what the recorder may have.
  await alone.change({ put: { ...line('Ada'), size: 9 } })
  await alone.change({ put: line('next') })
  await vi.waitFor(() => expect(heard).toEqual([{ put: line('next') }]))
  expect(recorded.socket.connected).toBe(true)
  const idsIn = ({ answer }: typeof recorded) => answer.marks.map(({ id }: Any) => id)
  // These are the answers to three joins at different moments. The first two came before `next`
  // was drawn. By the third, Bea's talk is over too, and her mark is no longer shown to the
  // recorder.
  expect([recorded, alone, await watch()].map(idsIn)).toEqual([
    ['prepared', 'Bea'],
    ['prepared', 'Ada', 'Bea'],
    ['prepared', 'next'],
  ])
})

it('opens a board for people who are in the room: not before they join, nor after they leave or move', async () => {
  const { hana, uuid, board, visit } = await openBoard()
  const gus = test.page('Gus')
  await gus.askDoor()
  const waiting = visit(gus)
  await board.change({ put: line('a') })
  // The race gives the empty list only if the visit has no answer yet.
  expect(await Promise.race([waiting, hana.all('none')])).toEqual([])
  await gus.connect()
  await gus.join()
  const { socket, answer } = await waiting
  // Drawn while Gus was waiting: the marks are read when he gets in, not when he asks.
  expect(answer.marks).toEqual([line('a')])
  await gus.ask('meeting-state:leave')
  await vi.waitFor(() => expect(socket.connected).toBe(false))

  const nia = await test.page('Nia').enter()
  const participants = [{ odId: String(nia.uid) }]
  const { rooms } = await hana.ask('breakout:add-rooms', { rooms: [{ participants }, {}] })
  await hana.ask('breakout:open-rooms')
  const { roomToken, uuid: own } = (await ask(hana, 'create-room', { stageScope: rooms[0].roomId })).body
  await join(own, roomToken)
  await show(hana, own, true, rooms[0].roomId)
  const { token } = (await ask(nia, 'room-token', { roomUUID: own })).body
  const atOwn = await join(own, token)
  expect([own === uuid, atOwn.answer.ok]).toEqual([false, true])
  // Nia's ticket was for the board of the first room, so moving her to the second has to close
  // that connection.
  await hana.ask('breakout:assign-participant', { roomId: rooms[1].roomId, odId: String(nia.uid) })
  await vi.waitFor(() => expect(atOwn.socket.connected).toBe(false))
})
