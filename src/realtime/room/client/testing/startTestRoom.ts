/* oxlint-disable no-restricted-imports -- tests run in Node, with the real room server */
import { setMaxListeners } from 'node:events'
import { io } from 'socket.io-client'
import { afterAll, afterEach, beforeAll, beforeEach, vi } from 'vitest'
import { personUidFor } from '@protocol/mediaUids'
import { startTestPlatform, type TestPlatform } from '../../../../../local-platform/startTestPlatform'
import { getRegistrationDeviceId } from '../../credentials/registration/registrationDevice'
import type { SocketConnection } from '../../socket/HandoffSocket'
import { socketHandshakeOptions } from '../../socket/handshake'
import { createMeetingStateSource, type MeetingStateValue } from '../MeetingStateValue'
import { RoomClient } from '../RoomClient'
import type { RoomInputs } from '../RoomInputs'

const PATIENCE_MS = 25_000

type ReachablePlatform = Pick<TestPlatform, 'origin' | 'call'>

interface PersonSettings extends Partial<RoomInputs> {
  room?: string
  token?: string
  /** Gives the person a browser of their own. Otherwise people share one, and its limits. */
  device?: string
  /** Every packet comes twice, in both directions. */
  isDoubled?: boolean
}

/** The parts of a connection through which all packets pass. */
interface Wire {
  packet: (packet: { type: number }) => void
  onevent: (packet: unknown) => void
}

const EVENT_PACKET = 2

function doublePackets(connection: SocketConnection): SocketConnection {
  const wire = connection as unknown as Wire
  const [send, receive] = [wire.packet.bind(wire), wire.onevent.bind(wire)]
  wire.packet = (packet) => {
    send(structuredClone(packet))
    if (packet.type === EVENT_PACKET) send(packet)
  }
  wire.onevent = (packet) => {
    receive(structuredClone(packet))
    receive(packet)
  }
  return connection
}

let count = 0

/** A person in a room, with a page of their own. The members are what people can do and see. */
export class TestPerson {
  readonly name: string
  readonly participantId: string
  readonly client: RoomClient
  grant: string | null = null
  /** How often this page asked the door, and joined. */
  readonly sent = { doors: 0, joins: 0 }
  readonly #platform: () => ReachablePlatform
  readonly #settings: PersonSettings
  readonly #room: string
  readonly #source
  #letGo = () => {}

  constructor(platform: () => ReachablePlatform, name: string, settings: PersonSettings) {
    count += 1
    const { room = 'demo', token = null, isDoubled, device: _, ...inputs } = settings
    this.#platform = platform
    this.name = name
    this.#settings = settings
    this.#room = room
    this.participantId = inputs.participantId ?? `${name}-${count}`
    this.client = new RoomClient(
      {
        meetingId: room,
        participantId: this.participantId,
        agoraUid: personUidFor(this.participantId),
        participantName: name,
        isHost: !!token,
        ...inputs,
      },
      {
        open: (authSource) => {
          const options = { ...socketHandshakeOptions(authSource), autoConnect: false, forceNew: true }
          // Shorter pauses between attempts keep the tests fast.
          const hasty = { ...options, reconnectionDelay: 100, reconnectionDelayMax: 400 }
          const connection = io(platform().origin, hasty) as SocketConnection
          connection.onAnyOutgoing((event) => {
            if (event === 'meeting-state:join') this.sent.joins += 1
          })
          return isDoubled ? doublePackets(connection) : connection
        },
        getAuthToken: () => token,
        getGrant: () => this.grant,
        askDoor: () => void this.askDoor(),
        readSnapshot: () => this.#readSnapshot(),
      },
    )
    this.#source = createMeetingStateSource(this.client)
  }

  get sees(): MeetingStateValue {
    return this.#source.get()
  }

