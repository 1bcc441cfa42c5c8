/*
 * Checks that guests who follow each other in a room learn nothing about one another, and that
 * people who belong together aren't separated by mistake. The first tests spread a word with
 * `leaveEverything` and look for it with `listTold`. The later ones let people come, go or lose
 * their connection while the clock moves, and check who gets in and what they see. `visit`,
 * `letIn` and `watch` derive a browser from the name, so whoever returns under a name has the same
 * one. The order of steps and clock changes is the scenario itself and can't be rearranged.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { contractMarksIdOf } from '@protocol/contracts/live'
import { saveTestTemplate } from '../contracts/testing/sendTestContract'
import { startLiveTest } from '../live/startLiveTest'
import type { Any, PageSettings, TestPage } from '../live/TestPage'
import { fakeBrowsers } from '../services/recorder/testing/fakeBrowsers'
import { readMessages } from '../testMailbox'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { askEveryEvent, askEveryRoute, isWordIn } from './askEverything'
import { filledWith, protocolEvents } from './junk'

/**
 * A host stays in the room and sees one guest after another. Each guest leaves a word of their own
 * in every possible place, and the host leaves it, too. The next guest must not see it. Nor may an
 * earlier guest, whose page is still open, see the next one's.
 */
const test = startLiveTest()
// Stubbed environment variables would otherwise carry over into the next test.
afterEach(() => vi.unstubAllEnvs())

/** They would put people out, or take away what was left before. */
const NOT_SENT =
  /leave|end$|join|fleet|kick|ban$|host-transfer|green-room|close|clear|remove|dismiss|delete|erase|rename/

/** Sends every other event with the word in all fields. */
async function sendEverything(page: TestPage, word: string, notSent = NOT_SENT) {
  for (const { name, fields } of protocolEvents().filter((event) => !notSent.test(event.name))) {
    // The id combines word, page and event, so messages from different events aren't taken for the
    // same one.
    const message = { id: `${word} ${page.name} ${name}`, message: word }
    // Spread after the filler, so that the room stays real and the message keeps its shape while
    // the other fields hold the word.
    const own = { meetingId: page.room, stageScope: '', message }
    page.socket.emit(name, { ...filledWith(fields, word), ...own })
    // The same event goes out a second time with an object in place of plain text, because a field
    // may expect either.
    page.socket.emit(name, { ...filledWith(fields, { id: word, name: word, text: word }), ...own })
    await page.all('')
  }
}

/**
 * Leaves the word through many separate features, as guest and as host, and then through the
 * remaining events. The answers are checked, since a refused step would leave nothing behind and
 * the search afterwards would succeed without having tested it. The host's page needs a token,
 * which the requests and the template use.
 */
