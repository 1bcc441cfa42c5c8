import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { screenShareUidFor } from '@protocol/mediaUids'
import { shareIdOf } from '@/realtime/room/records/stage/screenShare'
import { startLiveTest } from '../live/startLiveTest'
import type { PageSettings, TestPage } from '../live/TestPage'
import { PASSWORD } from '../startTestPlatform'
import { ROOMS } from '../workspace/rooms/roomRecord'

const test = startLiveTest()

it('gives a breakout room’s token to its members only, and not after a ban', async () => {
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  const outsider = await test.page('Mallory').enter()
  const plan = { name: 'One', participants: [{ odId: String(gus.uid), odName: 'Gus' }] }
  const { rooms } = await hana.ask('breakout:add-rooms', { rooms: [plan] })
  await hana.ask('breakout:open-rooms')
  const enter = async ({ grant }: TestPage) => {
    const body = {
      channelName: `demo-breakout-${rooms[0].roomId}`,
      parentChannelName: 'demo',
      parentAdmissionGrant: grant,
    }
    return (await test.platform.call('POST', '/api/agora/rtc-token', { body })).status
  }
  expect([await enter(gus), await enter(outsider)]).toEqual([200, 403])
  await hana.ask('meeting-state:ban', { participantId: gus.participantId })
  expect(await enter(gus)).toBe(403)
})

it('lets one person in by one admission', async () => {
  const room = 'lobby'
  const hana = await test.host({ room }).enter()
  const door = { email: 'gus@example.com', registrationDevice: 'browser-of-gus' }
  const waiting = await test.page('Gus', { room }).connect()
  const wait = async () => {
    waiting.tell('join-waiting-room', { odId: door.email, ...door })
    await waiting.next('waiting-room-join-complete')
  }
  await wait()
  hana.tell('host-join', { authToken: hana.settings.token })
  const admit = async () => {
    const { waitingList } = await hana.ask('get-waiting-list')
    await hana.ask('admit-participant', { odId: waitingList[0].odId })
  }
  await admit()

  const statusOf = async (settings: object) =>
    (await test.page('Guest', { room, ...settings }).askDoor()).status
  expect(await statusOf({ participantId: door.email })).toBe(403)
  const first = test.page('Gus', { room, door })
  expect((await first.askDoor()).status).toBe(200)
  expect([await statusOf({ door }), await statusOf({ door, participantId: door.email })]).toEqual([403, 403])

  // For one participant id, only the latest media uid is valid.
  expect(await statusOf({ door: { ...door, uid: 4711 }, participantId: first.participantId })).toBe(200)
  const renewed = await test.platform.call('POST', '/api/agora/rtc-token/renew', {
    body: { admissionGrant: first.grant },
  })
  expect(renewed.status).toBe(403)

  // A person who lost the page on the way in can be admitted again.
  await wait()
  await admit()
  await test.page('Gus', { room, door }).enter()
})

it('treats nobody as a guest because another host knows their browser from a registration', async () => {
  const registrationDevice = 'browser-of-ann'
  const mallory = await test.platform.signIn('other@example.com')
  const call = (path: string, body?: object, token?: string) =>
    test.platform.call(body ? 'POST' : 'GET', `/api${path}`, { body, token })
  const scheduled_start = new Date(Date.now() + 86_400_000).toISOString()
  const plan = { title: 'Free class', session_type: 'webinar', status: 'scheduled', scheduled_start }
  const { id: meetingId } = (await call('/entities/scheduled-meeting', plan, mallory)).body
  const person = { email: 'ann@example.com', firstName: 'Ann', lastName: 'Lee', registrationDevice }
  expect((await call('/auth/pre-register', { meetingId, ...person })).status).toBe(200)
  const [{ device }] = (await call('/entities/webinar-registration', undefined, mallory)).body

  const hana = await test.host().enter()
  const readsPrivateWords = async (settings: PageSettings) => {
    const page = await test.page('Ann Lee', settings).enter()
    return JSON.stringify((await page.snapshot()).body.snapshot.chatMessages).includes('4711')
  }
  const ann = await test.page('Ann Lee', { door: { registrationDevice } }).enter()
  const message = { id: 'code', message: 'Your code is 4711', recipientId: ann.participantId }
  await hana.ask('meeting-state:chat-message', { message })
  expect(await readsPrivateWords({ participantId: device })).toBe(false)
  expect(await readsPrivateWords({ door: { registrationDevice } })).toBe(true)
})

