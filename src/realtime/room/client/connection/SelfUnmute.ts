import type { HostControls } from '@protocol/room/records'
import { sendWithAnswer } from '../../delivery/sendWithAnswer'
import type { RoomCore } from '../RoomCore'
import { Timer } from './Timer'

const ANSWER_WAIT_MS = 5_000
const AFTER_CONNECT_MS = 1_500
const RETRIES_MS = [3_000, 6_000]

/** The user has lifted a host's mute, and the room does not know it yet. */
interface PendingUnmute {
  forceMuteVersion: number
  muteAllVersion: number
  wasMuteAll: boolean
  /** A later mute came: the microphone may not come back by itself. */
  restoreVoided: boolean
  /** The room repeated the old mute, and the page obeyed it. */
  remutedByReplay: boolean
}

/**
 * Tells the room that a mute was lifted, even after a lost connection: it would repeat the mute.
 */
export class SelfUnmute {
  readonly #room: RoomCore
  readonly #timer: Timer
  #pending: PendingUnmute | null = null
  /** The newest mute that this page heard of. */
  #heardVersion = 0

  constructor(room: RoomCore) {
    this.#room = room
    this.#timer = new Timer(room.stay)
  }

  readonly arm = (): void => {
    const { forceMuteVersion = 0, muteAllVersion = 0, muteAll } = this.#room.store.get().hostControls
    this.#pending = {
      forceMuteVersion: Math.max(this.#heardVersion, forceMuteVersion),
      muteAllVersion,
      wasMuteAll: muteAll,
      restoreVoided: false,
      remutedByReplay: false,
    }
    this.#tell(0, RETRIES_MS)
  }

  readonly voidRestore = (): void => {
    if (this.#pending) Object.assign(this.#pending, { restoreVoided: true, remutedByReplay: false })
  }

  /** Call it when a host has muted this person, or when the room repeats an old mute. */
  noteMuted(version: number): void {
    this.#heardVersion = Math.max(this.#heardVersion, version)
    const pending = this.#pending
    if (!pending) return
    if (version > pending.forceMuteVersion) this.#pending = null
    else if (version === pending.forceMuteVersion && version > 0 && !pending.restoreVoided)
      pending.remutedByReplay = true
  }

  noteAttendeesMuted(version: number): void {
    this.#heardVersion = Math.max(this.#heardVersion, version)
    this.voidRestore()
    if (this.#pending?.forceMuteVersion === 0) this.#pending = null
  }

  noteHostControls({ muteAll, muteAllVersion }: HostControls): void {
    const pending = this.#pending
    if (!pending || !muteAll) return
    const isNewer =
      muteAllVersion === undefined ? !pending.wasMuteAll : muteAllVersion > pending.muteAllVersion
    if (isNewer) this.voidRestore()
  }

  noteConnected(): void {
    this.#tell(AFTER_CONNECT_MS, RETRIES_MS)
  }

  #tell(delayMs: number, [nextMs, ...laterMs]: readonly number[]): void {
    const pending = this.#pending
    const room = this.#room
    if (!pending) return
    this.#timer.start(delayMs, () => {
      if (this.#pending !== pending || !room.socket.connected) return
      void this.#send(pending).then((isSettled) => {
        if (!isSettled && nextMs !== undefined && this.#pending === pending) this.#tell(nextMs, laterMs)
      })
    })
  }

  async #send(pending: PendingUnmute): Promise<boolean> {
    const { socket, inputs, handlers } = this.#room
    const unmuted = { meetingId: inputs.meetingId, forceMuteVersion: pending.forceMuteVersion }
    const answer = await sendWithAnswer(socket, 'meeting-state:self-unmuted', unmuted, ANSWER_WAIT_MS)
    const isOverruled = answer?.code === 'host_microphone_locked' || answer?.code === 'mute_superseded'
    if (!answer || (answer.ok === false && !isOverruled)) return false
    if (this.#pending !== pending) return true
    this.#pending = null
    if (!isOverruled && pending.remutedByReplay && !pending.restoreVoided) handlers.onSelfUnmuteRestore?.()
    return true
  }
}