async function leaveEverything(host: TestPage, guest: TestPage, word: string) {
  const { platform } = test
  const { sessionId, oxa } = (await host.snapshot()).body.snapshot
  const { token } = host.settings
  const ask = async (page: TestPage, path: string, body: object, more: Record<string, string> = {}) => {
    // `more` is spread last, so a step can add headers of its own, as the launch does with its
    // request key.
    const headers = { 'X-Halvo-Admission': page.grant ?? '', ...more }
    return platform.call('POST', `/api${path}`, { token: page.settings.token, headers, body })
  }
  const show = (id: string, type: string, data: object) =>
    host.ask('meeting-state:element-add', { element: { id, type, name: type, data }, stageScope: '' })
  const say = (page: TestPage, id: string) =>
    page.ask('meeting-state:chat-message', { message: { id, message: word }, delivery: {} })
  const terms = { content: 'Terms', signatures: { enabled: true } }
  const { id: contractId, data } = (
    await ask(host, '/entities/element', { type: 'contract', name: 'Terms', data: terms })
  ).body
  // The contract is shown under the id of its stored element, by which it is found on the stage
  // and signed below.
  await show(contractId, 'contract', data)
  await show('poll', 'poll', { question: 'Well?', options: ['Yes', 'No'] })
  const { elements } = await host.ask('meeting-state:stage-sync')
  // The signature has to carry the digest of the document. It is read back from the stage, so the
  // contract must have been shown before.
  const document_digest = elements.find(({ id }: Any) => id === contractId).data._documentDigest
  const signature = { party: 'participant', signature_type: 'typed', signature_data: word, document_digest }
  const { template } = await saveTestTemplate({ origin: platform.origin, token: token! })
  const { templateId, templateRevision } = template
  const launch = {
    templateId,
    templateRevision,
    roleId: 'client',
    expiresAt: null,
    sendOptions: { notifyHost: false },
    roomId: guest.room,
    sessionId,
  }
  const launched = await ask(host, '/contracts-v1/live/launch', launch, {
    'X-Contract-Request-Key': crypto.randomUUID(),
  })
  const segment = { id: `${guest.uid}|s`, text: word, speakerUid: String(guest.uid), isFinal: true }
  const participants = [{ odId: String(guest.uid), odName: word }]
  const question = { folderId: host.room, question: word, askerName: word }
  const asked = await ask(guest, '/entities/webinar-question', question)
  // A question is shown in two steps, `prepare` and then `publish`. Both use the host's token, and
  // the publication id is the word as well.
  const showQuestion = async (qaStageAction: string) => {
    const body = { qaStageAction, qaPublicationId: word }
    const path = `/api/entities/webinar-question/${asked.body.id}`
    return (await platform.call('PUT', path, { token, body })).status
  }
  // The entries are awaited one after another in the order in which they stand, and some rely on
  // it. The guest's message must exist before it is pinned and featured, and the contract must be
  // shared before the guest draws on it.
  const left = {
    launched: launched.status,
    share: await host.ask('meeting-state:contract-share', {
      action: 'start',
      groupId: launched.body.groupId,
      stageScope: '',
    }),
    signature: await guest.ask('meeting-state:contract-signature', { contractId, signature }),
    vote: await guest.ask('meeting-state:poll-vote', { elementId: 'poll', optionIndices: [0] }),
    messages: [await say(host, `${word} h`), await say(guest, `${word} g`)],
    pin: await host.ask('meeting-state:message-pin', { messageId: `${word} g`, isPinned: true }),
    feature: await host.ask('meeting-state:comment-feature', { messageId: `${word} g` }),
    note: await guest.ask('meeting-state:annotation-start', {
      shareId: contractMarksIdOf(launched.body.groupId),
      stroke: { id: word, text: word, points: [{ x: 0, y: 0 }] },
    }),
    oxa: await host.ask('oxa:edit', { op: 'board_add', args: { text: word } }),
    todo: await host.ask('oxa:edit', { op: 'todos_update', args: { add: [{ text: word }] } }),
    speech: await guest.ask('meeting-state:transcript-segment', { sessionId, segment }),
    hand: await guest.ask('meeting-state:hand-raise', { participantId: guest.participantId, name: word }),
    breakout: await host.ask('breakout:add-rooms', { rooms: [{ name: 'Room', participants }] }),
    question: asked.status,
    shown: [await showQuestion('prepare'), await showQuestion('publish')],
  }
  const isDone = { ok: true }
  // The two `oxa` steps have to succeed only if the snapshot had that part at the start. Otherwise
  // they are sent, but their answers aren't checked.
  expect(left).toMatchObject({
    launched: 200,
    share: isDone,
    signature: isDone,
    vote: isDone,
    messages: [isDone, isDone],
    pin: isDone,
    feature: isDone,
    note: { allowed: true },
    ...(oxa && { oxa: isDone, todo: isDone }),
    speech: isDone,
    hand: isDone,
    breakout: { success: true },
    question: 201,
    shown: [200, 200],
  })
  // Comes last, so that the separate steps above find the room undisturbed by this mass of events.
  await sendEverything(guest, word)
}

/**
 * Looks for the word in the page's snapshot, in answers to events and routes, and in the notices
 * it has heard so far. An empty list means that nothing was found, and otherwise the entries name
 * the places.
 */
async function listTold(page: TestPage, word: string, sessionId: string) {
  const isIn = (answer: unknown) => isWordIn(word, answer)
  // If the answer has no snapshot, there is nothing to search in it, and the other places are
  // still tried.
  const snapshot = (await page.snapshot()).body.snapshot ?? {}
  const inSnapshot = Object.keys(snapshot)
    .filter((key) => isIn(snapshot[key]))
    .map((key) => `snapshot ${key}`)
  // Events need an open connection. Somebody whose tab is closed can still call the routes, so
  // those are asked in any case.
  const asked = page.socket.connected ? await askEveryEvent(word, page, 'guest-gus') : []
  const routes = await askEveryRoute(test.platform, word, { room: page.room, sessionId }, page)
  const heard = page.everHeard.filter(({ notice }) => isIn(notice)).map(({ event }) => event)
  return [...inSnapshot, ...asked, ...routes, ...new Set(heard)]
}

/**
 * The same name gives the same device, so a test can bring somebody back. Another text, such as "a
 * phone", stands for a change of device.
 */
const browserOf = (name: string) => ({ registrationDevice: `browser of ${name}` })
/**
 * Goes straight in without knocking. Where a person has to be let in first, this rejects with
 * `WAITING_ROOM_REQUIRED`, and some tests expect just that.
 */
const visit = (name: string, token?: string) => test.page(name, { token, door: browserOf(name) }).enter()

/**
 * Plays both sides of the door: the page asks to wait, and the host's page registers for the
 * waiting room and admits it after an update. The grant is sent along because the one who admits
 * may be a guest without a token who was made co-host.
 */
async function admit(host: TestPage, page: TestPage) {
  const { participantId: odId, name: odName, settings } = page
  page.tell('join-waiting-room', { odId, odName, ...(settings.door ?? browserOf(odName)) })
  await page.next('waiting-room-join-complete')
  host.tell('host-join', {
    hostId: host.participantId,
    authToken: host.settings.token,
    admissionGrant: host.grant,
  })
  await host.next('waiting-room-update')
  await host.ask('admit-participant', { odId })
}

/**
 * The page is connected first and enters after it has been admitted, since it would be refused the
 * other way round.
 */
async function letIn(host: TestPage, name: string) {
  const page = await test.page(name, { door: browserOf(name) }).connect()
  await admit(host, page)
  return page.enter()
}

