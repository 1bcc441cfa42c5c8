/*
 * Runs one media session for the page and publishes its state as an immutable view that React can
 * subscribe to. Joining fetches a token, loads the engine, creates a client, opens the devices of
 * a host and publishes them. Client events and page actions both end in `#show`, which replaces
 * the view and wakes the listeners. A shared screen runs beside this as a second client with its
 * own uid and token. Leaving closes tracks and clients, but keeps the event list.
 */
import { type MediaUid, screenShareUidFor, toUidKey } from '@protocol/mediaUids'
import { loadMediaEngine } from '../loadMediaEngine'
import {
  type ClientRole,
  type ConnectionState,
  type MediaClient,
  type MediaClientEvents,
  type RemoteUser,
  VIDEO_STREAM,
  type VideoStreamType,
} from '../MediaClient'
import type { MediaEngine } from '../MediaEngine'
import type { LocalAudioTrack, LocalTrack, LocalVideoTrack, MediaType } from '../tracks'
import { LabEffects } from './LabEffects'
import { fetchLabToken } from './labRequests'

export interface LabSeat {
  channel: string
  uid: number
  role: ClientRole
  /** Height of the camera's picture, which is sixteen by nine. */
  height: number
}

export interface LabView {
  connection: ConnectionState
  seat: LabSeat | null
  people: readonly RemoteUser[]
  microphone: LocalAudioTrack | null
  camera: LocalVideoTrack | null
  isSharing: boolean
  problem: string | null
  /** What the client told, newest first. */
  events: readonly string[]
}

const KEPT_EVENTS = 200
const NOBODY: LabView = {
  connection: 'DISCONNECTED',
  seat: null,
  people: [],
  microphone: null,
  camera: null,
  isSharing: false,
  problem: null,
  events: [],
}

/** A meeting without a room around it: what the media boundary can do, with nothing in between. */
export class MediaLab {
  readonly effects = new LabEffects()
  /**
   * Replaced as a whole and never changed in place, because `useSyncExternalStore` compares
   * references to find out whether something changed.
   */
  #view = NOBODY
  readonly #listeners = new Set<() => void>()
  #engine: MediaEngine | null = null
  #client: MediaClient | null = null
  /**
   * The client and the track belong together: `stopSharing` closes the one and leaves with the
   * other.
   */
  #screen: { client: MediaClient; track: LocalTrack } | null = null
  /** Whose small stream was asked for. */
  readonly #small = new Set<string>()

  get = () => this.#view

  /**
   * An arrow function in a field, like `get`, so that both can be handed to React unbound and stay
   * the same across renders.
   */
  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  get client(): MediaClient | null {
    return this.#client
  }

  get engine(): MediaEngine | null {
    return this.#engine
  }

  /** Runs an action of the page; what goes wrong is shown. */
  run = async (action: () => Promise<unknown>) => {
    this.#show({ problem: null })
    try {
      await action()
    } catch (error) {
      this.#show({ problem: error instanceof Error ? `${error.name}: ${error.message}` : String(error) })
    }
    // Muting or an effect changes objects outside the view. Showing an empty change still makes a
    // new view, so switches that read those objects are drawn again.
    this.#show({})
  }

  isPublished = (track: LocalTrack) => this.#client?.localTracks.includes(track) === true

  isSmall = (uid: MediaUid) => this.#small.has(toUidKey(uid))

  async join(seat: LabSeat) {
    try {
      await this.#enter(seat)
    } catch (error) {
      // Cleaning up comes before rethrowing: `leave` resets the view including `problem`, and only
      // then does `run` receive the error and show it.
      await this.leave()
      throw error
    }
  }

