/*
 * Starts and ends the recordings of rooms, and passes on what happens in a room to the recording
 * that runs there. A recording enters the map in `start` and leaves it once its takes are dealt
 * with, so one that is still saving blocks a new one. The constructor subscribes to everything
 * that steers a recording, and also handles what an earlier run left behind.
 */
import { text } from '@/lib/language/text'
import { Refusal } from '../../ground/refusal'
import { liveOf } from '../../live/live'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Participant } from '../../live/rooms/participant'
import type { Platform } from '../../platform'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { capturesOf } from './capture/captures'
import { RoomRecording, showNoRecording } from './RoomRecording'
import { removeForgottenTakes, saveLeftTakes } from './takes'

const RESTART_MESSAGE = text(
  'The server was restarted, which ended the recording. What was recorded until then is saved.',
)

const UNRECORDED_MESSAGE = text(
  'This visit is not recorded, because its appointment does not ask for it. You can start a recording yourself.',
)

interface StartWish {
  sessionGroupId: string
  mutesNotificationSounds: boolean
}

/** The recordings that run or are being saved, at most one for each room. */
export class Recorder {
  readonly #platform: Platform
  readonly #recordings = new Map<string, RoomRecording>()
  readonly #leftTakesSaved: Promise<void>

  constructor(platform: Platform) {
    this.#platform = platform
    const { events } = platform
    events.on('room.ending', ({ data }) => void this.#recordings.get(String(data.roomId))?.stop())
    events.on('room.event-changed', ({ data }) => this.#followEvent(String(data.roomId)))
    events.on('platform.reset', () => void this.#stopAll())
    const { rooms, nextPatientCame, visitIsUnrecorded, nextTalkBegins } = liveOf(platform)
    nextPatientCame.subscribe((room, patient) => this.of(room)?.beginNextVisit(patient))
    visitIsUnrecorded.subscribe((room, nextPatient) => this.#endForVisit(room, nextPatient))
    nextTalkBegins.subscribe((room) => this.of(room)?.beginNextTalk())
    // Both calls return early unless the audience or the presence of hosts has changed since the
    // last time, so they can run at every change.
    rooms.followChanges((room) => {
      this.of(room)?.followAudience()
      this.of(room)?.followHosts()
    })
    // Nothing records yet in this new recorder, so a room whose state still says so was cut off.
    for (const room of rooms.all()) {
      if (room.state?.recording.isRecording) showNoRecording(platform, room, RESTART_MESSAGE)
    }
    events.on(['record.deleted', 'account.deleted'], ({ name, data }) => {
      if (name === 'account.deleted' || data.kind === RECORDINGS.name) void removeForgottenTakes(platform)
    })
    this.#leftTakesSaved = saveLeftTakes(platform).then(() => removeForgottenTakes(platform))
  }

  of = (room: LiveRoom): RoomRecording | undefined => this.#recordings.get(room.id)

  /** If a recording already runs, it is returned. */
  async start(room: LiveRoom, { mutesNotificationSounds, ...facts }: StartWish): Promise<RoomRecording> {
    if (this.of(room)?.at === 'saving') {
      throw new Refusal(409, 'Your previous recording is still saving.', { retryable: true })
    }
    // Nothing is awaited between this lookup and `set`, so two starts at once share one recording.
    let recording = this.of(room)
    if (!recording) {
      this.#platform.files.needSpace()
      const capture = capturesOf(this.#platform).open(room, { mutesNotificationSounds })
      const take = { ...facts, room, sid: this.#platform.records.nextId() }
      recording = new RoomRecording(this.#platform, capture, take, () => this.#recordings.delete(room.id))
      this.#recordings.set(room.id, recording)
    }
    // A stop can come while this waits for the browser, so the phase is looked at again
    // afterwards.
    if (!(await recording.opened))
      throw new Refusal(503, 'Chromium could not be started on the server. The server’s log says why.')
    if (recording.at === 'saving')
      throw new Refusal(409, 'The recording was stopped before it began.', { code: 'recording_stopped' })
    return recording
  }

  /** Settles when everything that was recorded is saved. */
  async close(): Promise<void> {
    await Promise.all([this.#stopAll(RESTART_MESSAGE), this.#leftTakesSaved])
  }

  /**
   * A recording that is already saving returns its running promise, and ignores the new message.
   */
  #stopAll = (failure?: string) =>
    Promise.all([...this.#recordings.values()].map((recording) => recording.stop(failure)))

  /** Ends the recording, also that of the visit before, and tells the doctor that this visit isn't recorded. */
  #endForVisit(room: LiveRoom, nextPatient?: Participant) {
    const recording = this.of(room)
    if (!recording || recording.at === 'saving' || !room.state) return
    // Must come before the message is set, because it shows the room as recording, which clears
    // `recordingFailure`. It also closes the running take as the earlier visit's, so the `stop`
    // below finds no take with the new patient. That `stop` gets no message, and so leaves this
    // one in place.
    if (nextPatient) recording.beginNextVisit(nextPatient)
    const at = this.#platform.clock.now()
    room.state.recordingFailure = { at, message: UNRECORDED_MESSAGE, isPlanned: true }
    void recording.stop()
  }

  #followEvent(roomId: string) {
    const recording = this.#recordings.get(roomId)
    if (!recording) return
    const launchedAt = recording.room.state?.webinarLaunchedAt ?? null
    // Only a launch time that disappears ends the recording. A change from null to a time is just
    // noted, so a recording begun in the rehearsal goes on.
    if (recording.webinarLaunchedAt !== null && launchedAt === null) void recording.stop()
    recording.webinarLaunchedAt = launchedAt
    recording.followEvent()
  }
}