/**
 * Creates an event in the demo room that starts now, and returns the page of the host who has
 * entered it. `more` comes last and can replace the title, for example. The name given on joining
 * remains "Next", yet a test below sees the event's own title.
 */
async function plan(token: string | undefined, type: string, more: object = {}) {
  const body = { title: 'Next', room_id: 'demo', session_type: type, scheduled_start: new Date(), ...more }
  const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  return test.host({ join: { scheduledMeetingId: id, sessionName: 'Next' } }).enter()
}

/**
 * Joins the audience without entering the room: a route gives out an admission token, and
 * `viewer-join` presents it.
 */
async function watch(name: string) {
  const own = { viewerSessionId: name, name, ...browserOf(name) }
  const { body } = await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body: own })
  const viewer = await test.page(name, { participantId: 'viewer' }).connect()
  const seat = await viewer.ask('meeting-state:viewer-join', { ...own, admissionToken: body.admissionToken })
  expect(seat).toMatchObject({ ok: true })
  // The answer to joining isn't a notice, but it may tell something about the room. It is added by
  // hand so that `listTold` searches it, too.
  viewer.everHeard.push({ event: 'meeting-state:viewer-join', notice: seat })
  return viewer
}

/** How the next guest comes, and by which page the host is there then. */
const WAYS: Record<string, (host: TestPage) => Promise<[next: TestPage, host?: TestPage]>> = {
  'to the same call': async (host) => [await visit('Bea'), host],
  'through the waiting room': async (host) => {
    await host.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
    return [await letIn(host, 'Bea'), host]
  },
  'to a planned meeting': async (host) => {
    // The meeting opens on a new host page. It is returned so that the second half of the test
    // acts through it.
    const again = await plan(host.settings.token, 'meeting')
    await again.ask('oxa:invite')
    return [await visit('Bea'), again]
  },
  'to a webinar': async (host) => {
    // This way returns no host page, so the test stops after the first search and doesn't try the
    // opposite direction.
    const again = await plan(host.settings.token, 'webinar')
    await again.ask('meeting-state:session-update', { webinarStarted: true })
    return [await visit('Bea')]
  },
  'as the audience of a webinar': async (host) => {
    const again = await plan(host.settings.token, 'webinar')
    await again.ask('meeting-state:session-update', { webinarStarted: true })
    return [await watch('Bea')]
  },
}

it.each(Object.keys(WAYS))(
  'tells the next guest nothing of the one before: %s',
  { timeout: 300_000 },
  async (way) => {
    const hana = await test.host().enter()
    // Has to come before `leaveEverything`, which insists on its `oxa` steps only if the snapshot
    // already has that part.
    await hana.ask('oxa:invite')
    // Remembered now, because the routes are asked about the first guest's session later, when the
    // room may have another.
    const { sessionId } = (await hana.snapshot()).body.snapshot
    const ada = await visit('Ada Zephyrine')
    await leaveEverything(hana, ada, 'zephyrine')
    await ada.closeTab()
    // The notice shows that the server knows about the closed tab. If the clock moved earlier, the
    // time wouldn't count as absence.
    await hana.next('meeting-state:participant-connection')
    await test.moveClock(10_000)
    const [bea, host] = await WAYS[way]!(hana)
    expect(await listTold(bea, 'zephyrine', sessionId)).toEqual([])
    if (!host) return
    // The same in the other direction, with a second word so that the two searches can't be
    // confused. The earlier guest's tab is closed by now, but what they heard and what the routes
    // tell them still counts.
    await leaveEverything(host, bea, 'quandahl')
    expect(await listTold(ada, 'quandahl', sessionId)).toEqual([])
  },
)

/** What a doctor sets up for the day: their name, the brand, and rooms and scenes with their names. */
const OF_THE_DAY = /presence|brand|breakout|scene/

it.each(['', ', at the same tablet'])(
  'tells a doctor’s next patient nothing that the doctor has written or shown for the one before, either%s',
  { timeout: 300_000 },
  async (isAtTablet) => {
    const { platform } = test
    const token = await platform.signIn('klara@example.com')
    const body = { name: 'Quick Meeting', session_type: 'meeting' }
    const { id } = (await platform.call('POST', '/api/entities/event-folder', { token, body })).body
    const room = 'quick-meeting-of-klara'
    // Gives the new room a known permalink directly in its record, so that the pages below can
    // open it by that name.
    platform.records.of(ROOMS).update(id, { roomPermalink: room })
    const klara = await test.page('Klara', { room, token }).enter()
    await klara.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: false } })
    const { sessionId } = (await klara.snapshot()).body.snapshot
    // `name` is the person and `of` the browser, so two patients can come from one device. `more`
    // adds the sign-in of the front desk.
    const see = (name: string, of = name, more: PageSettings = {}) =>
      test.page(name, { room, door: browserOf(of), ...more })
    // The front desk is signed in at the tablet, and so all its patients have one id.
    const tablet = isAtTablet && {
      token: await platform.signIn('silvia@example.com'),
      participantId: 'user-tablet',
    }
    const ada = await see('Ada Zephyrine', 'tablet', { ...tablet }).enter()
    await leaveEverything(klara, ada, 'zephyrine')
    // The doctor sends the events, too, but without those for things that are set up for the whole
    // day and may remain. Joining the two sources with `|` skips an event that matches either
    // pattern.
    await sendEverything(klara, 'zephyrine', new RegExp(`${NOT_SENT.source}|${OF_THE_DAY.source}`))
    await ada.closeTab()
    await klara.next('meeting-state:participant-connection')
    await test.moveClock(10_000)
    // The place of a closed page is kept for a moment.
    if (isAtTablet) await test.moveClock(60_000)
    // The second patient has the browser of the first one just in the tablet case. Otherwise
    // `tablet` is `false`, and spreading it adds neither token nor id.
    const bea = await see('Bea', isAtTablet ? 'tablet' : 'Bea', { ...tablet }).enter()
    expect(await listTold(bea, 'zephyrine', sessionId)).toEqual([])
  },
)

