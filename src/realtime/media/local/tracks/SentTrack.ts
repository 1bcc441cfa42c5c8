import type { SendState } from '@protocol/mediaSignaling'
import type { MediaUid } from '@protocol/mediaUids'
import { Listeners } from '../../Listeners'
import { MediaError } from '../../mediaErrors'
import type { LocalTrack, LocalTrackEvents, MediaType } from '../../tracks'
import { playFault } from '../pageFaults'

/** A client that sends a track and wants to hear when something about it changes. */
export interface TrackUser {
  /** Resolves when the others in the channel are told. */
  onTrackState: () => Promise<void>
  onTrackOutput: () => void
  readonly ids: { uid: MediaUid | null; channel: string | null }
}

/** Opens the device once more, as it was opened the first time. */
export type OpenCapture = (deviceId?: string) => Promise<MediaStreamTrack>

/**
 * What a microphone and a camera have in common: a capture, and what of it is sent. The members with an underscore
 * have the names that the vendor's tracks have (see `trackInternals`).
 */
export abstract class SentTrack implements LocalTrack {
  abstract readonly trackMediaType: MediaType
  abstract readonly isPlaying: boolean
  readonly users = new Set<TrackUser>()
  readonly #events = new Listeners<LocalTrackEvents>()
  readonly #openCapture: OpenCapture | null
  #isEnabled = true
  /** The device chosen last; until then, the one it was opened with. */
  #deviceId: string | undefined
  #lastStep: Promise<unknown> = Promise.resolve()
  _originMediaStreamTrack: MediaStreamTrack
  _muted = false
  _isClosed = false

  constructor(capture: MediaStreamTrack, openCapture: OpenCapture | null) {
    this._originMediaStreamTrack = capture
    this.#openCapture = openCapture
    capture.addEventListener('ended', this.#onEnded)
  }

  get muted(): boolean {
    return this._muted
  }

  get enabled(): boolean {
    return this.#isEnabled
  }

  get sendState(): SendState {
    if (!this.#isEnabled) return 'disabled'
    return this._muted ? 'muted' : 'on'
  }

  abstract getMediaStreamTrack(): MediaStreamTrack
  abstract stop(): void
  /** The capture is another one now. */
  protected abstract onCapture(): void

  async setMuted(muted: boolean): Promise<void> {
    this.#needOpen()
    const [user] = this.users
    await playFault({ on: 'setMuted', ...user?.ids })
    if (this._muted === muted) return
    this._muted = muted
    this.#darken()
    await this.#tellState()
  }

  setEnabled(enabled: boolean): Promise<void> {
    return this.#inTurn(async () => {
      if (this.#isEnabled === enabled) return
      // Only a capture that this track opened can be opened again. Others just go dark or silent.
      if (this.#openCapture) {
        if (enabled) this.useCapture(await this.#open(this.#openCapture))
        else this.#endCapture()
      }
      this.#isEnabled = enabled
      this.#darken()
      this.tellOutput()
      await this.#tellState()
    })
  }

  /** Opens another device in place of the current one. A track that is off takes it when it comes on. */
  protected switchDevice(deviceId: string): Promise<void> {
    return this.#inTurn(async () => {
      if (!this.#openCapture) throw new MediaError('NOT_SUPPORTED', 'This track has no device of its own.')
      const before = this.#deviceId
      this.#deviceId = deviceId
      if (!this.#isEnabled) return
      const capture = await this.#open(this.#openCapture).catch((error: unknown) => {
        this.#deviceId = before
        throw error
      })
      this.#endCapture()
      this.useCapture(capture)
      this.tellOutput()
    })
  }

  protected useCapture(capture: MediaStreamTrack) {
    this._originMediaStreamTrack.removeEventListener('ended', this.#onEnded)
    this._originMediaStreamTrack = capture
    this.#darken()
    capture.addEventListener('ended', this.#onEnded)
    this.onCapture()
  }

  protected tellOutput() {
    for (const user of this.users) user.onTrackOutput()
  }

  close() {
    if (this._isClosed) return
    this._isClosed = true
    this.stop()
    this.#endCapture()
    this.#events.clear()
    this.tellOutput()
  }

  on<Name extends keyof LocalTrackEvents>(event: Name, listener: () => void) {
    this.#events.on(event, listener)
  }

  off<Name extends keyof LocalTrackEvents>(event: Name, listener: () => void) {
    this.#events.off(event, listener)
  }

  /** Runs the steps one after another, because opening a device takes time. The last wish wins. */
  #inTurn(step: () => Promise<void>): Promise<void> {
    const turn = this.#lastStep.then(async () => {
      this.#needOpen()
      await step()
    })
    this.#lastStep = turn.catch(() => undefined)
    return turn
  }

  async #open(openCapture: OpenCapture): Promise<MediaStreamTrack> {
    const capture = await openCapture(this.#deviceId)
    // The track was closed while the device opened.
    if (this._isClosed) capture.stop()
    this.#needOpen()
    return capture
  }

  /** Disables the capture itself, for those who read it directly. */
  #darken() {
    this._originMediaStreamTrack.enabled = this.#isEnabled && !this._muted
  }

  #endCapture() {
    this._originMediaStreamTrack.removeEventListener('ended', this.#onEnded)
    this._originMediaStreamTrack.stop()
  }

  async #tellState() {
    await Promise.all([...this.users].map((user) => user.onTrackState()))
  }

  #needOpen() {
    if (this._isClosed) throw new MediaError('INVALID_TRACK', 'The track is closed.')
  }

  readonly #onEnded = () => this.#events.tell('track-ended')
}
