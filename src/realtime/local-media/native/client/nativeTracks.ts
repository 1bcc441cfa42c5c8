/*
 * Gives the page track objects for media that stay inside the native engine, each with a stub in
 * place of a browser track. A video track turns the element it plays into a tile, and the engine's
 * events feed it sizes and first frames. The camera's track adds encoder and focus wishes, which
 * it hands to its owner. An audio track remembers the last reported level and passes playing and
 * volume on to hooks where there are some.
 */
import { Listeners } from '@/realtime/media/Listeners'
import type {
  EncoderConfiguration,
  MediaType,
  PlayOptions,
  RemoteAudioTrack,
  RemoteVideoTrack,
} from '@/realtime/media/tracks'
import { NATIVE_AUDIO_LEVEL_MAX, NATIVE_LOCAL_UID, type FrameSize } from '../bridge/nativeEvents'
import { registerNativeTile } from '../tiles/nativeTiles'

/**
 * A reported level is held this long, then the sound reads as silent even if no report of silence
 * came.
 */
const NATIVE_AUDIO_LEVEL_HOLD_MS = 1_000
const CAMERA_SIZE: FrameSize = { width: 720, height: 1280 }

/**
 * Counts over all tracks of the page, so that no two stubs get the same id.
 */
let stubCount = 0

/** Stands for media that only the phone's engine holds, wherever the page asks for the browser's track. */
function createNativeTrackStub(kind: MediaType, getSettings: () => MediaTrackSettings = () => ({})) {
  // Built on a real EventTarget, because size changes are sent as 'resize' events on it.
  // `getSettings` is a function, so each call reads the current size.
  const stub = Object.assign(new EventTarget(), {
    kind,
    id: `native-${kind}-${++stubCount}`,
    label: `native ${kind}`,
    enabled: true,
    muted: false,
    readyState: 'live',
    // Fires no 'ended' event, just like stop() on a browser's track.
    stop: (): void => void (stub.readyState = 'ended'),
    getSettings,
    getConstraints: () => ({}),
    getCapabilities: () => ({}),
    applyConstraints: async () => {},
  })
  // The cast hides that only the members above exist; `clone`, for one, would be undefined.
  return stub as unknown as MediaStreamTrack
}

/** A video that the engine draws. Playing it into an element makes that element a tile. */
export class NativeVideoTrack implements RemoteVideoTrack {
  readonly trackMediaType = 'video'
  readonly isNativeVideo = true
  frameSize: FrameSize | null = null
  hasFrame = false
  readonly #uid: number
  /**
   * The arrow delays the call. This field is set before the camera's subclass has its owner, which
   * describePicture there needs.
   */
  readonly #stub = createNativeTrackStub('video', () => this.describePicture())
  readonly #listeners = new Listeners<Record<string, []>>()
  #tile: ReturnType<typeof registerNativeTile> | null = null

  constructor(uid: number) {
    this.#uid = uid
  }

  get isPlaying(): boolean {
    return this.#tile !== null
  }

  get playerElement(): HTMLElement | null {
    return this.#tile?.element ?? null
  }

  getUserId = () => this.#uid
  getMediaStreamTrack = () => this.#stub
  on = (event: string, listener: () => void) => this.#listeners.on(event, listener)
  off = (event: string, listener: () => void) => this.#listeners.off(event, listener)