it('allows ten guesses of a room’s password, however they name the room, and never shows its hash', async () => {
  const guess = (name: string, password: string) =>
    test.platform.call('POST', '/api/element/verify-room-password', { body: { name, password } })
  const { accessToken } = (await guess('secret', 'open sesame')).body
  expect(Buffer.from(accessToken.split('.')[0], 'base64url').toString()).not.toContain('scrypt')
  const answers = await Promise.all(
    Array.from({ length: 40 }, (_, index) => guess(`secret${' '.repeat(index)}`, `guess ${index}`)),
  )
  expect(answers.filter(({ status }) => status === 200)).toHaveLength(10)
})

it('shows visitors the named settings of a room and nothing else', async () => {
  const rooms = test.platform.records.of(ROOMS)
  const settings = {
    waitingRoomTitle: 'Soon',
    streamKey: 'for-hosts',
    settings: { exit_url: '/bye', pin: 'for-hosts' },
  }
  rooms.update(rooms.find({ roomPermalink: 'demo' })!.id, settings as object)
  const { body } = await test.platform.call('GET', '/api/element/meeting-by-name?name=demo')
  expect(body.meeting).toMatchObject({ name: 'demo', waitingRoomTitle: 'Soon', exitUrl: '/bye' })
  expect(JSON.stringify(body)).not.toContain('for-hosts')
})

it('shows the others a guest who is back after a lost connection, even if their page calls it a move', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  gus.cut()
  await hana.next('meeting-state:participant-connection')
  await gus.connect()
  expect(await gus.join({ retainRoomState: true })).toBe('in')
  expect(await hana.next('meeting-state:participant-joined')).toMatchObject({ connectionState: 'connected' })
})

it('shows the others a guest who takes another media uid or name and calls that a move', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  gus.uid = 123_456_789
  await gus.askDoor()
  expect(await gus.join({ retainRoomState: true })).toBe('in')
  await hana.next('meeting-state:participant-left')
  expect(await hana.next('meeting-state:participant-joined')).toMatchObject({ agoraUid: '123456789' })
  await gus.join({ retainRoomState: true, participantName: 'Gus Gerber' })
  expect(await hana.next('meeting-state:participant-joined')).toMatchObject({ name: 'Gus Gerber' })
})

it('keeps nobody out of a locked room because a guest who was put out had watched under their id', async () => {
  const hana = await test.host().enter()
  const ann = await test.page('Ann', { door: { registrationDevice: 'hers' } }).enter()
  const own = { registrationDevice: 'his' }
  const gus = await test.page('Gus', { door: own }).enter()
  const body = { viewerSessionId: ann.participantId, name: 'Gus', ...own }
  expect((await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body })).status).toBe(200)
  await hana.ask('meeting-state:kick', { participantId: gus.participantId })
  await hana.ask('meeting-state:host-controls-update', { controls: { meetingLocked: true } })
  expect((await ann.askDoor()).status).toBe(200)
})

it('hides a drawing from a guest who names another share, and stores only the known fields of a stroke', async () => {
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  await hana.ask('meeting-state:host-controls-update', { controls: { allowGuestAnnotate: true } })
  const draw = (page: TestPage, id: string, shareId: string) =>
    page.ask('meeting-state:annotation-start', {
      shareId,
      stroke: { id, tool: 'pen', extra: [[1]], points: [{ x: 0, y: 1 }] },
    })
  const strokes = async () => (await hana.snapshot()).body.snapshot.annotation.strokes
  await draw(hana, 'first', 'slides')
  expect(await draw(gus, 'wipe', 'other')).toMatchObject({ reason: 'not_allowed' })
  await test.platform.restart({ port: 0 })
  expect(await strokes()).toEqual([
    { id: 'first', participantId: hana.participantId, tool: 'pen', points: [{ x: 0, y: 1 }] },
  ])
})

