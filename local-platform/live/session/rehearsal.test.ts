/*
 * Plays hosts, guests and viewers against a test platform and checks what each gets while a
 * session is planned, on air, paused or ended. Pages from `host` and `page` speak with the live
 * room, `platform.call` makes the HTTP requests, and `TestLine` carries sound. A typical case
 * saves an event, lets the host enter by its link, changes the session and then compares the
 * answers at the door, the viewers' admissions and the snapshots. Because room changes reach other
 * pages as messages, many steps wait for such a message before the next question is asked.
 */
import { expect, it } from 'vitest'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { LOUD, TestLine } from '../media/TestLine'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()

/**
 * Asks the same room in four ways without joining it: Gus at the studio door, two viewers at
 * admission, the lookup by room name, and the stored event. The order in `viewers` matters to
 * callers: first the room's plain link, then the event's link. So `['live', 'waiting']` means that
 * something is on air, but not the event asked for.
 */
async function seenFromOutside(webinarId: string) {
  const { platform, page } = test
  // The link becomes part of the session id, so the two admissions count as two viewers: `watching
  // {}` and one whose id contains the event. With one shared id, the first answer could influence
  // the second.
  const admit = (link: object) =>
    platform.call('POST', '/api/webinar-viewer/demo/admit', {
      body: { viewerSessionId: `watching ${JSON.stringify(link)}`, name: 'Vera', ...link },
    })
  const token = await platform.signIn()
  const event = await platform.call('GET', `/api/entities/scheduled-meeting/${webinarId}`, { token })
  const found = await platform.call('GET', '/api/element/meeting-by-name?name=demo')
  // An answer without a code counts as 'open', so the door's refusal code is the thing compared
  // here, not its HTTP status.
  return {
    studio: (await page('Gus').askDoor()).body.code ?? 'open',
    viewers: [(await admit({})).body.status, (await admit({ webinarId })).body.status],
    leadsTo: found.body.forward?.webinarId,
    event: event.body.currentStatus,
  }
}

// The event record and the joining page spell a live stream differently: `live_stream` is saved
// with the event, `livestream` is sent on joining. Each row therefore carries both spellings.
it.each([
  ['webinar', 'webinar'],
  ['live_stream', 'livestream'],
])('keeps the audience of a planned %s out until it is started', async (session_type, sessionType) => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  const plan = { title: 'Kiln opening', room_id: 'demo', session_type, scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  const join = { scheduledMeetingId: id, sessionType }
  const waiting = {
    studio: 'WEBINAR_BROADCAST_NOT_LIVE',
    viewers: ['waiting', 'waiting'],
    leadsTo: id,
    event: 'scheduled',
  }
  // The host's arrival opens the session under the event but does not start the show. Guests are
  // still refused, and the event stays 'scheduled'.
  const early = await host({ join }).enter()
  expect(await seenFromOutside(id)).toEqual(waiting)
  // They only try it out, and come back later.
  await early.ask('meeting-state:end')
  // Ending the rehearsal must not use up the event. The second session has the same event id, and
  // the outside has to look exactly as it did during the first.
  const hana = await host({ join }).enter()
  expect(await seenFromOutside(id)).toEqual(waiting)
  // This update is the start for both kinds of event. From here the studio door, both viewer links
  // and the stored status change together.
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  expect(await seenFromOutside(id)).toMatchObject({
    studio: 'open',
    viewers: ['live', 'live'],
    event: 'live',
  })
  // Inside the room a planned live stream is held as a webinar too. The two rows differ in
  // `isLaunchedStream`, which is true for the second one.
  const seen = (await (await page('Gus').enter()).snapshot()).body.snapshot
  expect(seen).toMatchObject({ sessionType: 'webinar', isLaunchedStream: sessionType === 'livestream' })
})