  async askDoor(): Promise<void> {
    this.sent.doors += 1
    const { participantId, agoraUid } = this.client.inputs
    const answer = await this.#platform().call('POST', '/api/agora/rtc-token', {
      token: this.#settings.token,
      body: {
        channelName: this.#room,
        uid: agoraUid,
        participantId,
        admissionGrant: this.grant ?? undefined,
        registrationDevice: this.#settings.device ?? getRegistrationDeviceId(),
      },
    })
    if (answer.body.admissionGrant) this.grant = answer.body.admissionGrant
    // The page has lost its place in the room, so it asks again without the old grant.
    else if (answer.body.code === 'ADMISSION_GRANT_REQUIRED') {
      this.grant = null
      await this.askDoor()
    }
  }

  async opensPage(): Promise<this> {
    this.#letGo = this.client.hold()
    await Promise.resolve()
    return this
  }

  async enters(): Promise<this> {
    await this.askDoor()
    await this.opensPage()
    await this.until(
      'to be in the room',
      ({ isRoomJoinConfirmed, liveSessionId }) => isRoomJoinConfirmed && !!liveSessionId,
    )
    return this
  }

  says(message: string): string {
    const id = `${this.name}: ${message}`
    const { emitChatMessage } = this.client.actions
    emitChatMessage({ id, userId: this.participantId, userName: this.name, channel: 'Everyone', message })
    return id
  }

  leaves(): void {
    this.client.actions.beginDeliberateLeave()
    this.#letGo()
    this.#letGo = () => {}
  }

  /** The page is closed, or its computer goes off. */
  vanishes(): void {
    this.client.socket.disconnect()
    this.#letGo = () => {}
  }

  readChat = (): string[] => this.sees.chatHistory.map(({ id }) => id)

  /** Whom this person sees, by name; somebody seen twice stands there twice. */
  readPeople = (): string[] =>
    Object.values(this.sees.snapshot?.participants ?? {})
      .map(({ name }) => name)
      .toSorted()

  async until(what: string, isSo: (value: MeetingStateValue) => boolean): Promise<void> {
    await vi.waitFor(
      () => {
        if (!isSo(this.sees)) throw new Error(`${this.name} waits for ${what}: ${this.#describe()}`)
      },
      { timeout: PATIENCE_MS, interval: 20 },
    )
  }

  #describe(): string {
    const { link, admissionBlockedReason, forceDisconnectDetails } = this.client.store.get()
    const { hostControls, activeElements, raisedHands, snapshot, chatHistory } = this.sees
    return JSON.stringify({
      link,
      admissionBlockedReason,
      forceDisconnectDetails,
      joins: this.sent.joins,
      people: Object.values(snapshot?.participants ?? {}).map(
        ({ name, micMuted, connectionState }) => `${name} ${connectionState}${micMuted ? ' muted' : ''}`,
      ),
      chat: chatHistory.map(({ id, serverTs, _delivery }) => `${id} ${serverTs ? 'arrived' : _delivery}`),
      hands: raisedHands.length,
      elements: activeElements.map(({ id }) => id),
      hostControls,
    })
  }

  async #readSnapshot(): Promise<unknown> {
    const { status, body } = await this.#platform().call(
      'GET',
      `/api/agora/meeting-state/${this.#room}?participantId=${this.participantId}`,
      { token: this.#settings.token, headers: this.grant ? { 'X-Halvo-Admission': this.grant } : {} },
    )
    if (status !== 200) throw Object.assign(new Error(`Snapshot refused: ${status}`), { status })
    return body
  }
}

/** What the page around a room client offers in a browser. */
export function standInForBrowser() {
  const page = Object.assign(new EventTarget(), {
    location: new URL('http://127.0.0.1:3000/Studio'),
    history: { state: null, replaceState: () => {} },
  })
  vi.stubGlobal('window', page)
  vi.stubGlobal('navigator', { onLine: true, userAgent: '', maxTouchPoints: 0 })
}

/** For tests: a platform of its own, on which rooms live as they do for people. */
export function startTestRoom() {
  setMaxListeners(100)
  vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })
  let platform: TestPlatform
  let token = ''
  const people: TestPerson[] = []

  beforeAll(async () => {
    platform = await startTestPlatform({ seed: 'checks' })
  })
  beforeEach(async () => {
    standInForBrowser()
    await platform.call('DELETE', '/local/faults')
    await platform.call('POST', '/local/reset')
    token = await platform.signIn()
  })
  afterEach(() => people.splice(0).forEach((person) => person.leaves()))
  afterAll(() => platform.stop())

  const person = (name: string, settings: PersonSettings = {}): TestPerson => {
    const made = new TestPerson(() => platform, name, settings)
    people.push(made)
    return made
  }
  return {
    get platform() {
      return platform
    },
    guest: person,
    /** The owner of the room. */
    host: (name: string, settings: PersonSettings = {}) =>
      person(name, { token, accountUserId: 'host', ...settings }),
    fault: (fault: Record<string, unknown>) => platform.call('POST', '/local/faults', { body: [fault] }),
    clearFaults: () => platform.call('DELETE', '/local/faults'),
    moveClock: (aheadMs: number) => platform.call('POST', '/local/clock', { body: { aheadMs } }),
    /** The server stops and comes back at the same address, with what it had stored. */
    restart: () => platform.restart({ port: Number(new URL(platform.origin).port) }),
  }
}
