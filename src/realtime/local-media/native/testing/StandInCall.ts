import type { MediaUid } from '@protocol/mediaUids'
import { loadMediaEngine } from '@/realtime/media/loadMediaEngine'
import type { MediaClient, RemoteUser } from '@/realtime/media/MediaClient'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import type { LocalAudioTrack, LocalVideoTrack, MediaType } from '@/realtime/media/tracks'
import type { FrameSize, NativeEvents } from '../bridge/nativeEvents'
import type { NativeJoin } from '../bridge/NativeVoiceClient'
import type { NativeTileGeometry } from '../tiles/tileGeometry'

export type Tell = <Name extends keyof NativeEvents>(event: Name, details: NativeEvents[Name]) => void

/**
 * The engine's numbers for the page's states. DISCONNECTING becomes 1, which the client reads as
 * disconnected.
 */
const CONNECTION_STATES = { DISCONNECTED: 5, CONNECTING: 2, CONNECTED: 3, RECONNECTING: 4, DISCONNECTING: 1 }

/** One call of the stand-in engine: a seat on the page's media network, with its videos drawn behind the page. */
export class StandInCall {
  readonly session: number
  readonly #join: NativeJoin
  readonly #media: MediaEngine
  readonly #client: MediaClient
  readonly #tell: Tell
  readonly #screen = document.createElement('div')
  /** Each video has one surface, which the tiles move about. */
  readonly #surfaces = new Map<number, HTMLElement>()
  /**
   * Wishes may come before the video exists. They are kept here and looked up once somebody
   * publishes.
   */
  readonly #wantedVideos = new Set<number>()
  /**
   * Kept by uid and apart from the tracks, so a volume set early still applies when the sound
   * arrives; without an entry it is 100.
   */
  readonly #volumes = new Map<number, number>()
  #microphone: LocalAudioTrack | null = null
  #camera: LocalVideoTrack | null = null
  #encoder: (FrameSize & { fps: number }) | null = null
  #isSilenced = false
  #isOver = false

  /**
   * The constructor attaches the listeners and the role is set before joining, so people already
   * in the channel are heard of and the call enters with the right role.
   */
  static async open(join: NativeJoin, tell: Tell): Promise<StandInCall> {
    const call = new StandInCall(join, await loadMediaEngine(join), tell)
    await call.setPublishing(join.publish)
    await call.#client.join(join.appId, join.channel, join.token, join.uid)
    call.#client.enableAudioVolumeIndicator()
    return call
  }