it('keeps the spotlight on a presenter whose connection is lost just when the show begins', async () => {
  const hana = await test.host().enter()
  const greta = await test.page('Greta').enter()
  const { participantId } = greta
  await hana.ask('meeting-state:role-assign', { participantId, role: 'presenter' })
  // The spotlight is set while Greta is still connected, so the case tests whether it survives the
  // start, not whether an absent person can be given it.
  await hana.ask('meeting-state:spotlight', { participantId, action: 'spotlight' })
  greta.cut()
  // The host's page has to hear of the lost connection first. Otherwise the webinar might begin
  // while the room still takes Greta to be connected, and the case would prove nothing.
  await hana.next('meeting-state:participant-connection')
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const { spotlightedParticipants } = (await (await greta.enter()).snapshot()).body.snapshot
  // Matching against an array also fixes its length: Greta must be there exactly once, under the
  // participant id she had before the cut.
  expect(spotlightedParticipants).toMatchObject([{ participantId }])
})

it('makes a client who was co-host of a call, and has left, the audience of a webinar that begins since', async () => {
  const hana = await test.host().enter()
  const ada = await test.page('Ada').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: ada.participantId, isCohost: true })
  // Ada leaves on purpose here, unlike Greta above, whose connection is cut. Her co-host role must
  // not wait for her across the start of the webinar.
  await ada.ask('meeting-state:leave', { leftOnPurpose: true })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await ada.enter()
  // Lowering all hands serves as the probe for her rights. The refusal shows that she came back
  // without those of a co-host.
  expect(await ada.ask('meeting-state:hands-lower-all')).toMatchObject({ reason: 'not_allowed' })
})

it('lets everybody into a live stream that is not planned, or is on air on other platforms', async () => {
  const { platform, host } = test
  const token = await platform.signIn()
  // This stream has no event behind it, so there is no planned start to wait for, and joining is
  // enough to put both viewer links on 'live'.
  const quick = await host({ join: { sessionType: 'livestream' } }).enter()
  expect(await seenFromOutside('')).toMatchObject({ studio: 'open', viewers: ['live', 'live'] })
  await quick.ask('meeting-state:end')
  const plan = { title: 'Opening', room_id: 'demo', session_type: 'live_stream', scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  // People who wait for the planned live stream are not shown another one.
  const other = await host({ join: { sessionType: 'livestream' } }).enter()
  // The plain link shows the stream that is running, while the event's link keeps its people
  // waiting. The event itself must stay 'scheduled', since the other stream is not its start.
  expect(await seenFromOutside(id)).toMatchObject({ viewers: ['live', 'waiting'], event: 'scheduled' })
  await other.ask('meeting-state:end')
  const hana = await host({ join: { scheduledMeetingId: id, sessionType: 'livestream' } }).enter()
  // Here no `webinarStarted` is sent. Going live on other platforms must start the planned event
  // by itself, and the broadcast is awaited because `tell` gives no answer to wait for.
  hana.tell('meeting-state:livestream-update', { isLiveStreaming: true })
  await hana.next('meeting-state:livestream-changed')
  expect(await seenFromOutside(id)).toMatchObject({
    studio: 'open',
    viewers: ['live', 'live'],
    event: 'live',
  })
})

it('makes the audience of a planned live stream wait while its host changes the channel', async () => {
  const { platform, host } = test
  const token = await platform.signIn()
  const plan = { title: 'Opening', room_id: 'demo', session_type: 'live_stream', scheduled_start: new Date() }
  const { id: webinarId } = (
    await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })
  ).body
  const hana = await host({ join: { scheduledMeetingId: webinarId, sessionType: 'livestream' } }).enter()
  // Switches the stream and waits until the room has announced it, so that the next admission is
  // judged by the new state.
  const stream = async (isLiveStreaming: boolean) => {
    hana.tell('meeting-state:livestream-update', { isLiveStreaming })
    await hana.next('meeting-state:livestream-changed')
  }
  // The viewer session id stays the same throughout, so these are repeated questions of one
  // viewer. The first call has no token yet; later ones show the token that it earned.
  const admit = async (viewerAdmissionToken = '') => {
    const body = { viewerSessionId: 'vera-watches', name: 'Vera', webinarId, viewerAdmissionToken }
    return (await platform.call('POST', '/api/webinar-viewer/demo/admit', { body })).body
  }
  await stream(true)
  const { admissionToken } = await admit()
  await stream(false)
  // A pause is told apart from an end: the viewer gets a waiting status with its own reason, and
  // the same token brings her back in when the stream resumes.
  expect(await admit(admissionToken)).toMatchObject({ status: 'waiting', reason: 'stream_paused' })
  await stream(true)
  expect(await admit(admissionToken)).toMatchObject({ status: 'live' })
  await hana.ask('meeting-state:end')
  // Once the host ends the session, the token that worked through the pause is answered with the
  // code for an ended webinar instead of a waiting status.
  expect(await admit(admissionToken)).toMatchObject({ code: 'WEBINAR_ENDED' })
})

