/*
 * Turns the counters of the peer connections into a snapshot about once a second, and tells
 * network quality and volumes as events. Each measurement reads the links in both directions,
 * replaces the snapshot as a whole and, in every second round, grades the connection from loss and
 * round trip. Volumes run on a timer of their own that is started separately. `stop` ends both
 * timers and puts the empty figures back.
 */
import type { MediaUid } from '@protocol/mediaUids'
import type { Listeners } from '../../Listeners'
import type { MediaClientEvents } from '../../MediaClient'
import type {
  ConnectionStatistics,
  LocalAudioStatistics,
  LocalVideoStatistics,
  QualityGrade,
  RemoteAudioStatistics,
  RemoteVideoStatistics,
} from '../../statistics'
import { PictureTrack } from '../tracks/PictureTrack'
import { SoundTrack } from '../tracks/SoundTrack'
import type { ChannelPeople } from './ChannelPeople'
import type { RemotePerson } from './RemotePerson'
import { ReportReader, type Readings } from './ReportReader'
import type { Sending } from './Sending'

const MEASURED_EVERY_MS = 1_000
/** More than the engine's 600 ms between reports, or one that comes early would be lost. */
const VOLUME_EVERY_MS = 700
/** The grade of a connection that is broken. */
const DOWN = 6

interface Snapshot {
  connection: ConnectionStatistics
  localAudio: LocalAudioStatistics
  localVideo: LocalVideoStatistics
  remoteAudio: Record<string, RemoteAudioStatistics>
  remoteVideo: Record<string, RemoteVideoStatistics>
}

/**
 * Serves as the snapshot before and after a connection and as the base that local figures are
 * spread over, so it must not be changed in place.
 */
const NOTHING: Snapshot = {
  connection: { RTT: 0, SendBitrate: 0, RecvBitrate: 0 },
  localAudio: { sendVolumeLevel: 0, sendBitrate: 0, currentPacketLossRate: 0 },
  localVideo: {
    captureResolutionWidth: 0,
    captureResolutionHeight: 0,
    sendResolutionWidth: 0,
    sendResolutionHeight: 0,
    sendBitrate: 0,
    targetSendBitrate: 0,
    currentPacketLossRate: 0,
  },
  remoteAudio: {},
  remoteVideo: {},
}

interface Measured {
  events: Listeners<MediaClientEvents>
  sending: Sending
  receiving: ChannelPeople
  uid: () => MediaUid | null
  isConnected: () => boolean
}

/** Reads the browser's counters while the client is connected, and keeps the last figures for whoever asks. */
export class Measurements {
  snapshot = NOTHING
  readonly #measured: Measured
  readonly #reader = new ReportReader()
  #timer: ReturnType<typeof setInterval> | undefined
  #volumeTimer: ReturnType<typeof setInterval> | undefined
  /**
   * Counts finished measurements. Quality is told in the even rounds, so about every two seconds;
   * `stop` does not reset the count.
   */
  #round = 0

  constructor(measured: Measured) {
    this.#measured = measured
  }

  start() {
    // Runs again at each return to the channel. The assignment keeps a timer that is still going,
    // so there are never two.
    this.#timer ??= setInterval(() => void this.#measure(), MEASURED_EVERY_MS)
  }

