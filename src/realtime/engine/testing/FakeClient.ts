/*
 * Plays a media client in memory, so that tests can steer it and read back what it was asked.
 * Requests that go through `#call` are logged in the shared `FakeNetwork`, where a fault can make
 * them fail or hang. State changes go through `moveTo`, `meet` and `lose`, which change the fields
 * first and tell the listeners afterwards, so a listener that reads the client finds it up to
 * date. Connection, users and tracks belong to one client, while people, faults and the log
 * outlast it.
 */
import type { MediaUid } from '@protocol/mediaUids'
import { Listeners } from '@/realtime/media/Listeners'
import type { ConnectionState, MediaClient, MediaClientEvents } from '@/realtime/media/MediaClient'
import type { LocalTrack, MediaType } from '@/realtime/media/tracks'
import { createFakeRemoteTrack } from './fakeTracks'

export interface FakeRemote {
  uid: MediaUid
  hasAudio: boolean
  hasVideo: boolean
  audioTrack?: ReturnType<typeof createFakeRemoteTrack> | undefined
  videoTrack?: ReturnType<typeof createFakeRemoteTrack> | undefined
}

type Call =
  | 'join'
  | 'leave'
  | 'subscribe'
  | 'unsubscribe'
  | 'publish'
  | 'renewToken'
  | 'setRemoteVideoStreamType'

/** What the clients of one test share: who else is in the channel, what goes wrong, and what was asked. */
export interface FakeNetwork {
  /**
   * Read when a join succeeds. Changing it later does not reach a connected client; that takes
   * `meet` or `lose`.
   */
  people: Map<MediaUid, Record<MediaType, boolean>>
  /** A call of this name fails with the error, or never settles. */
  faults: Partial<Record<Call, Error | 'hangs' | undefined>>
  /**
   * One line per request, the name first and its details after it, separated by spaces, such as
   * `subscribe 7 audio`.
   */
  calls: string[]
  /** Whose sound or picture is subscribed and delivers nothing. */
  frozen: Set<string>
}

export const createFakeNetwork = (): FakeNetwork => ({
  people: new Map(),
  faults: {},
  calls: [],
  frozen: new Set(),
})

/** A media client without a network, which keeps the order of events that the real ones keep. */
export class FakeClient {
  uid: MediaUid | null = null
  connectionState: ConnectionState = 'DISCONNECTED'
  remoteUsers: FakeRemote[] = []
  localTracks: LocalTrack[] = []
  isReleased = false
  readonly events = new Listeners<MediaClientEvents>()
  readonly #network: FakeNetwork

  constructor(network: FakeNetwork) {
    this.#network = network
  }

  asMediaClient = () => this as unknown as MediaClient

  on: MediaClient['on'] = (event, listener) => this.events.on(event, listener)
  off: MediaClient['off'] = (event, listener) => this.events.off(event, listener)
  removeAllListeners = () => this.events.clear()
  release = () => void (this.isReleased = true)
  setClientRole = async (role: string) => void this.#network.calls.push(`role ${role}`)
  enableDualStream = async () => {}
  setLowStreamParameter = () => {}
  enableAudioVolumeIndicator = () => {}
  getLocalAudioStats = () => ({ sendVolumeLevel: 10 })
  getLocalVideoStats = () => ({})
  renewToken = (token: string) => this.#call('renewToken', token)
  setRemoteVideoStreamType = (uid: MediaUid, type: number) =>
    this.#call('setRemoteVideoStreamType', uid, type)