it(
  'tells neither of two clients anything about the other after the host has gone',
  { timeout: 300_000 },
  async () => {
    const { platform } = test
    const clients = { zephyrine: 'other@example.com', quandahl: 'silvia@example.com' }
    const hana = await test.host().enter()
    await hana.ask('oxa:invite')
    const { sessionId } = (await hana.snapshot()).body.snapshot
    const pages: TestPage[] = []
    for (const [word, email] of Object.entries(clients)) {
      const client = await visit(word, await platform.signIn(email))
      pages.push(client)
      await leaveEverything(hana, client, word)
      // The client leaves before the next one comes, so the two follow each other and don't meet.
      await client.ask('meeting-state:leave', { leftOnPurpose: true })
    }
    await hana.ask('meeting-state:end')
    // Leaves time for what is made or mailed only after a meeting, since the mailboxes are
    // searched below.
    await test.moveClock(3_600_000)
    const words = Object.keys(clients)
    for (const [index, email] of Object.values(clients).entries()) {
      // With two clients, `1 - index` is the other one: 1 for 0, and 0 for 1. This relies on pages
      // and words having the same order.
      const [page, other = ''] = [pages[index]!, words[1 - index]]
      const told = await askEveryRoute(platform, other, { room: 'demo', sessionId }, page.settings)
      const isMailed = isWordIn(other, await readMessages(platform, email))
      // The address is compared with itself so that a failure tells which client it was.
      expect([email, told, isMailed]).toEqual([email, [], false])
    }
  },
)

it(
  'tells the co-host of an event nothing about people whom its host saw before',
  { timeout: 300_000 },
  async () => {
    const { platform, host, page } = test
    const hana = await host().enter()
    await hana.ask('oxa:invite')
    const ada = await visit('Ada Zephyrine')
    await leaveEverything(hana, ada, 'zephyrine')
    await ada.ask('meeting-state:leave', { leftOnPurpose: true })
    // Another guest stays, so the call goes on.
    await visit('Dan')
    // The co-host is named for this event alone. The room was already in use before it, and the
    // word dates from that time.
    const again = await plan(hana.settings.token, 'meeting', { co_host_emails: ['other@example.com'] })
    const cole = await page('Cole', { token: await platform.signIn('other@example.com') }).enter()
    const { sessionId, cohostIds } = (await again.snapshot()).body.snapshot
    // Makes sure that this person really is a co-host. An empty search result would mean less for
    // an ordinary guest.
    expect(cohostIds).toContain(cole.participantId)
    expect(await listTold(cole, 'zephyrine', sessionId)).toEqual([])
  },
)

