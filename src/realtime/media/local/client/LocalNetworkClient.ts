/*
 * Joins a channel over a signaling connection and keeps the state of that stay, while outgoing
 * tracks go to `Sending`, incoming people to `ChannelPeople` and figures to `Measurements`. `join`
 * opens the signaling and waits until an entry, a refusal or a `leave` settles it; news from the
 * platform then reaches the media parts or goes out as events. The `client` object doubles as the
 * identity of one stay: steps that waited compare it with the object they began with, to notice
 * that the client has left meanwhile. Leaving, being refused, being put out and giving up all end
 * in `#end`.
 */
import type { JoinedChannel, JoinRequest, MediaNews, MediaRole } from '@protocol/mediaSignaling'
import { isSameUid, type MediaUid } from '@protocol/mediaUids'
import { Listeners } from '../../Listeners'
import type {
  ClientRole,
  ConnectionState,
  MediaClient,
  MediaClientEvents,
  MediaClientListener,
  RemoteUser,
  VideoStreamType,
} from '../../MediaClient'
import { MediaError } from '../../mediaErrors'
import type { LocalTrack, MediaType } from '../../tracks'
import { nextTurn } from '../nextTurn'
import { playFault, setFaultsArmed } from '../pageFaults'
import { ChannelPeople } from './ChannelPeople'
import type { LowStream } from './chooseEncoding'
import { Measurements } from './Measurements'
import { Sending } from './Sending'
import { SignalingConnection } from './SignalingConnection'

interface ChannelClient {
  appId: string
  channel: string
  token: string | null
  uid: MediaUid | null
  /** Known once the platform has let the client in. */
  stay?: string
}

interface ClientOptions {
  mode: 'live' | 'rtc'
  codec: 'vp8' | 'h264'
  onAutoplayFailed: () => void
}

/** Somebody whose connection is gone for longer than this has to join again. */
const GIVE_UP_AFTER_MS = 15_000

/** A client of the media network that runs on this machine. */
export class LocalNetworkClient implements MediaClient {
  connectionState: ConnectionState = 'DISCONNECTED'
  readonly #options: ClientOptions
  readonly #events = new Listeners<MediaClientEvents>()
  readonly #receiving: ChannelPeople
  readonly #measurements: Measurements
  readonly #sending: Sending
  #role: MediaRole
  client: ChannelClient | null = null
  #signaling: SignalingConnection | null = null
  /**
   * Settles the `join` that is waiting: with an error it rejects, without one it resolves. Null
   * means that no caller waits, which decides how a refusal is handled.
   */
  #endJoin: ((error?: MediaError) => void) | null = null
  #giveUp: ReturnType<typeof setTimeout> | undefined
  /**
   * The platform's clock minus this machine's, taken anew at each entry. If the platform says
   * 5,000 when it is 4,200 here, this is 800, and `getNtpWallTimeInMs` adds it to the local time.
   */
  #aheadMs = 0
  /** News from the platform that arrive before the page knows that it has joined. */
  #early: (() => void)[] | null = null