it('lets the audience of a planned live stream hear and read nothing of its hosts while they are off air', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  const plan = { title: 'Opening', room_id: 'demo', session_type: 'live_stream', scheduled_start: new Date() }
  const { id: webinarId } = (
    await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })
  ).body
  const hana = await host({ join: { scheduledMeetingId: webinarId, sessionType: 'livestream' } }).enter()
  // The host's voice runs on a media line of its own, opened with the door's answer. The chat goes
  // through the host's page, so sound and text are checked separately.
  const voice = new TestLine(platform.origin)
  await voice.join((await hana.askDoor()).body, LOUD)
  // The text doubles as the message id, which keeps the messages distinct as long as each is
  // written once.
  const write = (message: string) =>
    hana.ask('meeting-state:chat-message', { message: { id: message, message }, delivery: {} })
  const stream = async (isLiveStreaming: boolean) => {
    hana.tell('meeting-state:livestream-update', { isLiveStreaming })
    await hana.next('meeting-state:livestream-changed')
  }
  await write('before')
  await stream(true)
  await write('welcome')

  const viewerSessionId = 'vera-watches'
  const link = { viewerSessionId, name: 'Vera', webinarId }
  const { admissionToken } = (await platform.call('POST', '/api/webinar-viewer/demo/admit', { body: link }))
    .body
  // Vera's participant id is her viewer session id, and her door requests carry the admission
  // token. That ties the media line she opens below to the admission she was given.
  const vera = page('Vera', {
    participantId: viewerSessionId,
    door: { viewerAdmissionToken: admissionToken, role: 'audience' },
  })
  // Vera connects and then joins as a viewer, whereas Bea below enters the room like a
  // participant. The rules have to hold on both paths.
  await vera.connect()
  await vera.ask('meeting-state:viewer-join', { viewerSessionId, admissionToken })
  const { messages } = await vera.next('meeting-state:chat-history-sync')
  // The history holds exactly one message. 'before' was written ahead of the first broadcast and
  // is held back even from a viewer who arrives while the stream is on air.
  expect(messages).toMatchObject([{ message: 'welcome' }])
  const ear = new TestLine(platform.origin)
  await ear.join((await vera.askDoor()).body, { role: 'audience' })
  // By the room's plain link, somebody watches from within.
  const bea = await page('Bea').enter()
  const earOfBea = new TestLine(platform.origin)
  await earOfBea.join((await bea.askDoor()).body)
  // Gives one answer per listener, Vera first and Bea second, so `[false, true]` would mean that
  // Bea alone hears the host.
  const whoHears = () => Promise.all([ear, earOfBea].map((one) => one.overhears(voice)))
  expect(await whoHears()).toEqual([true, true])
  await hana.ask('translation:set-host-policy', { enabled: true, allowAudio: true, allowCaptions: true })
  await hana.ask('translation:set-my-language', { language: 'en' })
  await bea.ask('translation:set-my-language', { language: 'es' })
  await hana.ask('translation:publication', { published: true })
  // Translated audio is a further way to hear the hosts. With the host speaking 'en' and Bea
  // listening in 'es', one track is expected on air, and it has to vanish during the pause.
  const countTranslations = async () => (await hana.ask('translation:get-state')).tracks.length
  expect(await countTranslations()).toBe(1)

  await stream(false)
  await write('off air')
  // Sound and translation must both stop with the stream. Line 'off air' is written inside this
  // pause, so that it can be searched for afterwards.
  expect([await whoHears(), await countTranslations()]).toEqual([[false, false], 0])
  await stream(true)
  expect([await whoHears(), await countTranslations()]).toEqual([[true, true], 1])
  await write('back')
  // Had 'off air' been passed on to either of them, it would have come ahead of 'back', and this
  // check would find the wrong text.
  for (const watching of [vera, bea]) {
    const heard = await watching.next('meeting-state:chat-message-broadcast')
    expect(heard.message.message).toBe('back')
  }
  // Bea does not read it later either, when her page is reloaded or she is on stage.
  expect(JSON.stringify(await bea.snapshot())).not.toContain('off air')
  // Becoming a presenter widens what Bea may do, but it must not open the part of the chat that
  // was written while she was kept out.
  await hana.ask('meeting-state:role-assign', { participantId: bea.participantId, role: 'presenter' })
  expect(JSON.stringify(await bea.snapshot())).not.toContain('off air')
  // Joining again makes the server send the history anew. The filter must therefore remember the
  // pause even though the stream is back on air.
  await vera.ask('meeting-state:viewer-join', { viewerSessionId, admissionToken })
  expect(JSON.stringify(await vera.next('meeting-state:chat-history-sync'))).not.toContain('off air')
  // The case opened these media sockets itself, beside the pages, and closes them at its end.
  for (const line of [voice, ear, earOfBea]) line.socket.disconnect()
})

