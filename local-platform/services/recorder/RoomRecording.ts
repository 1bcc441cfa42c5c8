import type { RecordingState } from '@protocol/room/records'
import { text } from '@/lib/language/text'
import { sessionsIn } from '../../events/eventRecords'
import { isDiskFull } from '../../ground/storage/database'
import { liveOf } from '../../live/live'
import { nextMoment } from '../../live/people/talks'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Participant } from '../../live/rooms/participant'
import { isLeftToGuests } from '../../live/rooms/roles'
import { isAmongItsPeople } from '../../live/session/holdEvent'
import { isOffAir } from '../../live/session/kinds'
import { speechOf } from '../../live/speech/speech'
import type { Platform } from '../../platform'
import { hasHadGuest, openRecording, stopRecording } from '../../workspace/recordings/capture/recordingLife'
import { changeRecording } from '../../workspace/recordings/changeRecording'
import type { Pause } from '../../workspace/recordings/recordingRecords'
import type { Capture, CaptureListener } from './capture/Capture'
import type { CapturedPacket, CaptureFormat } from './capture/packets'
import { RecordingFile } from './RecordingFile'
import { saveTake, takePath } from './takes'

interface TakeFacts {
  room: LiveRoom
  sid: string
  sessionGroupId: string
}

interface Take {
  id: string
  file: RecordingFile
}

type Phase =
  | { at: 'starting' }
  /** `take` is null between two takes and during a pause. */
  | { at: 'recording'; take: Take | null }
  | { at: 'saving'; saved: Promise<void> }

/**
 * New guests are recorded only some seconds after they enter. On a busy machine, the captured page
 * may still show the previous guest until then.
 */
const NEXT_GUEST_AFTER_MS = 3_000
const LOST_MESSAGE = 'The recording stopped by itself. Start it again to record what follows.'
const NEVER_BEGUN_MESSAGE = text(
  'The recording could not start, and nothing was recorded. Please start it again.',
)
const FULL_MESSAGE = text(
  'The recording stopped because the server has no space left. What was recorded until then is kept.',
)

/** Shows in a room that it isn't recorded, and tells its hosts why, if something failed. */
export function showNoRecording({ clock }: Platform, room: LiveRoom, failure?: string): void {
  if (failure && room.state) room.state.recordingFailure = { at: clock.now(), message: failure }
  show(room, { isRecording: false, recordingMode: null, startedAt: null, recordedAt: clock.now() })
}

function show(room: LiveRoom, recording: RecordingState) {
  if (!room.state) return
  // Hosts who come in later would read that the recording has failed.
  if (recording.isRecording) room.state.recordingFailure = null
  room.state.recording = { sid: null, recordingStatus: null, pausedMs: 0, pausedAt: null, ...recording }
  room.changed()
  room.tell('meeting-state:recording-changed', room.state.recording)
}