  constructor(options: ClientOptions) {
    this.#options = options
    this.#role = options.mode === 'live' ? 'audience' : 'host'
    this.#sending = this.#createSending()
    this.#receiving = new ChannelPeople({
      events: this.#events,
      tellWish: async (from, wish) => this.#signaling?.tell('receive', { from, wish }),
      handshake: (to, step) => this.#signaling?.handshake(to, step),
      onAutoplayFailed: options.onAutoplayFailed,
    })
    this.#measurements = new Measurements({
      events: this.#events,
      sending: this.#sending,
      receiving: this.#receiving,
      uid: () => this.uid,
      isConnected: () => this.connectionState === 'CONNECTED',
    })
  }

  /**
   * A uid that was asked for in `join` stays hidden until the platform has granted a stay, so this
   * is null while connecting. It remains known while reconnecting.
   */
  get uid(): MediaUid | null {
    return this.client?.stay ? this.client.uid : null
  }

  get remoteUsers(): readonly RemoteUser[] {
    return [...this.#receiving.people]
  }

  get localTracks(): readonly LocalTrack[] {
    return [...this.#sending.published]
  }

  get pendingLocalTracks(): readonly LocalTrack[] {
    return this.#sending.pending
  }

  async join(appId: string, channel: string, token: string | null, uid: MediaUid | null = null) {
    if (this.connectionState !== 'DISCONNECTED')
      throw new MediaError(
        'INVALID_OPERATION',
        `The client is already ${this.connectionState.toLowerCase()}.`,
      )
    const client: ChannelClient = { appId, channel, token, uid }
    this.client = client
    this.#setState('CONNECTING')
    try {
      await playFault({ on: 'join', uid, channel })
      // A `leave` during the wait above finds no `#endJoin` to reject, so this check keeps the
      // signaling from being opened for a seat that is gone.
      if (this.client !== client) throw leftMeanwhile()
      await new Promise<void>((resolve, reject) => {
        this.#endJoin = (error) => (error ? reject(error) : resolve())
        this.#signaling = this.#openSignaling(client)
      })
    } catch (error) {
      // After a `leave` the seat is already cleared, and a newer `join` may even hold another one,
      // which this failure must not end.
      if (this.client === client) this.#end(error instanceof MediaError ? error.code : 'NETWORK_ERROR')
      throw error
    } finally {
      this.#endJoin = null
    }
    return client.uid ?? 0
  }

  /**
   * Takes the signaling out of its field first, because `#end` closes whatever it finds there and
   * the connection is still needed for the goodbye in the last line. The waiting `join` is
   * rejected before that, and it sees the cleared seat once its own code goes on. Only a connected
   * client passes through DISCONNECTING; one that is connecting or reconnecting goes straight to
   * DISCONNECTED.
   */
  async leave(): Promise<void> {
    const signaling = this.#signaling
    this.#signaling = null
    if (this.connectionState === 'DISCONNECTED') return signaling?.close()
    if (this.connectionState === 'CONNECTED') this.#setState('DISCONNECTING')
    this.#endJoin?.(leftMeanwhile())
    this.#end('LEAVE')
    await signaling?.leave()
  }

  release() {
    // `leave` runs up to its first await at once, so its state changes are handed to the listeners
    // before these are removed.
    void this.leave()
    this.#events.clear()
  }

  async setClientRole(role: ClientRole): Promise<void> {
    if (this.#options.mode !== 'live')
      throw new MediaError('INVALID_OPERATION', 'Only clients of the mode "live" have a role.')
    await playFault({ on: 'setClientRole', ...this.#ids })
    // Kept even without a connection, since `#describeSelf` puts it into the next request to
    // enter.
    this.#role = role
    await this.#signaling?.tell('set-role', { role })
  }

  async renewToken(token: string): Promise<void> {
    const client = this.#needSeat()
    await playFault({ on: 'renewToken', ...this.#ids })
    await this.#signaling?.tell('renew-token', { token })
    // Stored after the platform has been told, so a failed call leaves the old token in the seat.
    // A later return to the channel sends the token found here.
    client.token = token
  }

  async publish(tracks: LocalTrack | LocalTrack[]): Promise<void> {
    this.#needConnected()
    if (this.#role !== 'host') throw new MediaError('INVALID_OPERATION', 'The audience cannot publish.')
    const sending = this.#sending
    // The tracks are added before the platform hears of them and settle only once it has been
    // told. If that fails, the ones added by this call are silenced again and the caller gets the
    // error.
    const added = sending.add([tracks].flat())
    try {
      await playFault({ on: 'publish', ...this.#ids })
      await this.#tellSent()
    } catch (error) {
      for (const track of added) sending.silence(track)
      throw error
    }
    for (const track of added) sending.settle(track)
  }

  async unpublish(tracks: LocalTrack | readonly LocalTrack[] = this.localTracks): Promise<void> {
    const sending = this.#sending
    const known = [...sending.published, ...sending.pending]
    const removed = known.filter((track) => [tracks].flat().includes(track))
    if (removed.length === 0) return
    // Marks the tracks as being removed by this very call. If a second `unpublish` of the same
    // track replaces the mark while this one waits, `stillLeaving` no longer returns that track
    // here, and the later call finishes the removal.
    const call = Symbol('unpublish')
    const stillLeaving = () => removed.filter((track) => sending.leaving.get(track) === call)
    for (const track of removed) sending.leaving.set(track, call)
    try {
      await playFault({ on: 'unpublish', ...this.#ids })
      for (const track of stillLeaving()) sending.silence(track)
      // The tracks settle even when telling the platform fails; the error still reaches the
      // caller.
      await this.#tellSent().finally(() => stillLeaving().forEach((track) => sending.settle(track)))
    } finally {
      // A fault thrown before the silencing ends up here directly, so the marks go and the tracks
      // themselves are not touched.
      for (const track of stillLeaving()) sending.leaving.delete(track)
    }
  }

  async enableDualStream(): Promise<void> {
    if (this.#sending.hasLowStream)
      throw new MediaError('INVALID_OPERATION', 'Dual stream is already enabled.')
    await this.#setDualStream(true)
  }

  async disableDualStream(): Promise<void> {
    await this.#setDualStream(false)
  }

  setLowStreamParameter(stream: LowStream) {
    this.#sending.setLowStream(stream)
  }

  // The overloads of the boundary say which track belongs to which medium.
  subscribe = (async (user: RemoteUser, media: MediaType) => {
    this.#needConnected()
    await playFault({ on: 'subscribe', uid: user.uid, channel: this.#ids.channel })
    return this.#receiving.subscribe(user, media)
  }) as MediaClient['subscribe']

  async unsubscribe(user: RemoteUser, media?: MediaType): Promise<void> {
    this.#needConnected()
    await this.#receiving.unsubscribe(user, media && [media])
  }

  async massUnsubscribe(list: { user: RemoteUser; mediaType?: MediaType }[]): Promise<void> {
    await Promise.all(list.map(({ user, mediaType }) => this.unsubscribe(user, mediaType)))
  }

  setRemoteVideoStreamType(uid: MediaUid, streamType: VideoStreamType): Promise<void> {
    return this.#receiving.setStreamType(uid, streamType)
  }

  enableAudioVolumeIndicator() {
    this.#measurements.tellVolumes()
  }

  getRTCStats = () => this.#measurements.snapshot.connection
  getLocalAudioStats = () => this.#measurements.snapshot.localAudio
  getLocalVideoStats = () => this.#measurements.snapshot.localVideo
  getRemoteAudioStats = () => this.#measurements.snapshot.remoteAudio
  getRemoteVideoStats = () => this.#measurements.snapshot.remoteVideo
  getNtpWallTimeInMs = () => Date.now() + this.#aheadMs

  on<Name extends keyof MediaClientEvents>(event: Name, listener: MediaClientListener<Name>) {
    this.#events.on(event, listener)
  }

  off<Name extends keyof MediaClientEvents>(event: Name, listener: MediaClientListener<Name>) {
    this.#events.off(event, listener)
  }

  removeAllListeners() {
    this.#events.clear()
  }

  get #ids() {
    return { uid: this.client?.uid ?? null, channel: this.client?.channel ?? null }
  }

  #createSending(): Sending {
    // Read through getters, because `Sending` is created in the constructor, before there is a uid
    // or a channel, and outlives each single stay.
    const idsOf = () => this.#ids
    return new Sending({
      codec: this.#options.codec,
      ids: {
        get uid() {
          return idsOf().uid
        },
        get channel() {
          return idsOf().channel
        },
      },
      tellState: () => this.#tellSent(),
      handshake: (to, step) => this.#signaling?.handshake(to, step),
      onMediaReconnect: (isBack) =>
        this.#events.tell(isBack ? 'media-reconnect-end' : 'media-reconnect-start', this.uid ?? 0),
    })
  }

  #openSignaling(client: ChannelClient): SignalingConnection {
    return new SignalingConnection({
      describeSelf: () => this.#describeSelf(client),
      onEntered: (channel) => this.#enter(client, channel),
      // While a `join` waits, the refusal rejects it and its catch block ends the stay. A refusal
      // after a lost connection has no caller to tell, so the stay is ended here.
      onRefused: (error) => {
        if (this.#endJoin) this.#endJoin(error)
        else this.#end(error.code)
      },
      onLost: () => this.#onLost(),
      news: this.#listenToNews(),
    })
  }

  /**
   * Evaluated anew for each request, so a return carries the current role, token and sending
   * state. The `stay` goes along once a first entry has stored it.
   */
  #describeSelf({ appId, channel, token, uid, stay }: ChannelClient): JoinRequest {
    const { mode } = this.#options
    const self = { appId, channel, token, uid, mode, role: this.#role, ...this.#sending.state }
    return stay ? { ...self, stay } : self
  }

  #listenToNews(): MediaNews {
    // Holds news back while `#early` is a list, in the order of arrival, and lets them act at once
    // when it is null. Without it, the caller of `join` could hear of people or messages before
    // the join itself has resolved.
    const whenJoined =
      <Details extends unknown[]>(act: (...details: Details) => void) =>
      (...details: Details) => {
        if (this.#early) this.#early.push(() => act(...details))
        else act(...details)
      }
    const events = this.#events
    return {
      member: whenJoined((member) => this.#receiving.onMember(member)),
      left: whenJoined(this.#receiving.onLeft),
      wanted: (by, wish) => this.#sending.want(by, wish),
      handshake: whenJoined((from, step) => {
        this.#sending.take(from, step)
        this.#receiving.take(from, step)
      }),
      token: whenJoined((state) => events.tell(`token-privilege-${state}`)),
      'put-out': whenJoined((reason) => this.#end(reason)),
      'stream-message': whenJoined((uid, message) =>
        events.tell('stream-message', uid, new Uint8Array(message)),
      ),
      exception: whenJoined((exception) => events.tell('exception', exception)),
      fallback: whenJoined((uid, change) => events.tell('stream-fallback', uid, change)),
      faults: setFaultsArmed,
    }
  }

  #enter(client: ChannelClient, { stay, uid, members, now }: JoinedChannel) {
    // An entry that belongs to a stay given up meanwhile must not bring the client back to
    // CONNECTED.
    if (this.client !== client) return
    clearTimeout(this.#giveUp)
    // Has to be read before the next line stores the `stay`. Undefined means the first entry;
    // anything else is a return after a loss.
    const isFirst = client.stay === undefined
    client.stay = stay
    // If the platform's uid counts as the same, the caller's own form of it is kept.
    if (client.uid === null || !isSameUid(client.uid, uid)) client.uid = uid
    this.#aheadMs = now - Date.now()
    this.#measurements.start()
    this.#setState('CONNECTED')
    if (!isFirst) return this.#receiving.meet(members)
    // The caller of `join` hears of the join first, and then of the people in the channel.
    this.#early = [() => this.#receiving.meet(members)]
    this.#endJoin?.()
    nextTurn(() => {
      const early = this.#early ?? []
      // Cleared before the list is worked through, so news from here on act directly. `#end` may
      // have emptied the list already, and the check of the seat below drops what was collected
      // for a stay that is over.
      this.#early = null
      if (this.client === client) for (const act of early) act()
    })
  }

  /** Only the platform knows who may be heard, so media stop both ways until it is back. */
  #onLost() {
    // A loss during the first `join` changes nothing here. A further loss while reconnecting is
    // ignored too, so the 15 seconds count from the first one, and only one timer runs.
    if (this.connectionState !== 'CONNECTED') return
    this.#sending.cut()
    this.#receiving.cut()
    this.#setState('RECONNECTING', 'NETWORK_ERROR')
    this.#giveUp = setTimeout(() => this.#end('NETWORK_ERROR'), GIVE_UP_AFTER_MS)
  }

  /**
   * Clears everything before it tells the state. A listener that joins again right from the event
   * therefore finds no old seat, timer or signaling, and nothing after the event can undo its new
   * ones.
   */
  #end(reason: string) {
    clearTimeout(this.#giveUp)
    this.client = null
    this.#early = null
    this.#signaling?.close()
    this.#signaling = null
    this.#measurements.stop()
    this.#sending.close()
    this.#receiving.close()
    this.#setState('DISCONNECTED', reason)
  }

  #setState(state: ConnectionState, reason?: string) {
    const before = this.connectionState
    // Ending a client that is already disconnected tells the listeners nothing.
    if (state === before) return
    this.connectionState = state
    this.#events.tell('connection-state-change', state, before, reason)
  }

  async #setDualStream(isOn: boolean) {
    this.#sending.hasLowStream = isOn
    this.#sending.deliver()
    await this.#tellSent()
  }

  async #tellSent(): Promise<void> {
    // Before the first entry there is no need to tell: the request to enter already contains the
    // sending state.
    if (this.client?.stay) await this.#signaling?.tell('send', this.#sending.state)
  }

  /**
   * Asks for less than `#needConnected`: a seat also exists while the client is connecting or
   * reconnecting.
   */
  #needSeat(): ChannelClient {
    if (!this.client) throw new MediaError('INVALID_OPERATION', 'The client is not joined to a channel.')
    return this.client
  }

  #needConnected() {
    if (this.connectionState !== 'CONNECTED')
      throw new MediaError('INVALID_OPERATION', 'The client is not connected to a channel.')
  }
}

const leftMeanwhile = () => new MediaError('OPERATION_ABORTED', 'The client has left meanwhile.')