  play(element: HTMLElement, { fit, mirror = false }: PlayOptions = {}) {
    // Any fit other than 'contain' is drawn as 'cover'.
    const render = { fit: fit === 'contain' ? fit : 'cover', mirror } as const
    // Playing into the same element again only updates how it is drawn. A different element first
    // releases the old tile, so a track holds one tile at most.
    if (this.#tile?.element === element) return this.#tile.setRender(render)
    this.stop()
    this.#tile = registerNativeTile(element, this.#uid, render)
  }

  /**
   * Releases the tile but leaves the stub live, so the track can be played again. Calling it twice
   * does no harm; close() also ends the stub.
   */
  stop() {
    this.#tile?.release()
    this.#tile = null
  }

  close() {
    this.stop()
    this.#stub.stop()
  }

  /** Surfaces have no video element to measure, and hear of a new size from the track. */
  noteSize({ width, height }: FrameSize) {
    this.frameSize = { width, height }
    this.#stub.dispatchEvent(new Event('resize'))
  }

  noteFrame(size: FrameSize) {
    // Size and flag are set before listeners hear of the frame, so they can read both at once.
    this.noteSize(size)
    this.hasFrame = true
    this.#listeners.tell('first-frame-decoded')
  }

  protected describePicture(): MediaTrackSettings {
    return this.frameSize ?? {}
  }
}

interface CameraOwner {
  readonly facesUser: boolean
  setNativeEncoder(configuration: EncoderConfiguration): Promise<void>
  focusNativeCamera(x: number, y: number): void
}

/** The own camera. */
export class NativeCameraTrack extends NativeVideoTrack {
  readonly #owner: CameraOwner

  constructor(owner: CameraOwner) {
    super(NATIVE_LOCAL_UID)
    this.#owner = owner
  }

  setEncoderConfiguration = (configuration: EncoderConfiguration) =>
    this.#owner.setNativeEncoder(configuration)
  focusAt = (x: number, y: number) => this.#owner.focusNativeCamera(x, y)

  /** The frames' shape at the camera's full size: their own size would keep a picture small. */
  protected override describePicture(): MediaTrackSettings {
    // Before the first frame the camera's full portrait size stands in.
    const { width, height } = this.frameSize ?? CAMERA_SIZE
    // Brings the longer side to 1280 and keeps the shape: a frame of 180 by 320 is scaled by 4 and
    // reported as 720 by 1280, and one of 320 by 180 as 1280 by 720.
    const scale = CAMERA_SIZE.height / Math.max(width, height)
    const facingMode = this.#owner.facesUser ? 'user' : 'environment'
    return { width: Math.round(width * scale), height: Math.round(height * scale), facingMode }
  }
}

/** Controls a sound that the engine does not play by itself. */
export interface PlaybackHooks {
  setPlaying(isPlaying: boolean): void
  setVolume(volume: number): void
  isConfirmed(): boolean
  hasFailed(): boolean
  retry(): void
}

/** Mirrors a sound that the engine plays. */
export class NativeAudioTrack implements RemoteAudioTrack {
  readonly trackMediaType = 'audio'
  isPlaying = false
  readonly #uid: number
  /**
   * Null for a sound that the engine plays by itself. Such a track reports its playback as
   * confirmed and not failed, and ignores volume and retries.
   */
  readonly #hooks: PlaybackHooks | null
  readonly #stub = createNativeTrackStub('audio')
  #heard = { level: 0, at: 0 }

  constructor(uid: number, hooks: PlaybackHooks | null) {
    this.#uid = uid
    this.#hooks = hooks
  }

  getUserId = () => this.#uid
  getMediaStreamTrack = () => this.#stub
  getVolumeLevel = () => (Date.now() - this.#heard.at <= NATIVE_AUDIO_LEVEL_HOLD_MS ? this.#heard.level : 0)
  play = () => this.#setPlaying(true)
  stop = () => this.#setPlaying(false)
  setVolume = (volume: number) => this.#hooks?.setVolume(volume)
  /** The route of the call decides where it plays. */
  setPlaybackDevice = async () => {}
  isPlaybackConfirmed = () => this.#hooks?.isConfirmed() ?? true
  hasPlaybackFailed = () => this.#hooks?.hasFailed() ?? false
  retryPlayback = () => this.#hooks?.retry()

  noteLevel(level: number) {
    // The time is kept with the level because getVolumeLevel judges its age. Dividing by the
    // engine's maximum gives the page a fraction.
    this.#heard = { level: level / NATIVE_AUDIO_LEVEL_MAX, at: Date.now() }
  }

  #setPlaying(isPlaying: boolean) {
    // The flag changes before the hooks run, so they already see the new state on the track.
    this.isPlaying = isPlaying
    this.#hooks?.setPlaying(isPlaying)
  }
}