  async #enter(seat: LabSeat) {
    const answer = await fetchLabToken(seat)
    this.#engine = await loadMediaEngine(answer)
    this.effects.engine = this.#engine
    const client = this.#engine.createClient({ mode: 'live', codec: 'vp8' })
    this.#client = client
    // Listening starts before the join, so that events during the join are noted as well.
    this.#listen(client, seat)
    await client.setClientRole(seat.role)
    // The camera opens while the client joins: neither waits for the other.
    const opening = seat.role === 'host' ? this.#openDevices(this.#engine, seat) : null
    // The seat is shown before the connection stands, which takes the page from the form to the
    // meeting while the join is still under way.
    this.#show({ seat })
    await Promise.all([client.join(answer.appId, seat.channel, answer.token, seat.uid), opening])
    client.enableAudioVolumeIndicator()
    if (opening) await this.#publish()
  }

  /**
   * Each step copes with nothing being open, so this also serves a join that failed halfway and a
   * page that closes without having joined.
   */
  async leave() {
    await this.stopSharing()
    this.#closeDevices()
    await this.#client?.leave()
    this.#client = null
    this.#show({ ...NOBODY, events: this.#view.events })
  }

  toggleMute = async (track: LocalTrack) => track.setMuted(!track.muted)

  async togglePublished(track: LocalTrack) {
    if (this.isPublished(track)) await this.#client?.unpublish(track)
    else await this.#client?.publish(track)
  }

  /** As the live room does it: the role first, then the tracks. */
  async setRole(role: ClientRole) {
    const { seat } = this.#view
    const client = this.#client
    if (!seat || !client) return
    const { token } = await fetchLabToken({ ...seat, role })
    // A new host gets the host token before the role and the tracks. On the way back the audience
    // token comes last, after the tracks are withdrawn, so that nothing is sent under it.
    if (role === 'host') {
      await client.renewToken(token)
      await client.setClientRole(role)
      // Devices that are already open are kept; opening again would replace them in the view
      // without closing them.
      if (!this.#view.camera && this.#engine) await this.#openDevices(this.#engine, seat)
      await this.#publish()
    } else {
      await client.setClientRole(role)
      await client.unpublish()
      this.#closeDevices()
      await client.renewToken(token)
    }
    this.#show({ seat: { ...seat, role } })
  }

  async share() {
    const { seat } = this.#view
    const engine = this.#engine
    if (!seat || !engine) return
    // The engine may return one track or several. `flat` makes a plain list of both forms, and the
    // first entry is the one to share.
    const track = [await engine.createScreenVideoTrack({ encoderConfig: '1080p_1' })].flat()[0]
    if (!track) return
    const uid = screenShareUidFor(seat.uid)
    const { appId, token } = await fetchLabToken({ channel: seat.channel, uid, role: 'host' })
    const client = engine.createClient({ mode: 'live', codec: 'vp8' })
    // Stored before the join, so that `stopSharing` can already close the track if sharing ends
    // while the client is still connecting.
    this.#screen = { client, track }
    track.on('track-ended', () => void this.run(() => this.stopSharing()))
    await client.setClientRole('host')
    await client.join(appId, seat.channel, token, uid)
    await client.publish(track)
    this.#show({ isSharing: true })
  }

  async stopSharing() {
    // Taken out of the field before the first wait, so a second call in the meantime finds nothing
    // to close again.
    const screen = this.#screen
    this.#screen = null
    screen?.track.close()
    await screen?.client.leave()
    this.#show({ isSharing: false })
  }

  /**
   * Works as a toggle: without a track it subscribes, with one it unsubscribes. It is called for
   * each newly published medium and again by the switches of a person.
   */
  async receive(user: RemoteUser, media: MediaType) {
    const client = this.#client
    if (!client) return
    const known = media === 'audio' ? user.audioTrack : user.videoTrack
    if (known) return client.unsubscribe(user, media)
    // Sound is played right here, whereas a picture needs an element and is played by the tile.
    if (media === 'audio') (await client.subscribe(user, 'audio')).play()
    else {
      const picture = await client.subscribe(user, 'video')
      picture.on('first-frame-decoded', () => this.#note('first-frame-decoded', user.uid))
    }
    this.#show({})
  }

  async chooseStream(uid: MediaUid, stream: VideoStreamType) {
    await this.#client?.setRemoteVideoStreamType(uid, stream)
    // Noted only after the client has taken the request, so a rejected one leaves the switch as it
    // was.
    if (stream === VIDEO_STREAM.LOW) this.#small.add(toUidKey(uid))
    else this.#small.delete(toUidKey(uid))
  }

  #closeDevices() {
    this.#view.camera?.close()
    this.#view.microphone?.close()
    this.#show({ camera: null, microphone: null })
  }

  /**
   * The width follows from the height at sixteen by nine: 360 × 16 / 9 gives 640.
   */
  async #openDevices(engine: MediaEngine, { height }: LabSeat) {
    const [microphone, camera] = await Promise.all([
      engine.createMicrophoneAudioTrack({ encoderConfig: 'standard_stereo' }),
      engine.createCameraVideoTrack({ encoderConfig: { width: (height * 16) / 9, height, frameRate: 30 } }),
    ])
    this.#show({ microphone, camera })
  }

  async #publish() {
    const { microphone, camera } = this.#view
    const tracks = [microphone, camera].filter((track) => track !== null)
    await this.#client?.publish(tracks)
    // Already on after a role change.
    await this.#client?.enableDualStream().catch(() => undefined)
  }

  #listen(client: MediaClient, seat: LabSeat) {
    // A user object is reduced to its uid, so a video published by user 1000005 is noted as
    // `user-published 1000005 video`.
    const noteAbout = (name: keyof MediaClientEvents) => {
      client.on(name, (...details: unknown[]) =>
        this.#note(
          name,
          ...details.map((detail) =>
            typeof detail === 'object' && detail !== null && 'uid' in detail ? detail.uid : detail,
          ),
        ),
      )
    }
    for (const name of NOTED_EVENTS) noteAbout(name)
    client.on('connection-state-change', (connection) => this.#show({ connection }))
    // Somebody who returns under the same uid starts without the mark.
    client.on('user-left', ({ uid }) => void this.#small.delete(toUidKey(uid)))
    client.on('user-published', (user, media) => void this.run(() => this.receive(user, media)))
    client.on('stream-message', (uid, message) =>
      this.#note('stream-message', uid, new TextDecoder().decode(message)),
    )
    client.on('token-privilege-will-expire', () => {
      // The role is read when the event comes, as it may have changed since the join; the seat
      // from the join is the fallback.
      const role = this.#view.seat?.role ?? seat.role
      void this.run(async () => client.renewToken((await fetchLabToken({ ...seat, role })).token))
    })
  }

  #note(...words: unknown[]) {
    // Newest first; past 200 entries the oldest drop out. Falsy words are left out of the line.
    this.#show({ events: [words.filter(Boolean).join(' '), ...this.#view.events].slice(0, KEPT_EVENTS) })
  }

  #show(change: Partial<LabView>) {
    // The list of people is copied from the client on each change, and `change` comes last so that
    // it can override it.
    this.#view = { ...this.#view, people: [...(this.#client?.remoteUsers ?? [])], ...change }
    for (const listener of this.#listeners) listener()
  }
}

/**
 * `stream-message` is missing here because it has its own listener, which decodes the bytes to
 * text. `satisfies` checks the names against the client's events.
 */
const NOTED_EVENTS = [
  'connection-state-change',
  'user-joined',
  'user-left',
  'user-published',
  'user-unpublished',
  'user-info-updated',
  'stream-fallback',
  'media-reconnect-start',
  'media-reconnect-end',
  'token-privilege-will-expire',
  'token-privilege-did-expire',
  'exception',
] as const satisfies readonly (keyof MediaClientEvents)[]