it('shows the audience of a planned live stream nothing of its stage while it is off air, and then all of it', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  const plan = { title: 'Opening', room_id: 'demo', session_type: 'live_stream', scheduled_start: new Date() }
  const { id: webinarId } = (
    await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })
  ).body
  const hana = await host({ join: { scheduledMeetingId: webinarId, sessionType: 'livestream' } }).enter()
  const stream = async (isLiveStreaming: boolean) => {
    hana.tell('meeting-state:livestream-update', { isLiveStreaming })
    await hana.next('meeting-state:livestream-changed')
  }
  // Puts one text on several surfaces at once: a poll, a drawn annotation, the scene's canvas and
  // the presented board. A single search for that text then covers them all.
  const ask = async (question: string) => {
    const element = { id: 'poll', type: 'poll', name: 'Poll', data: { question, options: ['a', 'b'] } }
    await hana.ask('meeting-state:element-add', { element, stageScope: '' })
    await hana.ask('meeting-state:annotation-start', { stroke: { id: question, text: question, points: [] } })
    const activeSceneCanvasItems = [{ id: 'title', type: 'text', text: question }]
    await hana.ask('meeting-state:scene-change', { activeSceneId: 'opening', activeSceneCanvasItems })
    await hana.ask('oxa:edit', { op: 'board_add', args: { text: question } })
    await hana.ask('oxa:edit', { op: 'present', args: { view: 'board' } })
  }
  // The assistant is invited before `ask` sends its first `oxa:edit`, which puts the text on the
  // board and presents it.
  await hana.ask('oxa:invite')
  // The contract is saved as an element of its own, because viewers read it over an HTTP route and
  // not just through the room's messages.
  const terms = { type: 'contract', name: 'Terms', data: { content: 'Terms', signatures: { enabled: true } } }
  const contract = (await platform.call('POST', '/api/entities/element', { token, body: terms })).body
  await stream(true)
  const viewerSessionId = 'vera-watches'
  const link = { viewerSessionId, name: 'Vera', webinarId }
  const { admissionToken } = (await platform.call('POST', '/api/webinar-viewer/demo/admit', { body: link }))
    .body
  const vera = await page('Vera').connect()
  // Kept as a function because the same join is tried three times with one token: on air, during
  // the pause and after it.
  const watch = () => vera.ask('meeting-state:viewer-join', { viewerSessionId, admissionToken })
  await watch()
  // Returns the contract's id when it may be read and the HTTP status otherwise, so one comparison
  // covers both outcomes: 403 during the pause, the id afterwards.
  const readContract = async () => {
    const query = new URLSearchParams({ viewerSessionId, viewerAdmissionToken: admissionToken })
    const { status, body } = await platform.call('GET', `/api/agora/meeting-state/demo/contracts?${query}`)
    return status === 200 ? body.contract.id : status
  }
  const bea = await page('Bea').enter()

  // Both watchers are in place before the pause begins, and everything is put on stage during it.
  // Whatever they receive of it now has come too early.
  await stream(false)
  await ask('Is this the plan?')
  await hana.ask('meeting-state:element-add', { element: contract, stageScope: '' })
  expect(await readContract()).toBe(403)
  // The admission token is the one that worked a moment ago. The refusal thus comes from the
  // pause, and Bea's request for the stage is turned down with a reason of its own.
  expect((await watch()).reason).toBe('door_changed')
  expect((await bea.ask('meeting-state:stage-sync')).reason).toBe('stage_closed')
  // A push to the Viewer would be late.
  await new Promise((resolve) => setTimeout(resolve, 300))
  // Two things are checked for each: asking for the presented view gives null, and nothing in all
  // the page has heard contains the question. Searching for 'plan?' with its question mark avoids
  // a match on a mere 'plan' elsewhere in the data.
  for (const watching of [vera, bea]) {
    const { presented } = await watching.ask('oxa:sync')
    expect(presented).toBeNull()
    expect(JSON.stringify(watching.everHeard)).not.toContain('plan?')
  }
  // Naming a different meeting must not get around the rule that holds for Bea's own room.
  const { ok } = await bea.ask('oxa:sync', { meetingId: 'another' })
  expect(ok, 'only the recorder may ask without a place').toBe(false)
  expect(JSON.stringify(await bea.snapshot())).not.toContain('plan?')
  await stream(true)
  // Vera is told of the start before she joins again. Her new join then has to carry the whole
  // stage, including what was added during the pause.
  await vera.next('meeting-state:started-at')
  expect(JSON.stringify((await watch()).viewerState)).toContain('plan?')
  expect(await readContract()).toBe(contract.id)
  // Bea does not have to join again. The room sends her a reset with the present state, since she
  // missed the single changes.
  expect(JSON.stringify(await bea.next('meeting-state:session-reset'))).toContain('plan?')
  for (const watching of [vera, bea])
    expect(JSON.stringify(await watching.next('oxa:present'))).toContain('plan?')
})