it('lets no guest block the drawings on a shared screen by drawing first on an invented share', async () => {
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  const mallory = await test.page('Mallory').enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { allowGuestAnnotate: true } })
  const { reservationId } = await hana.ask('meeting-state:screen-share-start')
  const claim = { reservationId, screenShareAgoraUid: String(screenShareUidFor(hana.uid)) }
  const { screenShare } = await hana.ask('meeting-state:screen-share-start', claim)
  const draw = (page: TestPage, shareId: string | null) =>
    page.ask('meeting-state:annotation-start', { shareId, stroke: { id: page.name, points: [] } })
  expect(await draw(mallory, 'made-up')).toMatchObject({ reason: 'not_allowed' })
  expect(await draw(gus, shareIdOf(screenShare))).toMatchObject({ allowed: true })
})

it('tells a thief who has held a meeting as the host’s page nothing of the next one after a new password', async () => {
  const hana = await test.host().enter()
  const { settings, participantId } = hana
  await hana.ask('meeting-state:end')
  const token = await test.platform.signIn()
  const door = (await test.page('Hana', { token, participantId }).askDoor()).body
  // Joins without the sign-in, so the connection doesn't end together with that.
  const thief = await test.page('Hana', { participantId, grant: door.admissionGrant }).connect()
  expect(await thief.join({ authToken: token, agoraUid: door.uid })).toBe('in')
  await thief.ask('meeting-state:end')
  const passwords = { oldPassword: PASSWORD, newPassword: 'another horse battery 9' }
  const changed = await test.platform.call('POST', '/api/auth/change-password', {
    token: settings.token,
    body: passwords,
  })
  expect(changed.status).toBe(200)
  thief.heard = []

  await test.host({ participantId, token: changed.body.token }).enter()
  const gus = await test.page('Gus').enter()
  expect(await gus.ask('meeting-state:hand-raise')).toMatchObject({ ok: true })
  await thief.all('')
  expect(thief.heard.map(({ event }) => event)).toEqual(['halvo:pong'])
})