it('lets nobody who has only watched one meeting watch the next one where newcomers have to be let in', async () => {
  const hana = await test.host().enter()
  const ada = await visit('Ada')
  const stan = await watch('Stan')
  // Another one has closed the page before the next guest comes.
  const sven = test.page('Sven', { door: browserOf('Sven') })
  // Asking at the door gives the page its grant, which then serves as the ticket for watching.
  await sven.askDoor()
  const seat = { viewerSessionId: sven.participantId, admissionGrant: sven.grant }
  expect(await (await sven.connect()).ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
  await sven.closeTab()
  // He isn't on a stage, but people are told that somebody is listening.
  await ada.next('meeting-state:people-changed', ({ watching }) => watching === 1)
  await test.moveClock(5 * 60_000)
  await ada.ask('meeting-state:leave', { leftOnPurpose: true })
  await test.moveClock(6 * 60_000)
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  // Letting in the next guest is the turning point. Of the two who had watched before, the one
  // still connected is told that the meeting has ended, and the one with the closed tab is refused
  // at the door.
  const bea = await letIn(hana, 'Bea')
  await stan.next('meeting-state:ended')
  expect((await sven.askDoor()).status).toBe(403)
  await bea.ask('meeting-state:chat-message', { message: { id: 'b', message: 'quandahl' }, delivery: {} })
  // Searches each notice he has heard and not just chat messages, so the word would be found in
  // whatever form it came.
  expect(isWordIn('quandahl', stan.everHeard)).toBe(false)
})

it('keeps a former guest’s co-hosts from outside away from the next one', async () => {
  const { platform, moveClock } = test
  // Both are invited to the event as co-hosts and get in at first. One watches without entering,
  // the other enters and closes the tab before the next guest comes.
  const co_host_emails = ['other@example.com', 'silvia@example.com']
  const [watching, present] = [
    test.page('Otto', { token: await platform.signIn('other@example.com') }),
    test.page('Silvia', { token: await platform.signIn('silvia@example.com') }),
  ]
  const event = { duration_minutes: 30, co_host_emails }
  const hana = await plan(await platform.signIn(), 'meeting', event)
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const ann = await letIn(hana, 'Ann')
  await watching.askDoor()
  const { participantId: viewerSessionId, grant: admissionGrant, settings } = watching
  const seat = { viewerSessionId, admissionGrant, authToken: settings.token }
  expect(await (await watching.connect()).ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
  await present.enter()
  await moveClock(25 * 60_000)
  await ann.ask('meeting-state:leave', { leftOnPurpose: true })
  await present.closeTab()
  // From here on the event's co-hosts have no claim to the room any more. The one who watches must
  // be told that it has ended, and the one who has gone must get 403.
  const bea = await letIn(hana, 'Bea')
  await watching.next('meeting-state:ended')
  await moveClock(27 * 60_000)
  await bea.ask('meeting-state:chat-message', { message: { id: 'b', message: 'quandahl' }, delivery: {} })
  expect(isWordIn('quandahl', watching.everHeard)).toBe(false)
  expect((await present.askDoor()).status).toBe(403)
})

it('lets nobody walk in on the next guest who could switch off the waiting room as co-host', async () => {
  const hana = await test.host().enter()
  const ada = await visit('Ada')
  const setLobby = (page: TestPage, waitingRoomEnabled: boolean) =>
    page.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled } })
  await setLobby(hana, true)
  await hana.ask('meeting-state:cohost-set', { participantId: ada.participantId, isCohost: true })
  // The co-host has to succeed here, or the rest of the test would show nothing.
  expect(await setLobby(ada, false)).toEqual({ ok: true })
  await test.moveClock(600_000)
  await ada.ask('meeting-state:leave', { leftOnPurpose: true })
  // The next guest still walks in, because the co-host's setting is in force. Once they are there,
  // the earlier guest has to knock again.
  const bea = await visit('Bea')
  await expect(visit('Ada')).rejects.toThrow('WAITING_ROOM_REQUIRED')
  await hana.ask('meeting-state:cohost-set', { participantId: bea.participantId, isCohost: true })
  await setLobby(bea, false)
  // The second co-host has switched the waiting room off as well, and this time the host ends the
  // meeting. The setting must not last into the session that follows.
  await hana.ask('meeting-state:end')
  await test.host().enter()
  await expect(visit('Bea'), 'into the next session').rejects.toThrow('WAITING_ROOM_REQUIRED')
})

