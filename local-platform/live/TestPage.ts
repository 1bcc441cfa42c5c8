import { io, type Socket } from 'socket.io-client'
import { personUidFor } from '@protocol/mediaUids'
import type { JoinPayload } from '@protocol/room/events'
import { passMoment } from '../passMoment'
import type { TestPlatform } from '../startTestPlatform'

/** What tests look into: answers and notices of many shapes. */
// oxlint-disable-next-line typescript/no-explicit-any
export type Any = any

export interface PageSettings {
  room?: string
  token?: string
  participantId?: string
  clientSessionId?: string
  grant?: string
  /** More fields of the token request. */
  door?: Record<string, unknown>
  doorHeaders?: Record<string, string>
  join?: Partial<JoinPayload>
}

type Reachable = Pick<TestPlatform, 'origin' | 'call'>

const PATIENCE_MS = 8_000
/** Some answers wait for a PDF to be prepared, which takes long on a busy machine. */
const ANSWER_PATIENCE_MS = 25_000

let count = 0

/** A page as it behaves towards the platform: it asks the door, connects, joins, sends and hears. */
export class TestPage {
  readonly platform: Reachable
  readonly name: string
  readonly settings: PageSettings
  participantId: string
  readonly clientSessionId: string
  /** The media uid that the page asks for. The door may give another one. */
  uid: number
  readonly room: string
  grant: string | null
  attempt = 0
  hasBeenIn = false
  heard: { event: string; notice: Any }[] = []
  /** All notices so far, also those that `next` has taken. */
  readonly everHeard: { event: string; notice: Any }[] = []
  #socket: Socket | null = null

  constructor(platform: Reachable, name: string, settings: PageSettings = {}) {
    count += 1
    this.platform = platform
    this.name = name
    this.settings = settings
    this.room = settings.room ?? 'demo'
    this.participantId = settings.participantId ?? `${settings.token ? 'user' : 'guest'}-${name}-${count}`
    this.clientSessionId = settings.clientSessionId ?? `page-${count}`
    this.uid = personUidFor(this.participantId)
    this.grant = settings.grant ?? null
  }

