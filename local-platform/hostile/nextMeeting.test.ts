/*
 * Runs one whole story for each way a meeting can end: a host, a co-host and a guest fill the room
 * with a marker word, the meeting ends, and the host opens the next one with new people. Each
 * newcomer then asks for events, routes and the snapshot, and the test fails with the names of the
 * places where the word came back. The steps share one platform and its movable clock, so their
 * order matters: the word must be stored before the end, and the newcomers enter only after the
 * host is back. Somebody in the waiting room stays connected across both meetings, and the
 * mailboxes of two newcomers are read last.
 */
import { io } from 'socket.io-client'
import { expect, it } from 'vitest'
import { WHITEBOARD_NAMESPACE } from '@protocol/whiteboard'
import { USERS } from '../accounts/users/users'
import { startLiveTest } from '../live/startLiveTest'
import type { Any, PageSettings, TestPage } from '../live/TestPage'
import { readMessages } from '../testMailbox'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { askEveryEvent, askEveryRoute, isWordIn } from './askEverything'
import { filledWith, protocolEvents } from './junk'

/**
 * In a first meeting, people leave a word in every possible place: by each event, with the word in
 * all fields, and by hand where this isn't enough. Then it ends, and new people come to the next
 * meeting in the same room. They must not see the word.
 * New events are tested automatically. New things that a meeting can store must be added to
 * `leaveEverything`.
 */
const WORD = 'zephyrine'
/**
 * Made a co-host of the room before the first meeting, but enters only the next one. So this
 * account has rights in the room without having been there when the word was left.
 */
const COLE = 'other@example.com'
const NOAH = 'silvia@example.com'
const test = startLiveTest()

/** They would end the first meeting too early, or put people out of it. */
const NOT_SENT = /leave|end$|join|fleet|kick|ban$|host-transfer|green-room|close|clear|remove|dismiss|delete/

/**
 * Sends each allowed event twice, because a field may accept a plain string or only an object. The
 * `end$` and `ban$` parts of the filter match only at the end of a name: `meeting-state:end` is
 * skipped, while a name with "end" in the middle still goes out.
 */
async function sendWordEverywhere(page: TestPage) {
  for (const { name, fields } of protocolEvents().filter((event) => !NOT_SENT.test(event.name))) {
    const message = { id: `${page.name} ${name}`, message: WORD, user: WORD }
    // Spread last below, so these values replace the generated ones. With the word as room or
    // token, the event would not point at this meeting.
    const own = { meetingId: page.room, stageScope: '', authToken: page.settings.token, message }
    page.socket.emit(name, { ...filledWith(fields, WORD), ...own })
    page.socket.emit(name, { ...filledWith(fields, { id: WORD, name: WORD, text: WORD }), ...own })
    await page.all('')
  }
}

/**
 * Gets `uuid` and `roomToken` by HTTP, then joins the board with them on a socket of its own.
 * `forceNew` keeps that connection apart from others to the same origin, so the disconnect ends
 * only this one.
 */
async function draw(page: TestPage) {
  const { token } = page.settings
  const headers = { 'X-Halvo-Admission': page.grant ?? '' }
  const request = { token, headers, body: {} }
  const { body } = await test.platform.call('POST', '/api/agora/whiteboard/create-room', request)
  const board = io(test.platform.origin + WHITEBOARD_NAMESPACE, { forceNew: true })
  const { uuid, roomToken } = body
  expect(await board.emitWithAck('board:join', { uuid, roomToken })).toMatchObject({ ok: true })
  const mark = { id: WORD, kind: 'text', color: [1, 2, 3], size: 20, at: [1, 1], text: WORD }
  const answer = await board.emitWithAck('board:change', { put: mark })
  board.disconnect()
  return answer
}

/**
 * Each write must be accepted, so the order counts: the contract needs an id before it is shown,
 * and must be on stage before its digest can be read and signed.
 */