it('shows nobody in a webinar’s audience who else has signed the contract on stage, also in the Studio', async () => {
  const { platform } = test
  const token = await platform.signIn()
  const ask = async (path: string, body: object) =>
    (await platform.call('POST', `/api/entities/${path}`, { token, body })).body
  const plan = { title: 'Show', session_type: 'webinar', scheduled_start: new Date().toISOString() }
  const { id: scheduledMeetingId, roomId: room } = await ask('scheduled-meeting', plan)
  const data = { content: 'Terms', signatures: { enabled: true } }
  const { id, ...contract } = await ask('element', { type: 'contract', name: 'Terms', data })
  const hana = await test.host({ room, join: { scheduledMeetingId } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const [gus, stranger] = [await test.page('Gus', { room }).enter(), await test.page('Ada', { room }).enter()]
  const shown = { id, type: 'contract', name: 'Terms', data: contract.data }
  await hana.ask('meeting-state:element-add', { element: shown, stageScope: '' })

  const { elements } = await gus.ask('meeting-state:stage-sync')
  const { _documentDigest: document_digest } = elements[0].data
  const signature = {
    party: 'participant',
    signature_type: 'typed',
    signature_data: 'Gustav',
    document_digest,
  }
  expect(await gus.ask('meeting-state:contract-signature', { contractId: id, signature })).toMatchObject({
    ok: true,
  })
  const late = await test.page('Eve', { room }).enter()
  const readBy = async (page: TestPage) =>
    JSON.stringify([
      await page.all('meeting-state:element-runtime-changed'),
      await page.all('meeting-state:active-elements-sync'),
      await page.ask('meeting-state:stage-sync'),
      (await page.snapshot()).body.snapshot.activeElements,
    ])
  expect(await readBy(gus), 'the signer').toContain('Gustav')
  expect(await readBy(hana), 'the host').toContain('Gustav')
  for (const page of [stranger, late]) {
    expect(await readBy(page)).toContain('"status":"signed"')
    expect(await readBy(page)).not.toMatch(/Gus/)
  }
})

it('shows nobody in a webinar’s audience who is asked to sign a contract', async () => {
  const { platform } = test
  const token = await platform.signIn()
  const ask = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token, body })).body
  const plan = { title: 'Show', session_type: 'webinar', scheduled_start: new Date().toISOString() }
  const { id: scheduledMeetingId, roomId: room } = await ask('POST', '/entities/scheduled-meeting', plan)
  const [{ elements }] = await ask('GET', '/element/shared-bundles')
  const sourceElementId = elements.find(({ type }: { type: string }) => type === 'contract').id
  const copy = { sourceElementId, roomId: room, stage: '', label: 'Today' }
  const { element } = await ask('POST', '/element/shared-contract-copy', copy)
  const hana = await test.host({ room, join: { scheduledMeetingId } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const enter = (name: string) => test.page(name, { room, participantId: `guest-${randomUUID()}` }).enter()
  const [gus, stranger] = [await enter('Gustav'), await enter('Ada')]
  const { id: contractId, name, data } = element
  const shown = { id: contractId, type: 'contract', name, data }
  await hana.ask('meeting-state:element-add', { element: shown, stageScope: '' })
  const sendTo = ({ participantId: recipientParticipantId }: TestPage) =>
    hana.ask('meeting-state:contract-update', { contractId, send: true, recipientParticipantId })
  await sendTo(gus)

  const readBy = async (page: TestPage) => {
    const changes = await page.all('meeting-state:element-runtime-changed')
    return JSON.stringify([changes.at(-1), (await page.ask('meeting-state:stage-sync')).elements])
  }
  expect(await readBy(gus)).toContain('"sent_to_name":"Gustav"')
  expect(await readBy(stranger)).not.toMatch(new RegExp(`Gustav|${gus.participantId}`))
  // The page of the one before no longer takes the contract for its own.
  await sendTo(stranger)
  expect(await readBy(gus)).toContain('"sent_to_participant_id":null')
})

it('shows strangers no meeting for invited people because a landing page names its room', async () => {
  const { platform } = test
  const token = await platform.signIn()
  const ask = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token, body })).body
  const { id: roomId } = await ask('POST', '/entities/event-folder', { name: 'Calls' })
  const page = { status: 'published', title: 'Book a call', linked_meeting_id: roomId }
  const { id: pageId } = await ask('POST', '/entities/event', page)
  const scheduled_start = new Date(Date.now() + 3_600_000).toISOString()
  const plan = { title: 'Talk with Pia', session_type: 'meeting', room_id: roomId, scheduled_start }
  const { id: meetingId } = await ask('POST', '/entities/scheduled-meeting', plan)

  const read = async (id: string) =>
    JSON.stringify((await platform.call('GET', `/api/auth/webinar/${id}/public`)).body)
  expect(await read(pageId)).toContain('Book a call')
  expect(await read(pageId)).not.toMatch(new RegExp(`${meetingId}|${scheduled_start}`))
  expect(await read(meetingId)).not.toContain('Pia')
  const body = { meetingId, email: 'mal@example.com', firstName: 'Mal' }
  expect((await platform.call('POST', '/api/auth/pre-register', { body })).status).toBe(404)
})

it('records no meeting for a colleague who is not in it', async () => {
  const hana = await test.host().enter()
  await test.page('Gus').enter()
  const token = await test.platform.signIn('ada@example.com')
  const body = { meetingId: hana.room }
  // Its hosts may have paused a recording, to talk among themselves.
  for (const action of ['start', 'resume'])
    expect((await test.platform.call('POST', `/api/recording/${action}`, { token, body })).status).toBe(409)
  expect(await hana.all('meeting-state:recording-changed')).toEqual([])
})
