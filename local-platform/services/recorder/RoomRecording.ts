import type { RecordingState } from '@protocol/room/records'
import { text } from '@/lib/language/text'
import { isDiskFull } from '../../ground/storage/database'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import { speechOf } from '../../live/speech/speech'
import type { Platform } from '../../platform'
import { openRecording, stopRecording } from '../../workspace/recordings/capture/recordingLife'
import { changeRecording } from '../../workspace/recordings/changeRecording'
import type { Pause } from '../../workspace/recordings/recordingRecords'
import type { Capture } from './capture/Capture'
import type { CapturedPacket, CaptureFormat } from './capture/packets'
import { RecordingFile } from './RecordingFile'
import { saveTake, takePath } from './takes'

interface TakeFacts {
  room: LiveRoom
  sid: string
  sessionGroupId: string
}

type Phase =
  | { at: 'starting' }
  | { at: 'recording'; id: string; file: RecordingFile }
  | { at: 'saving'; saved: Promise<void> }

const LOST_MESSAGE = 'The recording stopped by itself. Start it again to record what follows.'
const FULL_MESSAGE = text(
  'The recording stopped because the server has no space left. What was recorded until then is kept.',
)

/** Tells a room that it is not recorded, and its hosts why, if that was not their wish. */
export function showNoRecording({ clock }: Platform, room: LiveRoom, failure?: string): void {
  if (failure && room.state) room.state.recordingFailure = { at: clock.now(), message: failure }
  show(room, { isRecording: false, recordingMode: null, startedAt: null, recordedAt: clock.now() })
}

function show(room: LiveRoom, recording: RecordingState) {
  if (!room.state) return
  room.state.recording = { sid: null, recordingStatus: null, pausedMs: 0, pausedAt: null, ...recording }
  room.changed()
  room.tell('meeting-state:recording-changed', room.state.recording)
}

/** One recording of a room, from the start of its browser until its file is in the library. */
export class RoomRecording {
  readonly sid: string
  readonly room: LiveRoom
  /** The start of the webinar that it records, which ends it too. */
  webinarLaunchedAt: number | null
  startedAt: number
  readonly #platform: Platform
  readonly #capture: Capture
  readonly #facts: TakeFacts
  readonly #onSaved: () => void
  readonly #stopListening: () => void
  #phase: Phase = { at: 'starting' }
  #pauses: readonly Pause[] = []

  constructor(platform: Platform, capture: Capture, facts: TakeFacts, onSaved: () => void) {
    this.sid = facts.sid
    this.room = facts.room
    this.webinarLaunchedAt = facts.room.state?.webinarLaunchedAt ?? null
    this.startedAt = platform.clock.now()
    this.#platform = platform
    this.#capture = capture
    this.#facts = facts
    this.#onSaved = onSaved
    this.#stopListening = capture.listen({
      onPacket: (packet, format) => this.#take(packet, format),
      onLost: () => void this.stop(LOST_MESSAGE),
    })
    this.#show()
    // Nobody waits with their first words until the browser is up.
    speechOf(platform).startAgent(this.room)
  }

  get at(): Phase['at'] {
    return this.#phase.at
  }

  get #pausedAt(): number | null {
    return this.#pauses.find(({ to }) => to === undefined)?.from ?? null
  }

  /** Whether its browser came up. */
  get opened(): Promise<boolean> {
    return this.#capture.opened
  }

  /** Pausing twice is pausing once, so a request may be repeated. */
  setPaused(isPaused: boolean): void {
    const phase = this.#phase
    if (phase.at !== 'recording' || isPaused === (this.#pausedAt !== null)) return
    const now = this.#platform.clock.now()
    const pauses = isPaused
      ? [...this.#pauses, { from: now }]
      : this.#pauses.map((pause) => ({ to: now, ...pause }))
    changeRecording(this.#platform, phase.id, { pauses })
    this.#pauses = pauses
    if (isPaused) phase.file.pause()
    else {
      phase.file.resume()
      this.#capture.askForKeyFrame()
    }
    this.#show()
  }

  /** The webinar is launched: from now on this is no rehearsal. */
  goOnAir(): void {
    if (this.#phase.at === 'recording')
      changeRecording(this.#platform, this.#phase.id, { isBackstage: false })
  }

  /** Ends the capture at once; settles when what was captured is saved. */
  stop(failure?: string): Promise<void> {
    const phase = this.#phase
    if (phase.at === 'saving') return phase.saved
    this.#stopListening()
    const saved = (phase.at === 'recording' ? this.#save(phase) : Promise.resolve())
      .catch((error: unknown) => console.error('A recording could not be saved:', error))
      .finally(this.#onSaved)
    this.#phase = { at: 'saving', saved }
    showNoRecording(this.#platform, this.room, failure)
    return saved
  }

  async #save({ id, file }: { id: string; file: RecordingFile }) {
    const stoppedAt = this.#platform.clock.now()
    const stop = () => stopRecording(this.#platform, id, this.room, stoppedAt)
    try {
      // At once, while the session has its chat. What a full disk refuses is tried again with the file.
      stop()
    } catch (error) {
      console.error('The end of a recording could not be stored yet:', String(error))
    }
    // The fragments before a failed write are still worth saving.
    await file.finish().catch((error: unknown) => console.error('A recording was cut short:', error))
    await saveTake(this.#platform, id, { stop })
  }

  #take(packet: CapturedPacket, format: CaptureFormat) {
    try {
      if (this.#phase.at === 'starting' && packet.track === 'video' && packet.isKey) this.#begin(format)
      if (this.#phase.at !== 'recording') return
      this.#phase.file.add(packet)
      if (packet.isKey && packet.track === 'video' && !this.#platform.files.hasSpaceToRecord())
        void this.stop(FULL_MESSAGE)
    } catch (error) {
      console.error('A recording could not begin:', error)
      void this.stop(LOST_MESSAGE)
    }
  }

  #begin(format: CaptureFormat) {
    const { id } = openRecording(this.#platform, this.room, { ...this.#facts, orderedAt: this.startedAt })
    const file = new RecordingFile(
      takePath(this.#platform, id),
      format,
      (error) => void this.stop(isDiskFull(error) ? FULL_MESSAGE : LOST_MESSAGE),
    )
    this.startedAt = this.#platform.clock.now()
    this.#phase = { at: 'recording', id, file }
    this.#show()
  }

  #show() {
    const pausedAt = this.#pausedAt
    const statusWhileRunning = pausedAt === null ? null : 'paused'
    show(this.room, {
      isRecording: true,
      recordingMode: 'cloud',
      sid: this.sid,
      startedAt: this.startedAt,
      recordingStatus: this.at === 'starting' ? 'starting' : statusWhileRunning,
      pausedMs: this.#pauses.reduce((sum, { from, to = from }) => sum + to - from, 0),
      pausedAt,
      updatedAt: this.#platform.clock.now(),
    })
  }
}