it('keeps a live stream on air when its host opens the link of another event, which then begins without its audience', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  // Saves an event of the given type and returns its id, so the case can hold several events in
  // the same room.
  const plan = async (session_type: string, requireRegistration = false): Promise<string> => {
    const body = {
      title: 'Opening',
      room_id: 'demo',
      session_type,
      requireRegistration,
      scheduled_start: new Date(),
    }
    return (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id
  }
  const [webinarId, meetingId] = [await plan('live_stream'), await plan('meeting')]
  const comeBy = (scheduledMeetingId: string) => host({ join: { scheduledMeetingId } }).enter()
  const stream = async (hana: TestPage, isLiveStreaming: boolean) => {
    hana.tell('meeting-state:livestream-update', { isLiveStreaming })
    await hana.next('meeting-state:livestream-changed')
  }
  const admit = async (viewerAdmissionToken = '', eventId = webinarId) => {
    const body = { viewerSessionId: 'vera-watches', name: 'Vera', webinarId: eventId, viewerAdmissionToken }
    return (await platform.call('POST', '/api/webinar-viewer/demo/admit', { body })).body
  }
  await stream(await comeBy(webinarId), true)
  const { admissionToken } = await admit()
  // Opening the meeting's link while the stream is on air must not replace the session. Vera's
  // token for the stream still gets 'live'.
  const again = await comeBy(meetingId)
  expect(await admit(admissionToken)).toMatchObject({ status: 'live' })

  // Off air, the same link now does switch to the meeting. The stream's token is then answered as
  // ended, while Gus is let in.
  await stream(again, false)
  await comeBy(meetingId)
  expect((await page('Gus').askDoor()).status, 'a guest of the meeting').toBe(200)
  expect(await admit(admissionToken)).toMatchObject({ code: 'WEBINAR_ENDED' })
  // Vera is admitted afresh for the meeting without her old token. She then leaves with the new
  // one, so she holds no seat when the next event opens.
  const seat = await admit('', meetingId)
  expect(seat).toMatchObject({ status: 'live' })
  const leaving = { viewerSessionId: 'vera-watches', viewerAdmissionToken: seat.admissionToken }
  await platform.call('POST', '/api/webinar-viewer/demo/leave', { body: leaving })

  const forRegistered = await plan('meeting', true)
  // Somebody is inside when the event with registration is opened. Vera, who has not registered,
  // is refused although she was admitted to the meeting before.
  await page('Ada', { token: await platform.signIn('ada@example.com') }).enter()
  await comeBy(forRegistered)
  expect(await admit('', forRegistered)).toMatchObject({ code: 'WEBINAR_REGISTRATION_REQUIRED' })
})