  /**
   * The byte count of flowing sound follows the clock, so two readings at different times differ;
   * frozen sound stays at 1.
   */
  getRemoteAudioStats = () => this.#statistics('audio', (flows) => ({ receiveBytes: flows ? Date.now() : 1 }))
  getRemoteVideoStats = () =>
    this.#statistics('video', (flows) => ({
      receiveFrameRate: flows ? 30 : 0,
      receiveBitrate: flows ? 1e5 : 0,
    }))

  async join(_appId: string, channel: string, token: string | null, uid: MediaUid) {
    // Thrown before `#call`, so a refused second join leaves no line in the log.
    if (this.connectionState !== 'DISCONNECTED') throw new Error('The client is already connected.')
    this.moveTo('CONNECTING')
    // A failed join goes back to DISCONNECTED before the caller gets the error, which leaves the
    // client ready for another try. A hanging one stays in CONNECTING.
    await this.#call('join', channel, token).catch((error: unknown) => {
      this.moveTo('DISCONNECTED', 'NETWORK_ERROR')
      throw error
    })
    // Set before the move, so that listeners to CONNECTED can already read the uid. The people of
    // the channel are announced after it.
    this.uid = uid
    this.moveTo('CONNECTED')
    for (const [other, media] of this.#network.people) this.meet(other, media)
    return uid
  }

  async leave() {
    await this.#call('leave')
    this.moveTo('DISCONNECTED', 'LEAVE')
  }

  async publish(tracks: LocalTrack | LocalTrack[]) {
    await this.#call('publish')
    // The set keeps a track once, even if it is published again.
    this.localTracks = [...new Set([...this.localTracks, ...[tracks].flat()])]
  }

  /**
   * Does not pass through `#call`, so it is neither logged nor open to faults.
   */
  async unpublish(tracks: LocalTrack | LocalTrack[]) {
    this.localTracks = this.localTracks.filter((track) => ![tracks].flat().includes(track))
  }

  async subscribe(user: FakeRemote, type: MediaType) {
    await this.#call('subscribe', user.uid, type)
    // The track appears once the call has succeeded; after a fault the user stays without it.
    user[`${type}Track`] = createFakeRemoteTrack(type)
  }

  async unsubscribe(user: FakeRemote, type?: MediaType) {
    await this.#call('unsubscribe', user.uid, type ?? 'both')
    for (const one of type ? [type] : (['audio', 'video'] as const)) user[`${one}Track`] = undefined
  }

  moveTo(state: ConnectionState, reason?: string) {
    const before = this.connectionState
    // Moving to the current state tells nobody.
    if (state === before) return
    this.connectionState = state
    // Disconnecting empties the client without a `user-left` for those who were there.
    if (state === 'DISCONNECTED') Object.assign(this, { uid: null, remoteUsers: [], localTracks: [] })
    this.events.tell('connection-state-change', state, before, reason)
  }

  /** Adds a remote user, or changes what a known one sends. */
  meet(uid: MediaUid, media: Record<MediaType, boolean>) {
    const known = this.remoteUsers.find((user) => user.uid === uid)
    const user = known ?? { uid, hasAudio: false, hasVideo: false }
    if (!known) {
      this.remoteUsers.push(user)
      this.events.tell('user-joined', user)
    }
    for (const [type, flag] of [
      ['audio', 'hasAudio'],
      ['video', 'hasVideo'],
    ] as const) {
      // An unchanged medium causes no event: if a user who sends sound adds a picture, one
      // `user-published` for video follows.
      if (user[flag] === media[type]) continue
      user[flag] = media[type]
      // A track from an earlier subscription ends with the change, so the medium has to be
      // subscribed again.
      user[`${type}Track`] = undefined
      this.events.tell(media[type] ? 'user-published' : 'user-unpublished', user, type)
    }
  }

  /**
   * The user is gone from `remoteUsers` before `user-left` is told. An unknown uid does nothing.
   */
  lose(uid: MediaUid) {
    const user = this.remoteUsers.find((other) => other.uid === uid)
    this.remoteUsers = this.remoteUsers.filter((other) => other !== user)
    if (user) this.events.tell('user-left', user, 'Quit')
  }

  #statistics(type: MediaType, describe: (flows: boolean) => object) {
    // Statistics cover subscribed media alone. A frozen one is still listed, but with figures that
    // show no flow; its key in `frozen` looks like `7 audio`.
    const received = this.remoteUsers.filter((user) => user[`${type}Track`])
    return Object.fromEntries(
      received.map(({ uid }) => [uid, describe(!this.#network.frozen.has(`${uid} ${type}`))]),
    )
  }

  async #call(name: Call, ...details: (MediaUid | null)[]): Promise<void> {
    // Logged before the fault is looked up, so failed and hanging attempts count as well.
    this.#network.calls.push([name, ...details].join(' '))
    const fault = this.#network.faults[name]
    if (fault === 'hangs') await new Promise(() => {})
    else if (fault) throw fault
  }
}