/**
 * One recording of a room, from the start of its browser until its files are in the library.
 * It may have several takes: one for each guest of a host who stays, and for a webinar one for the
 * rehearsal and one for its audience.
 */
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
  readonly #listener: CaptureListener = {
    onPacket: (packet, format) => this.#take(packet, format),
    onLost: () => this.#fail(),
  }
  readonly #stopListening: () => void
  #phase: Phase = { at: 'starting' }
  #pauses: readonly Pause[] = []
  #isOffAir: boolean
  /** Whether it is paused because guests are among themselves. */
  #awaitsHost = false
  #eventId: string | null
  /**
   * The take for a live stream's audience, while the stream is interrupted. It may continue on
   * another channel.
   */
  #setAside: { take: Take; startedAt: number; pauses: readonly Pause[] } | null = null
  #saved: Promise<unknown> = Promise.resolve()

  constructor(platform: Platform, capture: Capture, facts: TakeFacts, onSaved: () => void) {
    this.sid = facts.sid
    this.room = facts.room
    this.webinarLaunchedAt = facts.room.state?.webinarLaunchedAt ?? null
    this.#isOffAir = facts.room.state !== null && isOffAir(facts.room.state)
    this.#eventId = facts.room.state?.eventId ?? null
    this.startedAt = platform.clock.now()
    this.#platform = platform
    this.#capture = capture
    this.#facts = facts
    this.#onSaved = onSaved
    this.#stopListening = capture.listen(this.#listener)
    this.#show()
    // Starts now, so that the first words are transcribed before the browser is ready.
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
    if (phase.take) changeRecording(this.#platform, phase.take.id, { pauses })
    this.#pauses = pauses
    if (isPaused) phase.take?.file.pause()
    else {
      if (!phase.take) this.#expectTake()
      phase.take?.file.resume()
      this.#capture.skipToNow(this.#listener)
    }
    this.#show()
  }

  /**
   * A clinic's next patient has entered. The earlier recording must not contain them, and theirs
   * must not contain the earlier patient.
   */
  beginNextVisit(patient: Participant): void {
    this.#beginNextTake({ nextPatient: patient, behindMs: NEXT_GUEST_AFTER_MS })
  }

  /**
   * The next guest of a host who stays enters. If the host was only waiting for them, the current
   * take continues.
   */
  beginNextTalk(): void {
    const phase = this.#phase
    // What the last guest has said since the press isn't for the next one.
    if (phase.at === 'starting') this.#expectTake()
    if (phase.at === 'recording' && phase.take && hasHadGuest(this.#platform, phase.take.id))
      this.#beginNextTake({ behindMs: NEXT_GUEST_AFTER_MS })
  }

  /**
   * The recording for registrants must not contain what people say before the launch, or while a
   * live stream is interrupted.
   */
  followAudience(): void {
    const { state } = this.room
    if (!state || isOffAir(state) === this.#isOffAir) return
    this.#isOffAir = !this.#isOffAir
    if (this.#isOffAir && state.sessionType === 'livestream') this.#leaveAir()
    this.#beginNextTake()
    if (!this.#isOffAir) this.#returnToAir()
  }

  /**
   * Guests who stay when the last host has left may talk about the hosts, who would get the recording, and none of them
   * can stop it. It goes on once a host is back.
   */
  followHosts(): void {
    const isLeft = isLeftToGuests(this.room)
    if (isLeft === this.#awaitsHost || (isLeft && this.#pausedAt !== null)) return
    if (this.#phase.at !== 'recording') return
    this.#awaitsHost = isLeft
    this.setPaused(isLeft)
  }

  /**
   * Hosts may have opened the room alone, and recorded, before an event begins in it: its people get what is recorded from
   * then on, but nothing of a talk with somebody else that isn't over yet. What follows another event is parted by its guests.
   */
  followEvent(): void {
    const { state } = this.room
    const event = sessionsIn(this.#platform).get(state?.eventId ?? '')
    const isFirst = this.#eventId === null && state !== null && event !== null
    this.#eventId = state?.eventId ?? null
    if (isFirst && isAmongItsPeople(liveOf(this.#platform), this.room, event)) this.#beginNextTake()
  }

  #leaveAir() {
    const phase = this.#phase
    if (phase.at !== 'recording' || !phase.take) return
    const { take } = phase
    const pauses =
      this.#pausedAt === null ? [...this.#pauses, { from: this.#platform.clock.now() }] : this.#pauses
    take.file.pause()
    this.#setAside = { take, startedAt: this.startedAt, pauses }
    this.#phase = { at: 'recording', take: null }
    changeRecording(this.#platform, take.id, { pauses })
  }

  #returnToAir() {
    const before = this.#setAside
    if (!before || this.#phase.at !== 'recording') return
    const { take, startedAt, pauses } = before
    const isPaused = this.#pausedAt !== null
    const now = this.#platform.clock.now()
    this.#setAside = null
    this.startedAt = startedAt
    this.#pauses = isPaused ? pauses : pauses.map((pause) => ({ to: now, ...pause }))
    this.#phase = { at: 'recording', take }
    if (!isPaused) take.file.resume()
    changeRecording(this.#platform, take.id, { pauses: this.#pauses })
    this.#show()
  }

  #beginNextTake({ nextPatient, behindMs }: { nextPatient?: Participant; behindMs?: number } = {}) {
    const phase = this.#phase
    if (phase.at === 'saving') return
    const isPaused = this.#pausedAt !== null
    if (phase.at === 'recording' && phase.take) {
      this.#save(phase.take, nextPatient)
      this.#phase = { at: 'recording', take: null }
    }
    this.#expectTake()
    if (isPaused) this.#pauses = [{ from: this.startedAt }]
    this.#capture.skipToNow(this.#listener, behindMs)
    this.#show()
  }

  /** What is said from now on belongs to the next take, which begins with the next key frame. */
  #expectTake() {
    this.startedAt = this.#platform.clock.now()
    this.#pauses = []
  }

  /** Ends the capture at once. Resolves when everything that was captured is saved. */
  stop(failure?: string): Promise<void> {
    const phase = this.#phase
    if (phase.at === 'saving') return phase.saved
    this.#stopListening()
    if (phase.at === 'recording' && phase.take) this.#save(phase.take)
    if (this.#setAside) this.#save(this.#setAside.take)
    const saved = this.#saved.then(this.#onSaved)
    this.#phase = { at: 'saving', saved }
    showNoRecording(this.#platform, this.room, failure)
    speechOf(this.#platform).endUnneededAgent(this.room)
    return saved
  }

  #fail() {
    void this.stop(this.at === 'starting' ? NEVER_BEGUN_MESSAGE : LOST_MESSAGE)
  }

  #save(take: Take, nextPatient?: Participant) {
    const saved = this.#finish(take, nextPatient).catch((error: unknown) =>
      console.error('A recording could not be saved:', error),
    )
    this.#saved = Promise.all([this.#saved, saved])
  }

  async #finish({ id, file }: Take, nextPatient?: Participant) {
    const { state } = this.room
    const stoppedAt = state ? nextMoment(liveOf(this.#platform), state) : this.#platform.clock.now()
    const stop = () => stopRecording(this.#platform, id, this.room, { stoppedAt, nextPatient })
    try {
      // Stored now, while the session still has its chat. If the disk is full, it is tried again
      // when the file is saved.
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
      const isAwaited = this.#phase.at === 'starting' || (this.#phase.at === 'recording' && !this.#phase.take)
      if (isAwaited && packet.track === 'video' && packet.isKey && this.#pausedAt === null)
        this.#begin(format)
      if (this.#phase.at !== 'recording' || !this.#phase.take) return
      this.#noteVideoAfterPause(this.#phase.take)
      this.#phase.take.file.add(packet)
      if (packet.isKey && packet.track === 'video' && !this.#platform.files.hasSpaceToRecord())
        void this.stop(FULL_MESSAGE)
    } catch (error) {
      console.error('A recording could not begin:', error)
      this.#fail()
    }
  }

  #noteVideoAfterPause({ id }: Take) {
    const last = this.#pauses.at(-1)
    if (last?.to === undefined || last.videoFrom !== undefined) return
    this.#pauses = this.#pauses.with(-1, { ...last, videoFrom: this.#platform.clock.now() })
    changeRecording(this.#platform, id, { pauses: this.#pauses })
  }

  #begin(format: CaptureFormat) {
    const { id } = openRecording(this.#platform, this.room, { ...this.#facts, orderedAt: this.startedAt })
    const file = new RecordingFile(
      takePath(this.#platform, id),
      format,
      (error) => void this.stop(isDiskFull(error) ? FULL_MESSAGE : LOST_MESSAGE),
    )
    this.startedAt = this.#platform.clock.now()
    this.#phase = { at: 'recording', take: { id, file } }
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