it('holds a webinar as one even in a room for meetings, and lets the guests of a call finish it', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  // The room is looked up in the records by its permalink because the update route takes the
  // record's id. Its type is set to 'Meeting' to contradict the event's type.
  const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  await platform.call('POST', `/api/rooms/${roomId}`, { token, body: { roomType: 'Meeting' } })
  const plan = { title: 'Show', room_id: 'demo', session_type: 'webinar', scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  const webinar = { scheduledMeetingId: id }
  // `typeof first` is used as a type only, so it may refer to a constant that is declared further
  // down.
  const typeOf = async (hana: typeof first) => (await hana.snapshot()).body.snapshot.sessionType

  const first = await host({ join: webinar }).enter()
  expect(await typeOf(first)).toBe('webinar')
  await first.ask('meeting-state:end')
  // The host is in the room already, and opens the webinar's link there.
  await host().enter()
  // The running session is a plain one with nobody but the host in it, so opening the webinar's
  // link turns it into the webinar.
  const second = await host({ join: webinar }).enter()
  expect(await typeOf(second)).toBe('webinar')
  await second.ask('meeting-state:end')

  await host().enter()
  const gus = await page('Gus').enter()
  // With Gus inside, the same step leaves the call as it is. He would otherwise find himself in
  // the audience in the middle of a conversation.
  const third = await host({ join: webinar }).enter()
  expect(await typeOf(third)).toBe('meeting')
  await gus.ask('meeting-state:leave', { leftOnPurpose: true })
  // Gus has left on purpose, so no guest holds the call any longer, and the link takes effect
  // again.
  const fourth = await host({ join: webinar }).enter()
  expect(await typeOf(fourth)).toBe('webinar')
})