  constructor(join: NativeJoin, media: MediaEngine, tell: Tell) {
    const client = media.createClient({ mode: join.profile, codec: 'vp8' })
    this.session = join.session
    this.#join = join
    this.#media = media
    this.#client = client
    // Stamps each event with this call's session, by which the client drops those of an older
    // call.
    this.#tell = (event, details) => tell(event, { ...details, session: join.session })
    this.#screen.style.cssText = 'position:fixed;inset:0;z-index:-2;background:#000'
    this.#screen.dataset.standInScreen = ''
    // Placed outside the body, as the first child of the root element, so the page's own content
    // does not contain it.
    document.documentElement.prepend(this.#screen)
    client.on('user-joined', ({ uid }) => this.#tell('userJoined', { uid: Number(uid) }))
    client.on('user-left', ({ uid }) => this.#tell('userLeft', { uid: Number(uid) }))
    client.on('user-published', (user, kind) => this.#onPublished(user, kind, true))
    client.on('user-unpublished', (user, kind) => this.#onPublished(user, kind, false))
    client.on('token-privilege-will-expire', () => this.#tell('tokenWillExpire', {}))
    // The client expects base64 text, so each byte becomes one character first and is then
    // encoded.
    client.on('stream-message', (uid, bytes) =>
      this.#tell('streamMessage', { uid: Number(uid), payload: btoa(String.fromCharCode(...bytes)) }),
    )
    // Levels from 0 to 100 are stretched to the engine's 0 to 255: 40 becomes 102. The own uid is
    // reported as 0.
    client.on('volume-indicator', (levels) =>
      this.#tell('volumes', {
        speakers: levels.map(({ uid, level }) => ({ uid: this.#nameOf(uid), level: level * 2.55 })),
      }),
    )
    client.on('connection-state-change', (state) => {
      if (state !== 'CONNECTING') this.#tell('connectionState', { state: CONNECTION_STATES[state] })
    })
  }

  renewToken = (token: string) => this.#client.renewToken(token)

  /**
   * A new token is in place before the role changes. Giving up publishing closes both devices
   * first; taking it up again opens neither. Roles are set only in the 'live' profile.
   */
  async setPublishing(publish: boolean, token?: string) {
    if (token) await this.renewToken(token)
    if (!publish) await Promise.all([this.setMuted(true), this.setCamera(false)])
    if (this.#join.profile === 'live') await this.#client.setClientRole(publish ? 'host' : 'audience')
  }

  /**
   * Muting closes the microphone and unpublishes it. Unmuting opens a new one, unless one is
   * already open, which is then kept.
   */
  async setMuted(muted: boolean) {
    if (muted) await this.#close(this.#microphone)
    this.#microphone = muted
      ? null
      : (this.#microphone ?? (await this.#send(this.#media.createMicrophoneAudioTrack())))
  }

  async setCamera(isOn: boolean) {
    if (!isOn) await this.#close(this.#camera)
    if (isOn && this.#camera) return
    this.#camera = isOn ? await this.#send(this.#media.createCameraVideoTrack()) : null
    if (!this.#camera) return
    // A camera opened later still gets the encoder wish that came before it.
    if (this.#encoder) await this.setVideoEncoder(this.#encoder)
    this.#camera.play(this.#surfaceOf(0), { fit: 'cover' })
    const { width = 0, height = 0 } = this.#camera.getMediaStreamTrack().getSettings()
    // The own picture is announced under uid 0, the surface it was just played on.
    this.#tell('firstFrame', { uid: 0, width, height })
  }

  async setVideoEncoder(encoder: FrameSize & { fps: number }) {
    this.#encoder = encoder
    // Only the frame rate is passed on; the size is just remembered.
    await this.#camera?.setEncoderConfiguration({ frameRate: encoder.fps })
  }

  async setRemoteVideo(uid: number, subscribed: boolean) {
    // Repeating the current wish does nothing. The set changes before the first await, because
    // receiving checks it.
    if (subscribed === this.#wantedVideos.has(uid)) return
    const user = this.#client.remoteUsers.find((other) => Number(other.uid) === uid)
    if (subscribed) this.#wantedVideos.add(uid)
    else this.#wantedVideos.delete(uid)
    // If the user has no video yet, the wish alone remains, and the later publication starts
    // receiving.
    if (subscribed) return user?.hasVideo ? this.#receiveVideo(user) : undefined
    if (user?.videoTrack) await this.#client.unsubscribe(user, 'video')
    this.#tell('remoteVideoState', { uid, state: 0, reason: 3 })
  }

  setVolume(uid: number, volume: number) {
    this.#volumes.set(uid, volume)
    this.#applyVolumes()
  }

  silence(isSilenced: boolean) {
    this.#isSilenced = isSilenced
    // Silence overrides the stored volumes without touching them, so lifting it brings each one
    // back.
    this.#applyVolumes()
  }

  setTiles(tiles: readonly NativeTileGeometry[]) {
    // All surfaces are hidden first, so a video whose tile is gone disappears. Writing the whole
    // style below also clears this for those that still have a visible tile.
    for (const surface of this.#surfaces.values()) surface.style.visibility = 'hidden'
    for (const { uid, x, y, w, h, radius, zIndex, mirror, fit } of tiles.filter(({ visible }) => visible)) {
      const surface = this.#surfaceOf(uid)
      surface.style.cssText = `position:absolute;overflow:hidden;left:${x}px;top:${y}px;width:${w}px;height:${h}px;border-radius:${radius}px;z-index:${zIndex};scale:${mirror ? -1 : 1} 1`
      surface.querySelector('video')?.style.setProperty('object-fit', fit)
    }
  }

  async leave() {
    // Set before anything is closed, so that a device still opening can tell that the call is
    // over. With the listeners gone, taking the call down sends no events.
    this.#isOver = true
    this.#client.removeAllListeners()
    this.#screen.remove()
    this.#microphone?.close()
    this.#camera?.close()
    await this.#client.leave()
  }

  #nameOf(uid: MediaUid): number {
    return Number(uid) === Number(this.#join.uid) ? 0 : Number(uid)
  }

  #surfaceOf(uid: number): HTMLElement {
    // A surface is made at first use and then kept for its uid, so moving a tile does not restart
    // its video.
    const surface = this.#surfaces.get(uid) ?? this.#screen.appendChild(document.createElement('div'))
    this.#surfaces.set(uid, surface)
    surface.dataset.uid = String(uid)
    return surface
  }

  async #send<Track extends LocalAudioTrack | LocalVideoTrack>(opening: Promise<Track>): Promise<Track> {
    const track = await opening
    // A device that opens only after leave() is closed here, since leave() had no track to close
    // yet.
    if (this.#isOver) track.close()
    await this.#client.publish(track)
    return track
  }

  async #close(track: LocalAudioTrack | LocalVideoTrack | null) {
    // Closed before it is unpublished, so the device is released without waiting for the network.
    // Null passes through for a device that was not open.
    track?.close()
    if (track) await this.#client.unpublish(track)
  }

  #applyVolumes() {
    for (const { uid, audioTrack } of this.#client.remoteUsers)
      audioTrack?.setVolume(this.#isSilenced ? 0 : (this.#volumes.get(Number(uid)) ?? 100))
  }

  #onPublished(user: RemoteUser, kind: MediaType, published: boolean) {
    const uid = Number(user.uid)
    this.#tell('remotePublished', { uid, kind, published, source: 'publication' })
    // A withdrawn video is also reported as a stopped one, which the client handles as a separate
    // event.
    if (kind === 'video' && !published) this.#tell('remoteVideoState', { uid, state: 0, reason: 5 })
    // Subscribing fails when somebody stops sending meanwhile.
    if (published) (kind === 'audio' ? this.#receiveSound(user) : this.#receiveVideo(user)).catch(() => {})
  }

  async #receiveSound(user: RemoteUser) {
    const track = await this.#client.subscribe(user, 'audio')
    // The volume is set before playing, so a voice that was set to 0 is not heard for a moment.
    this.#applyVolumes()
    track.play()
  }

  async #receiveVideo(user: RemoteUser) {
    const uid = Number(user.uid)
    // An unwanted video is not subscribed to. If it is wanted later, setRemoteVideo comes back
    // here.
    if (!this.#wantedVideos.has(uid)) return
    const track = await this.#client.subscribe(user, 'video')
    const surface = this.#surfaceOf(uid)
    // Attached before playing, so the first frame cannot be missed. The size is read from the
    // video element inside the surface and is zero without one.
    track.on('first-frame-decoded', () => {
      const { videoWidth: width = 0, videoHeight: height = 0 } = surface.querySelector('video') ?? {}
      this.#tell('remoteVideoState', { uid, state: 2, reason: 6 })
      this.#tell('firstFrame', { uid, width, height })
    })
    track.play(surface, { fit: 'cover' })
  }
}