  get socket(): Socket {
    if (!this.#socket) throw new Error(`${this.name} is not connected.`)
    return this.#socket
  }

  /** POST /agora/rtc-token, as the Studio sends it. */
  async askDoor(more: Record<string, unknown> = {}) {
    const answer = await this.platform.call('POST', '/api/agora/rtc-token', {
      token: this.settings.token,
      headers: this.settings.doorHeaders,
      body: {
        channelName: this.room,
        uid: this.uid,
        participantId: this.participantId,
        participantName: this.name,
        ...(this.grant && { admissionGrant: this.grant }),
        ...this.settings.door,
        ...more,
      },
    })
    if (answer.body.admissionGrant) {
      this.grant = answer.body.admissionGrant
      this.uid = answer.body.uid
    }
    return answer
  }

  async connect(): Promise<this> {
    const { token } = this.settings
    const socket = io(this.platform.origin, {
      auth: token ? { token } : {},
      forceNew: true,
      reconnection: false,
    })
    this.#socket = socket
    socket.onAny((event: string, notice: unknown) =>
      [this.heard, this.everHeard].forEach((list) => list.push({ event, notice })),
    )
    await new Promise<void>((resolve, reject) => {
      socket.once('connect', resolve)
      socket.once('connect_error', reject)
    })
    return this
  }

  joinPayload(more: Partial<JoinPayload> = {}): JoinPayload {
    this.attempt += 1
    const { scheduledMeetingId = null } = { ...this.settings.join, ...more }
    // Like a host's page, it asks to open the planned session until the room has let it in.
    const isLaunch = this.settings.token && scheduledMeetingId && !this.hasBeenIn
    return {
      meetingId: this.room,
      participantId: this.participantId,
      accountUserId: null,
      participantEmail: null,
      participantName: this.name,
      agoraUid: this.uid,
      authToken: this.settings.token ?? null,
      registrationToken: null,
      seenRemovalIds: [],
      admissionGrant: this.grant,
      isHost: Boolean(this.settings.token),
      sessionName: '',
      sessionType: '',
      scheduledMeetingId,
      ...(isLaunch && { launchScheduledMeetingId: scheduledMeetingId }),
      clientSessionId: this.clientSessionId,
      clientKind: 'desktop',
      callInterrupted: false,
      joinAttemptId: this.attempt,
      confirmAfterSave: true,
      ...this.settings.join,
      ...more,
    }
  }

  /** Sends a join and returns how it ended: "in", or the reason of the refusal. */
  async join(more: Partial<JoinPayload> = {}): Promise<string> {
    const payload = this.joinPayload(more)
    this.socket.emit('meeting-state:join', payload)
    const end = await this.next(
      ['meeting-state:join-saved', 'meeting-state:admission-required'],
      ({ joinAttemptId }) => joinAttemptId === payload.joinAttemptId,
    )
    this.hasBeenIn ||= !end.reason
    return end.reason ?? 'in'
  }

  /** The id that the tab still has is that of the person who has used it before. */
  beginAsAnother() {
    count += 1
    this.participantId = `${this.settings.token ? 'user' : 'guest'}-next-in-tab-${count}`
    this.uid = personUidFor(this.participantId)
    this.grant = null
  }

  /** Takes a place in the waiting room. */
  async knock(more: Record<string, unknown> = {}) {
    const { participantId: odId, name: odName, settings } = this
    this.tell('join-waiting-room', { odId, odName, authToken: settings.token, ...settings.door, ...more })
    const { reason } = await this.next([
      'waiting-room-join-complete',
      'waiting-room-join-failed',
      'waiting-room-session-pending',
      'admission-response',
    ])
    if (reason !== 'PARTICIPANT_ID_IN_USE') return
    this.beginAsAnother()
    await this.knock(more)
  }

  /** Through door and socket into the room. */
  async enter(): Promise<this> {
    let door = await this.askDoor()
    if (door.body.code === 'PARTICIPANT_ID_IN_USE') {
      this.beginAsAnother()
      door = await this.askDoor()
    }
    if (door.status !== 200) throw new Error(`${this.name} stays outside: ${JSON.stringify(door.body)}`)
    await this.connect()
    const end = await this.join()
    if (end !== 'in') throw new Error(`${this.name} could not join: ${end}`)
    await this.next('meeting-state:chat-history-sync')
    return this
  }

  /** Sends a request and waits for its acknowledgement. */
  async ask(event: string, payload: Record<string, unknown> = {}): Promise<Any> {
    const request = { meetingId: this.room, ...payload }
    const answer: Any = await this.socket.timeout(ANSWER_PATIENCE_MS).emitWithAck(event, request)
    passMoment()
    return answer
  }

  tell(event: string, payload: Record<string, unknown> = {}) {
    this.socket.emit(event, { meetingId: this.room, ...payload })
  }

  /** Waits for a notice that fits, or takes one that has already come. Drops all earlier ones. */
  async next(events: string | string[], fits: (notice: Any) => boolean = () => true): Promise<Any> {
    const wanted = [events].flat()
    const find = () => this.heard.findIndex(({ event, notice }) => wanted.includes(event) && fits(notice))
    const givenUpAt = Date.now() + PATIENCE_MS
    while (find() < 0) {
      if (Date.now() > givenUpAt) throw new Error(`${this.name} did not hear "${wanted.join('" or "')}".`)
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
    passMoment()
    const [found] = this.heard.splice(0, find() + 1).slice(-1)
    return found?.notice ?? {}
  }

  /** All notices of an event. The ping makes sure that the server has handled earlier requests. */
  async all(event: string): Promise<Any[]> {
    this.socket.emit('halvo:ping', { t0: 0 })
    await new Promise<void>((resolve) => this.socket.once('halvo:pong', () => resolve()))
    return this.heard.filter((one) => one.event === event).map(({ notice }) => notice)
  }

  snapshot() {
    return this.platform.call(
      'GET',
      `/api/agora/meeting-state/${this.room}?participantId=${this.participantId}`,
      {
        token: this.settings.token,
        headers: this.grant ? { 'X-Halvo-Admission': this.grant } : {},
      },
    )
  }

  close() {
    this.#socket?.disconnect()
  }

  /** Breaks the connection as a failing network does. */
  cut() {
    this.socket.io.engine.close()
  }

  /** Closes the connection as a browser does when its tab is closed. */
  async closeTab() {
    const line = await this.#line()
    line.close(1001)
    await new Promise((resolve) => this.socket.io.engine.once('close', resolve))
  }

  /** The connection stays open, but nobody answers, as when a phone leaves the network. */
  async fallSilent() {
    const line = await this.#line()
    line.pause()
  }

  async #line() {
    const { engine } = this.socket.io
    if (engine.transport.name !== 'websocket') await new Promise((resolve) => engine.once('upgrade', resolve))
    return (engine.transport as unknown as { ws: { close: (code: number) => void; pause: () => void } }).ws
  }
}