async function leaveEverything(host: TestPage, cohost: TestPage, guest: TestPage) {
  const show = (id: string, type: string, data: object) =>
    host.ask('meeting-state:element-add', { element: { id, type, name: WORD, data }, stageScope: '' })
  // `more` goes into the message itself, not into `delivery`. That is how the fourth message below
  // gets its `recipientId`.
  const say = (page: TestPage, id: string, more: object = {}) =>
    page.ask('meeting-state:chat-message', { message: { id, message: WORD, ...more }, delivery: {} })
  const ask = (page: TestPage, path: string, body: object) =>
    test.platform.call('POST', `/api${path}`, {
      token: page.settings.token,
      headers: { 'X-Halvo-Admission': page.grant ?? '' },
      body,
    })
  // The contract text doesn't hold the word. The word comes in with the element's name on the
  // stage and with the guest's signature.
  const terms = { content: 'Terms', signatures: { enabled: true } }
  const stored = await ask(host, '/entities/element', { type: 'contract', name: 'Terms', data: terms })
  const contractId = stored.body.id
  await show(contractId, 'contract', stored.body.data)
  await show('poll', 'poll', { question: WORD, options: [WORD, 'Ill'] })
  const { elements } = await host.ask('meeting-state:stage-sync')
  // The digest is taken from the stage as the platform reports it, not computed here, so the
  // signature refers to the document that is really shown.
  const document_digest = elements.find(({ id }: Any) => id === contractId).data._documentDigest
  const signature = { party: 'participant', signature_type: 'typed', signature_data: WORD, document_digest }
  const toGuest = { recipientId: guest.participantId }
  const participants = [{ odId: String(guest.uid), odName: WORD }]
  const { sessionId } = (await host.snapshot()).body.snapshot
  const segment = { id: `${host.uid}|s`, text: WORD, speakerUid: String(host.uid), isFinal: true }
  await host.ask('oxa:invite')
  // The properties are awaited from top to bottom. Only the four chat messages go out together,
  // and all are answered before message `g` is pinned and featured. The vote for index 0 picks the
  // option that is the word itself.
  const left = {
    signature: await guest.ask('meeting-state:contract-signature', { contractId, signature }),
    vote: await guest.ask('meeting-state:poll-vote', { elementId: 'poll', optionIndices: [0] }),
    messages: await Promise.all([say(host, 'h'), say(cohost, 'c'), say(guest, 'g'), say(host, 'd', toGuest)]),
    pin: await host.ask('meeting-state:message-pin', { messageId: 'g', isPinned: true }),
    feature: await host.ask('meeting-state:comment-feature', { messageId: 'g' }),
    note: await guest.ask('meeting-state:annotation-start', {
      stroke: { id: 'note', text: WORD, points: [{ x: 0, y: 0 }] },
    }),
    board: await draw(host),
    oxa: await host.ask('oxa:edit', { op: 'board_add', args: { text: WORD } }),
    speech: await host.ask('meeting-state:transcript-segment', { sessionId, segment }),
    title: await host.ask('meeting-state:session-update', { sessionName: `Call with ${WORD}` }),
    prompter: await host.ask('meeting-state:prompter-sync', { prompter: { text: WORD } }),
    hand: await guest.ask('meeting-state:hand-raise', { participantId: guest.participantId, name: WORD }),
    breakout: await host.ask('breakout:add-rooms', { rooms: [{ name: WORD, participants }] }),
    question: (
      await ask(guest, '/entities/webinar-question', {
        folderId: host.room,
        question: WORD,
        askerName: WORD,
      })
    ).status,
  }
  // A refused write would leave nothing behind, and the later search would then pass without
  // proving anything. The success field differs by event: `ok`, `allowed`, `success` or an HTTP
  // status.
  expect(left).toMatchObject({
    signature: { ok: true },
    vote: { ok: true },
    messages: Array.from({ length: 4 }, () => ({ ok: true })),
    pin: { ok: true },
    feature: { ok: true },
    note: { allowed: true },
    board: { ok: true },
    oxa: { ok: true },
    speech: { ok: true },
    title: { ok: true },
    prompter: { ok: true },
    hand: { ok: true },
    breakout: { success: true },
    question: 201,
  })
}

/**
 * Waits for the answer to each leave before closing that page, so the platform has handled it as a
 * real departure and not just a lost connection.
 */
const leave = async (pages: TestPage[]) => {
  for (const page of pages) {
    await page.ask('meeting-state:leave', { leftOnPurpose: true })
    page.close()
  }
}
/**
 * The result is merged into the settings of the returning host, so the host joins under the id of
 * the new planned meeting and with a title free of the word.
 */
const planNext = async (token?: string) => {
  const body = { title: 'Next call', room_id: 'demo', scheduled_start: new Date().toISOString() }
  const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  return { join: { scheduledMeetingId: id, sessionName: 'Next call' } }
}

/** How the first meeting ends, and how the host comes to the next one. */
const ENDS: Record<string, (people: TestPage[]) => Promise<PageSettings | void>> = {
  'the host ends it for all': async ([host]) => {
    await host!.ask('meeting-state:end')
  },
  'all leave, and the host is back after two minutes': async (people) => {
    await leave(people)
    await test.moveClock(120_000)
    // Proves that the first meeting is really over before the host returns: a newcomer at the door
    // is told that the room hasn't started. It polls because the end may come a little after the
    // clock has moved.
    await expect.poll(async () => (await test.page('Early').askDoor()).body.code).toBe('ROOM_NOT_STARTED')
  },
  'all leave, and the host is back after 10 seconds': async (people) => {
    await leave(people)
    await test.moveClock(10_000)
  },
  'all leave, and the host is back after 50 seconds in the same tab': async (people) => {
    await leave(people)
    await test.moveClock(50_000)
    // Coming back with the same participant id and grant makes the host the same participant as
    // before, unlike the other cases, where only the usual host settings are used.
    const { participantId, grant } = people[0]!
    return { participantId, grant: grant ?? undefined }
  },
  'all close their tabs, and the host is back after 10 seconds': async (people) => {
    // No leave event is sent here, so the platform has to notice the departures from the closed
    // tabs alone.
    for (const page of people) await page.closeTab()
    await test.moveClock(10_000)
  },
  'all leave, and the platform starts again': async (people) => {
    await leave(people)
    await test.platform.restart()
  },
  'the host opens the next planned session at once': async (people) => {
    await leave(people)
    return planNext(people[0]!.settings.token)
  },
  // This meeting also has viewers outside.
  'it was the rehearsal of a webinar': leave,
}

