import { Socket as PlatformSocket } from 'socket.io'
import { io, type Socket } from 'socket.io-client'
import { expect, it, vi } from 'vitest'
import { MEDIA_NAMESPACE } from '@protocol/mediaSignaling'
import { startLiveTest } from '../live/startLiveTest'
import type { TestPage } from '../live/TestPage'
import { filledWith, JUNK_VALUES, nestedText, protocolEvents } from './junk'

const test = startLiveTest()
const EVENTS = protocolEvents()
const SECRET = 'said-inside-the-room'

type ProtocolEvent = (typeof EVENTS)[number]

/** Sends junk in place of the payload, of all its fields, and of each field, alone and among plausible ones. */
async function sendJunk(socket: Socket, { name, fields }: ProtocolEvent, room: string, plausible: string) {
  const heard: unknown[] = []
  socket.onAny((...notice) => heard.push(notice))
  const strange = JUNK_VALUES.at(-1)
  const payloads = [
    ...JUNK_VALUES,
    ...[...JUNK_VALUES, plausible].map((value) => ({ ...filledWith(fields, value), meetingId: room })),
    ...fields.map((field) => ({
      ...filledWith(fields, plausible),
      meetingId: room,
      stageScope: '',
      [field]: strange,
    })),
    ...fields.map((field) => ({ meetingId: room, [field]: strange })),
  ]
  socket.emit(name)
  for (const payload of payloads) socket.emit(name, payload, (answer: unknown) => heard.push(answer))
  const namespace = String(Reflect.get(socket, 'nsp'))
  const deep = JSON.stringify(filledWith(fields.slice(0, 4), 0)).replaceAll(':0', `:${nestedText(10_000)}`)
  socket.io.engine.write(`2${namespace},[${JSON.stringify(name)},${deep}]`)
  // Events are handled in order, and one that is too large is always answered.
  await socket
    .timeout(5_000)
    .emitWithAck('last', 'x'.repeat(40_000))
    .catch(() => {})
  socket.offAny()
  return JSON.stringify(heard)
}

/** Runs `attack` for each event, and says which ones made the platform fail or did what `attack` reports. */
async function tryEveryEvent(attack: (event: ProtocolEvent) => Promise<string | false | undefined>) {
  const failures = vi.spyOn(console, 'error').mockImplementation(() => {})
  const faults: string[] = []
  for (const event of EVENTS) {
    const fault = await attack(event)
    if (fault) faults.push(`"${event.name}" ${fault}`)
    const [, error] = failures.mock.calls[0] ?? []
    if (error) faults.push(`"${event.name}" fails on junk: ${String(error.stack).split('\n', 3).join(' ')}`)
    failures.mockClear()
  }
  expect(faults, `\n${faults.join('\n')}\n`).toEqual([])
}

async function openRoom(): Promise<TestPage> {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:chat-message', { message: { id: 'm1', message: SECRET } })
  await hana.ask('meeting-state:element-add', { element: { id: 'm1', type: 'cta', data: {} } })
  return hana
}

const readRoom = async (page: TestPage) => (await page.snapshot()).body.snapshot

it('finds the events of room, waiting room and media network in the protocol', () => {
  const fieldsOf = (wanted: string) => EVENTS.find(({ name }) => name === wanted)?.fields
  expect(fieldsOf('meeting-state:join')).toContain('joinAttemptId')
  expect(fieldsOf('admit-participant')).toContain('odId')
  expect(fieldsOf('renew-token')).toContain('token')
})

it('finds every event that the platform listens to', async () => {
  const listening = vi.spyOn(PlatformSocket.prototype, 'on')
  await test.host().enter()
  const served = listening.mock.calls.map(([name]) => String(name))
  listening.mockRestore()
  const known = ['error', 'disconnect', ...EVENTS.map(({ name }) => name)]
  expect(served).toContain('session-recap:watch')
  expect(served.filter((name) => !known.includes(name))).toEqual([])
})

it('no event shows or changes anything of a room for people outside it', { timeout: 120_000 }, async () => {
  const hana = await openRoom()
  const token = await test.platform.signIn('other@example.com')
  await tryEveryEvent(async (event) => {
    const before = JSON.stringify(await readRoom(hana))
    const outsiders = [{ path: '' }, { path: '', auth: { token } }, { path: MEDIA_NAMESPACE }].map(
      ({ path, auth }) =>
        io(test.platform.origin + path, {
          auth,
          forceNew: true,
          reconnection: false,
          transports: ['websocket'],
        }),
    )
    await Promise.all(outsiders.map((socket) => new Promise<void>((done) => socket.once('connect', done))))
    const heard = await Promise.all(
      outsiders.map((socket) => sendJunk(socket, event, 'demo', hana.participantId)),
    )
    for (const socket of outsiders) socket.disconnect()
    if (heard.join().includes(SECRET)) return 'shows the chat to an outsider'
    return JSON.stringify(await readRoom(hana)) !== before && 'lets an outsider change the room'
  })
})

it('no event of a guest fails on junk or does what only hosts may do', { timeout: 120_000 }, async () => {
  const hana = await openRoom()
  const readHostsPart = async () => {
    const { hostId, cohostIds, hostControls, sessionId, sessionName, bannedParticipants, chatMessages } =
      await readRoom(hana)
    return JSON.stringify([
      hostId,
      cohostIds,
      hostControls,
      sessionId,
      sessionName,
      bannedParticipants,
      chatMessages[0].message,
    ])
  }
  await tryEveryEvent(async (event) => {
    const before = await readHostsPart()
    const gus = await test.page('Gus').enter()
    await sendJunk(gus.socket, event, 'demo', 'm1')
    await sendJunk(gus.socket, event, 'demo', hana.participantId)
    await gus.ask('meeting-state:leave')
    gus.close()
    return (await readHostsPart()) !== before && 'lets a guest do what only hosts may'
  })
})

it('no event of a host fails on junk', { timeout: 120_000 }, async () => {
  await tryEveryEvent(async (event) => {
    const hana = await openRoom()
    hana.tell('host-join', { authToken: hana.settings.token })
    await sendJunk(hana.socket, event, 'demo', 'm1')
    const { status } = await hana.snapshot()
    await hana.ask('meeting-state:end')
    hana.close()
    return status === 500 && 'leaves a room that cannot be read'
  })
})