// Two ways to go on air, each with its route and the additional fields that it is sent.
it.each([
  ['/webinar-broadcast/demo/start', {}],
  [
    '/agora/streaming/start',
    { platforms: [{ name: 'own', rtmpUrl: 'rtmps://x.example/live', streamKey: 'k' }] },
  ],
])(
  'lets nobody watch the next guest whom the last one has let in as co-host, and streamed: %s',
  async (path, what) => {
    fakeBrowsers()
    const hana = await test.host().enter()
    await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
    const ada = await letIn(hana, 'Ada')
    await hana.ask('meeting-state:cohost-set', { participantId: ada.participantId, isCohost: true })
    const body = { channelName: 'demo', admissionGrant: ada.grant, ...what }
    // No token is sent. The right to stream comes from the grant of a guest who was made co-host.
    expect(await test.platform.call('POST', `/api${path}`, { body })).toMatchObject({ status: 200 })
    await ada.ask('meeting-state:livestream-update', { isLiveStreaming: true })
    const spy = await test.page('Spy', { door: browserOf('Spy') }).connect()
    // The co-host lets this viewer in, not the host. When the co-host has gone and the next guest
    // comes, the viewer has to go, too.
    await admit(ada, spy)
    await spy.askDoor()
    const seat = { viewerSessionId: spy.participantId, admissionGrant: spy.grant }
    expect(await spy.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
    await test.moveClock(600_000)
    await ada.closeTab()
    await letIn(hana, 'Bea')
    await spy.next('meeting-state:ended')
    // The stream must be off although `talkSince` is set. Its exact value isn't known beforehand,
    // so it is reduced to a boolean.
    const { isLiveStreaming, talkSince } = (await hana.snapshot()).body.snapshot
    expect([isLiveStreaming, !!talkSince]).toEqual([false, true])
  },
)

it('puts the next guest into no show that a guest who was made co-host has claimed or left behind', async () => {
  fakeBrowsers()
  const hana = await test.host().enter()
  const stream = (body: object) => test.platform.call('POST', '/api/webinar-broadcast/demo/start', { body })
  // The guests are three cases in a fixed order: the first merely claims to be live, the second
  // has really started a stream, and the third claims it again after that one.
  for (const name of ['Ada', 'Bea', 'Cem']) {
    const guest = await visit(name)
    await hana.ask('meeting-state:cohost-set', { participantId: guest.participantId, isCohost: true })
    if (name === 'Bea') expect(await stream({ admissionGrant: guest.grant })).toMatchObject({ status: 200 })
    await guest.ask('meeting-state:livestream-update', { isLiveStreaming: true })
    const { isLiveStreaming, talkSince } = (await hana.snapshot()).body.snapshot
    // The expected values follow from the name: false and false for the first guest, true and true
    // for the second, false and true for the third. A claim alone doesn't count, and a stream
    // isn't passed on to the guest after it.
    expect([name, isLiveStreaming, !!talkSince]).toEqual([name, name === 'Bea', name !== 'Ada'])
    await test.moveClock(600_000)
    await guest.ask('meeting-state:leave', { leftOnPurpose: true })
  }
})

it('makes an earlier guest ask again at the door while the next one is there', async () => {
  const hana = await test.host().enter()
  const setDoor = (controls: object) => hana.ask('meeting-state:host-controls-update', { controls })
  await setDoor({ waitingRoomEnabled: true })
  const earlier = await letIn(hana, 'Ann')
  await test.moveClock(2 * 60_000)
  await earlier.closeTab()
  // The same person is let in again on a new page, so there are two pages of theirs, and both are
  // tried at the door later.
  const ann = await letIn(hana, 'Ann')
  await test.moveClock(25 * 60_000)
  const bea = await letIn(hana, 'Bea')
  await ann.closeTab()
  // Returns just the code of the refusal and asks for the later page by default, so that one
  // question can be repeated under changing conditions.
  const knock = async (page = ann) => (await page.askDoor()).body.code
  await test.moveClock(29 * 60_000)
  expect(await knock(), 'in the next room').toBe('WAITING_ROOM_REQUIRED')
  expect(await knock(earlier), 'in an earlier tab').toBe('WAITING_ROOM_REQUIRED')
  // None of the following conditions may open the door: the next guest is in charge, their
  // connection is lost, or the waiting room is off while the room is locked.
  await hana.ask('meeting-state:cohost-set', { participantId: bea.participantId, isCohost: true })
  expect(await knock(), 'while the next one is co-host').toBe('WAITING_ROOM_REQUIRED')
  bea.cut()
  // Waits until the server has noticed the lost connection, because otherwise the next question
  // would still be asked under the earlier condition.
  await hana.next('meeting-state:participant-connection')
  expect(await knock(), 'while their connection is lost').toBe('WAITING_ROOM_REQUIRED')
  await setDoor({ waitingRoomEnabled: false, meetingLocked: true })
  expect(await knock(), 'while the room is locked').toBe('WAITING_ROOM_REQUIRED')
  await setDoor({ waitingRoomEnabled: true, meetingLocked: false })
  // The refusal isn't final. Once admitted, the page that was turned away before can enter and
  // gets a snapshot.
  await admit(hana, await ann.connect())
  await ann.enter()
  expect((await ann.snapshot()).status, 'once a host lets them in').toBe(200)
})

it.each(['guest', 'co-host'])('does the same while a %s stays from one guest to the next', async (role) => {
  const { signIn } = test.platform
  const email = 'other@example.com'
  const more = { title: 'Divorce', duration_minutes: 50, co_host_emails: [email] }
  const hana = await plan(await signIn(), 'meeting', more)
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const poll = { id: 'poll', type: 'poll', data: { question: 'Who moves out?', options: ['Ann', 'Ben'] } }
  await hana.ask('meeting-state:element-add', { element: poll })
  const vote = (page: TestPage) =>
    page.ask('meeting-state:poll-vote', { elementId: 'poll', optionIndices: [0] })
  // Reads the two things that tell the meetings apart, the session's name and the votes for the
  // first option. An option without votes counts as zero.
  const seenBy = async (page: TestPage) => {
    const { sessionName, activeElements } = (await page.snapshot()).body.snapshot
    return [sessionName, activeElements[0].data.options[0].votes ?? 0]
  }
  const { participantId } = await letIn(hana, 'Interpreter')
  // The interpreter stays in the room during the whole test. As a guest they hold the meeting
  // together, but as a co-host they don't, so the next guest starts afresh.
  if (role === 'co-host') await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  const mediator = await test.page('Mia', { token: await signIn(email) }).enter()
  const ann = await letIn(hana, 'Ann')
  await vote(ann)
  await test.moveClock(50 * 60_000)
  await mediator.closeTab()
  await ann.closeTab()
  await test.moveClock(51 * 60_000)
  const isAnn = (notice: Any) => notice.participantId === ann.participantId
  // Two people have just closed their tabs. Without the filter, a notice about the mediator could
  // be taken for the one about this guest.
  await hana.next('meeting-state:participant-left', isAnn)
  const bea = await letIn(hana, 'Bea')
  await test.moveClock(54 * 60_000)
  expect((await ann.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  // If a guest stays, it is all one meeting, so a co-host may come back.
  if (role === 'guest') return
  expect((await mediator.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  // The poll is still shown, but without the vote, and the name is no longer the event's title.
  expect(await seenBy(bea)).toEqual(['demo', 0])

  // Goes through the change once more, as the vote of the second guest mustn't reach the third one
  // either.
  await vote(bea)
  await test.moveClock(90 * 60_000)
  await bea.ask('meeting-state:leave', { leftOnPurpose: true })
  expect(await seenBy(await letIn(hana, 'Cem'))).toEqual(['demo', 0])
})

it('does not treat a group as guests who follow each other, even if people come and go and connections break', async () => {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const poll = { id: 'poll', type: 'poll', data: { question: 'Where?', options: ['Here', 'There'] } }
  await hana.ask('meeting-state:element-add', { element: poll })
  // They are let in one after another, which fixes the order of arrival. The second one's page
  // isn't needed, but he stays in the room, and the end of the test depends on that.
  const [ann, , cem] = [await letIn(hana, 'Ann'), await letIn(hana, 'Ben'), await letIn(hana, 'Cem')]
  const eva = await letIn(hana, 'Eva')
  await ann.ask('meeting-state:poll-vote', { elementId: 'poll', optionIndices: [0] })
  await test.moveClock(25 * 60_000)
  await ann.ask('meeting-state:leave', { leftOnPurpose: true })
  const votesSeenBy = async (page: TestPage) =>
    (await page.snapshot()).body.snapshot.activeElements[0].data.options[0].votes
  const dan = await letIn(hana, 'Dan')
  // The voter has left, but others of the group are still there. The newcomer joins their meeting
  // and so has to see the vote.
  expect(await votesSeenBy(dan)).toBe(1)
  cem.cut()
  await hana.next('meeting-state:participant-connection', (one) => one.participantId === cem.participantId)
  await test.moveClock(27 * 60_000)
  // The waiting room is on, yet somebody whose connection broke gets back in without being
  // admitted again.
  expect((await cem.askDoor()).status).toBe(200)
  await cem.enter()

  await test.moveClock(30 * 60_000)
  for (const page of [cem, dan, eva]) await page.ask('meeting-state:leave', { leftOnPurpose: true })
  // Three have just left and one of the first group remains, which is enough for the meeting to go
  // on.
  expect(await votesSeenBy(await letIn(hana, 'Fay')), 'while one of them is left').toBe(1)
  // The name is the same but the browser isn't, so he has to be admitted again. The vote must
  // still be there afterwards.
  const phone = await test.page('Ben', { door: browserOf('a phone') }).connect()
  await admit(hana, phone)
  expect(await votesSeenBy(await phone.enter()), 'who goes on at his phone').toBe(1)
})

it('continues after a break, even if somebody who came just before it is back first', async () => {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const stroke = { id: 'plan', points: [{ x: 0, y: 0 }] }
  const [ann, ben] = [await letIn(hana, 'Ann'), await letIn(hana, 'Ben')]
  await test.moveClock(60 * 60_000)
  const late = await letIn(hana, 'Late')
  await late.ask('meeting-state:annotation-start', { stroke })
  // Nobody but the host is left during the break, so it depends on who returns whether the meeting
  // continues.
  for (const page of [ann, late, ben]) await page.ask('meeting-state:leave', { leftOnPurpose: true })
  await test.moveClock(75 * 60_000)
  await letIn(hana, 'Late')
  // The first to return had been there only shortly before the break. If they were taken for a new
  // guest, the drawing would be gone.
  expect((await hana.snapshot()).body.snapshot.annotation.strokes).toMatchObject([{ id: 'plan' }])
})

it('recognizes somebody who changes between phone and laptop', async () => {
  const hana = await test.host().enter()
  const poll = { id: 'poll', type: 'poll', data: { question: 'Where?', options: ['Here', 'There'] } }
  await hana.ask('meeting-state:element-add', { element: poll })
  const phone = await test.page('Ann', { door: browserOf('a phone') }).enter()
  await phone.ask('meeting-state:poll-vote', { elementId: 'poll', optionIndices: [0] })
  // Opened while the phone is still in the room and without the phone's browser, so the two
  // overlap for a while before the phone leaves.
  const laptop = await test.page('Ann').enter()
  await phone.ask('meeting-state:leave', { leftOnPurpose: true })
  await test.moveClock(25 * 60_000)
  await laptop.ask('meeting-state:leave', { leftOnPurpose: true })
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  // The waiting room was switched on after both devices had left, so the phone has to be admitted
  // this time.
  await admit(hana, await phone.connect())
  await phone.enter()
  // The vote was given on the phone at the start. It has to be there again although the laptop was
  // the last to leave.
  expect((await phone.snapshot()).body.snapshot.activeElements[0].data.options[0].votes).toBe(1)
})

it('continues with a guest whose laptop has died and who is back on the phone', async () => {
  const hana = await test.host().enter()
  const ann = await visit('Ann Miller')
  await ann.ask('meeting-state:annotation-start', { stroke: { id: 'plan', points: [{ x: 0, y: 0 }] } })
  await test.moveClock(20 * 60_000)
  // The connection ends without a request to leave, as when a device fails.
  ann.close()
  await hana.next('meeting-state:participant-connection')
  await test.moveClock(22 * 60_000)
  // The page gets a different browser, so of what the test passes in, the name is all that it
  // shares with the earlier one.
  const phone = await test.page('Ann Miller', { door: browserOf('her phone') }).enter()
  expect((await phone.snapshot()).body.snapshot.annotation.strokes).toMatchObject([{ id: 'plan' }])
})

it('joins people who come while others are there to their meeting, but not people who have only looked in', async () => {
  const hana = await plan(await test.platform.signIn(), 'meeting', { title: 'Divorce', duration_minutes: 30 })
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const ann = await letIn(hana, 'Ann')
  const poll = { id: 'poll', type: 'poll', data: { question: 'Who moves out?', options: ['Ann', 'Ben'] } }
  await hana.ask('meeting-state:element-add', { element: poll })
  await ann.ask('meeting-state:poll-vote', { elementId: 'poll', optionIndices: [0] })
  await test.moveClock(27 * 60_000)
  // This guest comes while the first one is still there, and so belongs to the same meeting. The
  // one after them comes at that time, too, but leaves again at once.
  const ben = await letIn(hana, 'Ben')
  const early = await letIn(hana, 'Cem')
  await early.ask('meeting-state:leave', { leftOnPurpose: true })
  await ann.ask('meeting-state:leave', { leftOnPurpose: true })
  await ben.next('meeting-state:participant-left')
  // Returns the votes of each option as numbers, so one vote for the first option gives `[1, 0]`.
  const shown = async (page = ben) => {
    const { sessionName, activeElements } = (await page.snapshot()).body.snapshot
    const votes = activeElements[0].data.options.map((one: { votes?: number }) => one.votes ?? 0)
    return [sessionName, votes]
  }
  // The first guest has gone, but the one who overlapped with them still sees the event's title
  // and the vote.
  expect(await shown()).toEqual(['Divorce', [1, 0]])
  await test.moveClock(60 * 60_000)
  await ben.ask('meeting-state:leave', { leftOnPurpose: true })
  // With the others gone, the person who had only looked in counts as a new guest and sees neither
  // the title nor the vote.
  expect(await shown(await letIn(hana, 'Cem'))).toEqual(['demo', [0, 0]])
})

it('keeps the door shut for people who wait for the appointment after the next one', async () => {
  const token = await test.platform.signIn()
  const hana = await plan(token, 'meeting')
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const cem = await test.page('Cem', { door: browserOf('Cem') }).connect()
  cem.tell('join-waiting-room', { odId: cem.participantId, odName: 'Cem', ...browserOf('Cem') })
  await cem.next('waiting-room-join-complete')
  // Another appointment begins while this person is still waiting. They haven't been admitted, so
  // the door has to stay shut.
  const again = await plan(token, 'meeting')
  expect((await cem.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
  await again.ask('meeting-state:end')
  // What the server held in memory is gone after a restart, and the answer at the door has to be
  // the same without it.
  await test.platform.restart()
  await plan(token, 'meeting')
  expect((await cem.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
})

it('makes a client knock who is back after hours, while the hosts may speak about them', async () => {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const ann = await letIn(hana, 'Ann')
  await test.moveClock(20 * 60_000)
  await ann.closeTab()
  await hana.next('meeting-state:participant-connection')
  await test.moveClock(35 * 60_000)
  // The same question gets two answers while the host stays in the room: soon after leaving, the
  // guest may walk in, but much later they have to knock.
  expect((await ann.askDoor()).status).toBe(200)
  await test.moveClock(120 * 60_000)
  expect((await ann.askDoor()).body.code).toBe('WAITING_ROOM_REQUIRED')
})

it('lets members of a group back in after their phone has slept, and also people in charge', async () => {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const [ann, gus] = [await letIn(hana, 'Ann'), await letIn(hana, 'Gus')]
  // Asks at the door without entering, so a test can check the answer first and decide afterwards
  // who goes in.
  const isIn = async (page: TestPage) => (await page.askDoor()).status === 200
  await test.moveClock(60_000)
  await ann.closeTab()
  await test.moveClock(3 * 60_000)
  expect(await isIn(ann), 'after some minutes').toBe(true)
  await ann.enter()
  await test.moveClock(30 * 60_000)
  await ann.closeTab()
  await test.moveClock(50 * 60_000)
  // This absence is longer than the one before, and so was the time that the two guests had spent
  // together.
  expect(await isIn(ann), 'for as long as they were together').toBe(true)
  await hana.ask('meeting-state:host-controls-update', { controls: { meetingLocked: true } })
  await test.moveClock(80 * 60_000)
  // The room is locked by now, but the answer is still the one that leads to the waiting room, and
  // `admit` works from there.
  expect((await ann.askDoor()).body.code, 'who may knock after that').toBe('WAITING_ROOM_REQUIRED')
  await admit(hana, await ann.connect())
  await ann.enter()
  // The room is handed over before the host leaves, so this guest is in charge when they close
  // their tab. That is why the door has to open for them even after a long time.
  hana.tell('meeting-state:host-transfer', { newHostParticipantId: gus.participantId })
  await hana.ask('meeting-state:leave', { leftOnPurpose: true })
  await gus.closeTab()
  await test.moveClock(200 * 60_000)
  expect(await isIn(gus), 'where nobody could let them in').toBe(true)
})