/** Everything that the platform tells a new person, whatever they ask. */
async function listTold(page: TestPage, sessionId: string) {
  // Returns the names of the places where the word was found, so an empty list is the good result.
  // `guest-gus` is the participant id of the first meeting's guest.
  const { grant, name, room } = page
  const { token } = page.settings
  const asked = await askEveryEvent(WORD, page, 'guest-gus')
  // People who run the room also see its earlier meetings in the history.
  const asker = name === 'Cole' ? null : { token, grant }
  const routes = asker ? await askEveryRoute(test.platform, WORD, { room, sessionId }, asker) : []
  // Read after the questions above, so notices that arrived while they were being asked are
  // searched too.
  const heard = page.everHeard.filter(({ notice }) => isWordIn(WORD, notice)).map(({ event }) => event)
  const isInSnapshot = isWordIn(WORD, (await page.snapshot()).body)
  return [...asked, ...routes, ...heard, ...(isInSnapshot ? ['the snapshot'] : [])]
}

async function watch(room: string) {
  // The same details go to the HTTP admission and to the socket join, which also needs the token
  // from the first answer. Both answers are searched here because `listTold` doesn't see them.
  const own = { viewerSessionId: 'watching', name: 'Vera', registrationDevice: 'browser of Vera' }
  const { body } = await test.platform.call('POST', `/api/webinar-viewer/${room}/admit`, { body: own })
  const vera = await test.page('Vera', { room }).connect()
  const seat = await vera.ask('meeting-state:viewer-join', { ...own, admissionToken: body.admissionToken })
  expect(seat).toMatchObject({ ok: true })
  expect(isWordIn(WORD, [body, seat])).toBe(false)
  return vera
}

it.each(Object.keys(ENDS))('leaves nothing for the next meeting: %s', { timeout: 300_000 }, async (end) => {
  const { platform } = test
  const rooms = platform.records.of(ROOMS)
  const coHostIds = [COLE, 'alma@example.com'].map((email) => platform.records.of(USERS).find({ email })!.id)
  rooms.update(rooms.find({ roomPermalink: 'demo' })!.id, { coHostIds })
  // Set when somebody presses Join. A reloaded page doesn't send it.
  const door = { freshRoomEntry: true }
  const first = { sessionName: `Call with ${WORD}` }
  // The word is already in the session name, and below in the names of the co-host and the guest,
  // so it also enters wherever the platform copies a title or a name.
  const host = await test.host({ door, join: first }).enter()
  const alma = { token: await platform.signIn('alma@example.com'), participantId: 'user-alma' }
  const cohost = await test.page(`Alma ${WORD}`, alma).enter()
  const guest = await test.page(`Gus ${WORD}`, { participantId: 'guest-gus' }).enter()
  // The exact writes come before the flood of filled events, so their expected answers don't
  // depend on what the flood changes.
  await leaveEverything(host, cohost, guest)
  for (const page of [host, cohost, guest]) await sendWordEverywhere(page)
  // Switched on only when the first three are inside. The next person then waits at the door, and
  // the confirmation is awaited so that the wait begins before the meeting ends.
  await host.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const early = await test.page('Early').connect()
  early.tell('join-waiting-room', { odId: early.participantId, odName: 'Early' })
  await early.next('waiting-room-join-complete')

  const settings = await ENDS[end]!([host, cohost, guest])
  // Most endings return nothing, and spreading that adds nothing, so the host then enters with
  // `door` alone.
  const again = await test.host({ door, ...settings }).enter()
  // The waiting room stays on for people who wait in it, so it is switched off here.
  await again.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
  const next = [
    await test.page('Nia').enter(),
    await test.page('Noah', { token: await platform.signIn(NOAH) }).enter(),
    await test.page('Cole', { token: await platform.signIn(COLE) }).enter(),
  ]
  // Chosen by the text of the case name: renaming that case without "webinar" would silently drop
  // the viewer and the late guest.
  if (end.includes('webinar')) {
    await again.ask('meeting-state:session-update', { webinarStarted: true })
    next.push(await watch('demo'), await test.page('Late').enter())
  }
  // The id of the new meeting, so the routes are asked about the session that must be free of the
  // word.
  const { sessionId } = (await again.snapshot()).body.snapshot
  // The name is compared along with the list so that a failure tells who saw what: `['Nia', ['the
  // snapshot']]` against `['Nia', []]`.
  for (const page of next) expect([page.name, await listTold(page, sessionId)]).toEqual([page.name, []])
  expect(early.everHeard.filter(({ notice }) => isWordIn(WORD, notice))).toEqual([])
  for (const address of [COLE, NOAH])
    expect(isWordIn(WORD, await readMessages(platform, address)), `mails to ${address}`).toBe(false)
})