  tellVolumes() {
    this.#volumeTimer ??= setInterval(() => {
      const { events, sending, receiving } = this.#measured
      const uid = this.#measured.uid()
      // The indicator can be switched on before the client has a uid. The timer then runs without
      // telling anything until there is one.
      if (uid === null) return
      const sounds = sending.published.filter((track) => track instanceof SoundTrack)
      // The loudest of the own sounds counts. The 0 is needed for the case without any, where
      // `Math.max` would give minus infinity. Levels of 0.2 and 0.5 are told as 50.
      const own = Math.max(0, ...sounds.map((track) => track.getVolumeLevel()))
      const others = receiving.people.flatMap(({ uid: other, audioTrack }) =>
        audioTrack ? [{ uid: other, level: audioTrack.getVolumeLevel() * 100 }] : [],
      )
      events.tell('volume-indicator', [{ uid, level: own * 100 }, ...others])
    }, VOLUME_EVERY_MS)
  }

  stop() {
    clearInterval(this.#timer)
    clearInterval(this.#volumeTimer)
    this.#timer = undefined
    this.#volumeTimer = undefined
    this.snapshot = NOTHING
  }

  async #measure() {
    const { sending, receiving } = this.#measured
    // This filtered copy is kept because `received` is matched to it by index below. Reading the
    // list of people again after the wait could assign figures to the wrong person.
    const people = receiving.people.filter((person) => person.network.link)
    const [sent, received] = await Promise.all([
      Promise.all(sending.links.map((link) => this.#reader.read(link.connection))),
      Promise.all(people.map(({ network }) => this.#reader.read(network.link?.connection))),
    ])
    // `stop` may have come while the counters were read. Going on would overwrite the emptied
    // snapshot with old figures.
    if (!this.#timer) return
    const arrived = people.map((person, index) => ({ person, readings: received[index] ?? {} }))
    this.snapshot = {
      connection: {
        RTT: Math.max(0, ...[...sent, ...received].map(({ roundTripMs = 0 }) => roundTripMs)),
        SendBitrate: sum(sent.map(({ sentBits = 0 }) => sentBits)),
        RecvBitrate: sum(received.map(({ receivedBits = 0 }) => receivedBits)),
      },
      localAudio: this.#localAudio(sent),
      localVideo: this.#localVideo(sent),
      remoteAudio: Object.fromEntries(
        arrived.flatMap(({ person, readings }) =>
          person.audioTrack && readings.audioIn ? [[person.uid, readings.audioIn]] : [],
        ),
      ),
      remoteVideo: Object.fromEntries(
        arrived.flatMap(({ person, readings }) =>
          person.videoTrack && readings.videoIn ? [[person.uid, readings.videoIn]] : [],
        ),
      ),
    }
    this.#round += 1
    if (this.#round % 2 !== 0) return
    this.#tellOwnQuality(sent, received)
    this.#tellQualityOf(arrived)
  }

  #tellOwnQuality(sent: readonly Readings[], received: readonly Readings[]) {
    const { events, isConnected } = this.#measured
    const { RTT } = this.snapshot.connection
    // The worst loss of all links counts. Measuring goes on while the client reconnects, and both
    // directions then get the grade 6 whatever the figures say.
    const gradeOf = (losses: readonly number[]) => (isConnected() ? grade(Math.max(0, ...losses), RTT) : DOWN)
    events.tell('network-quality', {
      uplinkNetworkQuality: gradeOf(sent.map(({ lossOut = 0 }) => lossOut)),
      downlinkNetworkQuality: gradeOf(received.map(({ lossIn = 0 }) => lossIn)),
    })
  }

  #tellQualityOf(arrived: readonly { person: RemotePerson; readings: Readings }[]) {
    const { events } = this.#measured
    for (const { person, readings } of arrived) {
      const { isLost } = person.network.member
      // Both directions get the same grade, because it comes from the one link that brings this
      // person's media. A missing reading counts as no loss and no delay.
      const quality = isLost ? DOWN : grade(readings.lossIn ?? 0, readings.roundTripMs ?? 0)
      events.tell('remote-network-quality', {
        uid: person.uid,
        uplinkNetworkQuality: quality,
        downlinkNetworkQuality: quality,
      })
    }
  }

  #localAudio(sent: readonly Readings[]): LocalAudioStatistics {
    const sound = this.#measured.sending.published.find((track) => track instanceof SoundTrack)
    const best = bestOf(sent.map(({ audioOut }) => audioOut))
    // The volume stands last so that it replaces the 0 from `NOTHING`. Without any reading `best`
    // is undefined, and spreading it leaves the zeros in place.
    return { ...NOTHING.localAudio, ...best, sendVolumeLevel: (sound?.getVolumeLevel() ?? 0) * 100 }
  }

  /** Pages can get different sizes; the best one is reported. */
  #localVideo(sent: readonly Readings[]): LocalVideoStatistics {
    const picture = this.#measured.sending.published.find((track) => track instanceof PictureTrack)
    if (!picture) return NOTHING.localVideo
    // The captured size comes from the track itself, the sent figures from the link with the
    // highest bitrate.
    const { width = 0, height = 0, frameRate } = picture._originMediaStreamTrack.getSettings()
    const best = bestOf(sent.map(({ videoOut }) => videoOut))
    return {
      ...NOTHING.localVideo,
      ...(frameRate !== undefined && { captureFrameRate: frameRate }),
      ...best,
      captureResolutionWidth: width,
      captureResolutionHeight: height,
    }
  }
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/**
 * Gives the figures with the highest bitrate, or undefined if no link has any.
 */
const bestOf = <Figures extends { sendBitrate: number }>(all: readonly (Figures | undefined)[]) =>
  all.filter((one) => one !== undefined).toSorted((one, other) => other.sendBitrate - one.sendBitrate)[0]

/** From the loss, a fraction of 1, and the time there and back. */
function grade(loss: number, roundTripMs: number): QualityGrade {
  const limits = [
    [0.01, 150],
    [0.03, 300],
    [0.08, 500],
    [0.2, 1_000],
  ] as const
  // The first row whose two limits both hold decides. A loss of 0.02 at 120 ms fails the first row
  // by its loss and gives 2; no loss at 1,200 ms fits no row and gives 5. The 6 for a broken
  // connection does not come from here.
  const place = limits.findIndex(([mostLoss, mostMs]) => loss <= mostLoss && roundTripMs <= mostMs)
  return (place < 0 ? 5 : place + 1) as QualityGrade
}
