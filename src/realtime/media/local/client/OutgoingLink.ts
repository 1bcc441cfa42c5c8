/*
 * Opens a peer connection to one other client and keeps what it sends in line with the latest
 * wanted tracks. The first `deliver` creates the transceivers and sends an offer; the answer and
 * the candidates come back through `take`, and later deliveries change tracks and encodings on the
 * same senders. Both methods put their work into one queue of steps. A failed step or connection
 * is reported through `onBroken`, unless the link has been closed.
 */
import type { Handshake } from '@protocol/mediaSignaling'
import { logger } from '@/lib/logging/logger'
import type { PictureEncoding } from './chooseEncoding'
import { createPeerConnection, raiseQuality, sendCandidates, StepQueue } from './connectPages'

interface SentSound {
  track: MediaStreamTrack
  maxKbps?: number | undefined
}

export interface SentPicture extends PictureEncoding {
  track: MediaStreamTrack
}

export interface SentTracks {
  audio: SentSound | null
  video: SentPicture | null
}

interface LinkOptions {
  codec: 'vp8' | 'h264'
  send: (step: Handshake) => void
  onBroken: () => void
  onConnected: () => void
}

const START_KBPS = 1_500

/**
 * What one other client gets from this one. Sound and picture have their transceivers from the
 * start, so starting or stopping one needs no new handshake.
 */
export class OutgoingLink {
  readonly id = crypto.randomUUID()
  readonly connection = createPeerConnection()
  readonly #options: LinkOptions
  readonly #steps = new StepQueue((error) => this.#fail(error))
  /**
   * Null until `#open` has added the transceivers, which is how a step tells the first delivery
   * from later ones.
   */
  #lanes: { audio: RTCRtpSender; video: RTCRtpSender } | null = null
  #wanted: SentTracks = { audio: null, video: null }
  #isClosed = false