it('makes the audience of the next webinar wait while a colleague stays who was in the last one', async () => {
  const { platform, host, page } = test
  const [token, ada] = [await platform.signIn(), await platform.signIn('ada@example.com')]
  // Plans a webinar and has the host open it under its title. The title returns below as
  // `sessionName`, which shows which of the two shows the room is holding.
  const open = async (title: string) => {
    const body = { title, room_id: 'demo', session_type: 'webinar', scheduled_start: new Date() }
    const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    await host({ join: { scheduledMeetingId: id, sessionName: title } }).enter()
    return id
  }
  await open('First show')
  const colleague = await page('Ada', { token: ada }).enter()
  await colleague.ask('meeting-state:session-update', { webinarStarted: true })
  // This ends the first webinar for its audience, but the colleague's page neither leaves nor
  // enters again before the second one opens.
  await platform.call('POST', '/api/agora/force-end-meeting/demo', { token, body: { webinarEnd: true } })

  const id = await open('Second show')
  // The first show had been started. That start must not carry over, or viewers of the second
  // would be let in ahead of time.
  expect(await seenFromOutside(id)).toMatchObject({ viewers: ['waiting', 'waiting'], leadsTo: id })
  // The colleague's page must see the new session too, with no end time left from the first.
  expect((await colleague.snapshot()).body.snapshot).toMatchObject({
    sessionName: 'Second show',
    webinarEndedAt: null,
  })
})

it('makes a guest who was in a call before wait for the start of the webinar', async () => {
  const { platform, host, page, moveClock } = test
  const token = await platform.signIn()
  const plan = { title: 'Show', room_id: 'demo', session_type: 'webinar', scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  const hana = await host().enter()
  const gus = await page('Gus').enter()
  await gus.closeTab()
  // The loss of the connection has to be known before the clock jumps, so that the forty seconds
  // count as his absence. The next message then confirms that the room has given him up.
  await hana.next('meeting-state:participant-connection')
  await moveClock(40_000)
  await hana.next('meeting-state:participant-left')
  await host({ join: { scheduledMeetingId: id } }).enter()
  // Gus asks as somebody entering anew. His earlier place in the call must not count as an
  // invitation to the webinar that replaced it.
  const again = await gus.askDoor({ freshRoomEntry: true })
  expect(again.body).toMatchObject({ code: 'WEBINAR_BROADCAST_NOT_LIVE' })
})

it('makes a guest who was let into a call before but has not come wait for the start of the webinar, too', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  const plan = { title: 'Show', room_id: 'demo', session_type: 'webinar', scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  const hana = await host().enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  hana.tell('host-join', { hostId: hana.participantId, authToken: hana.settings.token })
  // The two guests stop at different points: both are admitted from the waiting room, but Nia
  // alone goes on to ask the door before the session changes.
  const [gus, nia] = [page('Gus'), page('Nia')]
  for (const guest of [gus, nia]) {
    const { participantId: odId, name: odName } = await guest.connect()
    guest.tell('join-waiting-room', { odId, odName })
    await guest.next('waiting-room-join-complete')
    expect(await hana.ask('admit-participant', { odId })).toMatchObject({ ok: true })
  }
  expect((await nia.askDoor()).status).toBe(200)
  await host({ join: { scheduledMeetingId: id } }).enter()
  // Nia's 200 belonged to the call. Once the webinar is open, joining on that answer fails, and
  // both guests are sent to wait when they ask again.
  expect(await nia.join()).toBe('door_changed')
  for (const guest of [gus, nia])
    expect((await guest.askDoor({ freshRoomEntry: true })).body.code).toBe('WEBINAR_BROADCAST_NOT_LIVE')
})

it('holds a planned meeting as one even in a room for webinars', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  const plan = { title: 'Kick-off', room_id: 'show', session_type: 'meeting', scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  // Mirrors the webinar held in a room for meetings: the event's type decides, here in the room
  // 'show', and the guest gets in at once without any start.
  await host({ room: 'show', join: { scheduledMeetingId: id } }).enter()
  const gus = await page('Gus', { room: 'show' }).enter()
  expect((await gus.snapshot()).body.snapshot).toMatchObject({ sessionType: 'meeting' })
})