  constructor(options: LinkOptions) {
    this.#options = options
    sendCandidates(this.connection, this.id, options.send)
    this.connection.addEventListener('connectionstatechange', () => {
      const { connectionState } = this.connection
      if (connectionState === 'connected') options.onConnected()
      if (connectionState === 'failed' && !this.#isClosed) options.onBroken()
    })
  }

  /** The latest wish counts; those in between are never carried out. */
  deliver(delivery: SentTracks) {
    this.#wanted = delivery
    this.#steps.next(async () => {
      // Compares the objects themselves: if B is delivered before the step for A runs, `#wanted`
      // is B and the step for A ends here.
      if (this.#wanted !== delivery || this.#isClosed) return
      if (this.#lanes) await this.#changeLanes(this.#lanes, delivery)
      else await this.#open(delivery)
    })
  }

  take({ description, candidate }: Handshake) {
    this.#steps.next(async () => {
      if (this.#isClosed) return
      if (description?.sdp) {
        // The start rate stays within the limit of the picture: a limit of 800 gives 800, while
        // 4,000 or no limit gives 1,500.
        const startKbps = Math.min(START_KBPS, this.#wanted.video?.maxKbps ?? START_KBPS)
        const sdp = raiseQuality(description.sdp, startKbps)
        await this.connection.setRemoteDescription({ type: 'answer', sdp })
        // Uses `#wanted`, which may be newer than the delivery that the offer was made from.
        if (this.#lanes) await this.#changeLanes(this.#lanes, this.#wanted)
      } else if (candidate) await this.connection.addIceCandidate(candidate)
    })
  }

  close() {
    this.#isClosed = true
    this.connection.close()
  }

  async #open(delivery: SentTracks) {
    const { audio, video } = delivery
    // One stream for both, so that the other page keeps lips and words together.
    const streams = [new MediaStream()]
    // Without a track the kind alone creates the transceiver, so there is a sender that can take a
    // track later.
    const sound = this.connection.addTransceiver(audio?.track ?? 'audio', { direction: 'sendonly', streams })
    const picture = this.connection.addTransceiver(video?.track ?? 'video', {
      direction: 'sendonly',
      streams,
      sendEncodings: [video ? toEncoding(video) : {}],
    })
    // Has to come before `createOffer`, because the preferences decide the order of codecs in the
    // offer.
    preferCodec(picture, this.#options.codec)
    this.#lanes = { audio: sound.sender, video: picture.sender }
    const offer = await this.connection.createOffer()
    await this.connection.setLocalDescription(offer)
    this.#options.send({ link: this.id, description: { type: 'offer', sdp: offer.sdp ?? '' } })
  }

  async #changeLanes(lanes: { audio: RTCRtpSender; video: RTCRtpSender }, { audio, video }: SentTracks) {
    await Promise.all([putTrack(lanes.audio, audio?.track), putTrack(lanes.video, video?.track)])
    // Browsers refuse this before the other page has answered. It is repeated after the answer.
    if (!this.connection.remoteDescription) return
    if (audio) await changeEncoding(lanes.audio, { maxBitrate: toBits(audio.maxKbps) })
    if (video) await changeEncoding(lanes.video, toEncoding(video))
  }

  #fail(error: unknown) {
    if (this.#isClosed) return
    logger.warn('[Media] A connection to another page failed:', error)
    this.#options.onBroken()
  }
}

/**
 * A limit of 0 counts as none, like undefined; 64 becomes 64,000.
 */
const toBits = (kbps: number | undefined) => (kbps ? kbps * 1000 : undefined)

function toEncoding({ scaleDownBy, frameRate, maxKbps }: SentPicture): RTCRtpEncodingParameters {
  const encoding: RTCRtpEncodingParameters = { scaleResolutionDownBy: scaleDownBy }
  if (frameRate) encoding.maxFramerate = frameRate
  if (maxKbps) encoding.maxBitrate = maxKbps * 1000
  return encoding
}

async function putTrack(lane: RTCRtpSender, track: MediaStreamTrack | undefined) {
  // An empty sender has the track null, so undefined is turned into null before comparing.
  // Otherwise an empty lane would be replaced needlessly each time.
  if (lane.track !== (track ?? null)) await lane.replaceTrack(track ?? null)
}

async function changeEncoding(
  lane: RTCRtpSender,
  wanted: { maxBitrate?: number | undefined; maxFramerate?: number; scaleResolutionDownBy?: number },
) {
  // `setParameters` accepts only the object from a recent `getParameters`, so that object is
  // changed in place and handed back.
  const parameters = lane.getParameters()
  const [encoding] = parameters.encodings
  if (!encoding) return
  const { maxBitrate, maxFramerate, scaleResolutionDownBy } = wanted
  // Spares the call if nothing differs. A missing scale equals 1, full size.
  const isSame =
    encoding.maxBitrate === maxBitrate &&
    encoding.maxFramerate === maxFramerate &&
    (encoding.scaleResolutionDownBy ?? 1) === (scaleResolutionDownBy ?? 1)
  if (isSame) return
  for (const [name, value] of Object.entries({ maxBitrate, maxFramerate, scaleResolutionDownBy })) {
    // Removing the entry lifts an earlier limit. If undefined values were just skipped, the old
    // limit would stay in force.
    if (value === undefined) Reflect.deleteProperty(encoding, name)
    else Object.assign(encoding, { [name]: value })
  }
  await lane.setParameters(parameters)
}

function preferCodec(lane: RTCRtpTransceiver, codec: 'vp8' | 'h264') {
  const codecs = RTCRtpSender.getCapabilities('video')?.codecs ?? []
  const isWanted = ({ mimeType }: RTCRtpCodec) => mimeType.toLowerCase() === `video/${codec}`
  const wanted = codecs.filter(isWanted)
  // The other codecs stay behind the wanted one, so the two pages can still agree if the other
  // side lacks it. If this browser does not list the wanted codec, its own order remains.
  if (wanted.length > 0) lane.setCodecPreferences([...wanted, ...codecs.filter((other) => !isWanted(other))])
}
