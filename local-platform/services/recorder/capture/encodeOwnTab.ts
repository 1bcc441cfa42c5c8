import type { CapturedPacket, CaptureFormat } from './packets'

/** Size, rate and weight of the captured picture. */
export const PICTURE = { width: 1280, height: 720, framerate: 30, bitrate: 2_000_000 }

/** The functions by which the platform and its browser call each other. */
export interface CaptureBridge {
  halvoDeliver: (packets: CapturedPacket[], format: CaptureFormat) => Promise<void>
  halvoCaptureFailed: (reason: string) => Promise<void>
  halvoAskForKeyFrame?: () => void
}

declare const MediaStreamTrackProcessor: new <Frame>(source: {
  track: MediaStreamTrack | undefined
  maxBufferSize: number
}) => { readable: ReadableStream<Frame> }

/**
 * Captures its own tab and sends encoded picture and sound several times a second. The function is
 * sent to the browser as text, so it can't use anything outside of itself.
 */
export async function encodeOwnTab(picture: typeof PICTURE): Promise<void> {
  /** Two of these fit into a stream's segment, and a clip is cut at most this much early. */
  const KEY_FRAME_EVERY_MS = 900
  /** A still tab sends no frames. */
  const REPEAT_FRAME_AFTER_MS = 200
  const LONGEST_SOUND_GAP_MS = 60
  /** Opus sound is always played at this rate, whatever the source had. */
  const USUAL_SAMPLE_RATE = 48_000
  const RATE_IN_OPUS_HEADER = 12

  const bridge = globalThis as unknown as CaptureBridge
  const error = (failure: unknown) => void bridge.halvoCaptureFailed(String(failure))
  const unprocessed = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }
  const tab = await navigator.mediaDevices.getDisplayMedia({
    video: { width: picture.width, height: picture.height, frameRate: picture.framerate },
    audio: { ...unprocessed, channelCount: 2 },
    preferCurrentTab: true,
  } as DisplayMediaStreamOptions)
  // The machine decides on the sample rate. With a wrong one, voices sound too high or too low.
  const { sampleRate = USUAL_SAMPLE_RATE } = tab.getAudioTracks()[0]?.getSettings() ?? {}
  const sound = { sampleRate, numberOfChannels: 2, bitrate: 128_000 }
  const startedAt = performance.now()
  const elapsedMs = () => performance.now() - startedAt
  const format: Partial<CaptureFormat> = {}
  const packets: CapturedPacket[] = []
  let keyAtMs = -Infinity

  function keep(track: CapturedPacket['track'], chunk: EncodedVideoChunk | EncodedAudioChunk) {
    const data = new Uint8Array(chunk.byteLength)
    chunk.copyTo(data)
    const durationMs = (chunk.duration ?? 0) / 1000
    packets.push({ track, isKey: chunk.type === 'key', atMs: chunk.timestamp / 1000, durationMs, data })
  }

  function readFrames<Frame>(
    track: MediaStreamTrack | undefined,
    waiting: number,
    write: (frame: Frame) => void,
  ) {
    const { readable } = new MediaStreamTrackProcessor<Frame>({ track, maxBufferSize: waiting })
    readable.pipeTo(new WritableStream({ write })).then(() => error('The tab is no longer captured.'), error)
  }

  /** Buffers can't be sent to the platform, so they are converted to lists of bytes. */
  const portable = <Config extends AudioDecoderConfig | VideoDecoderConfig>(config: Config): Config => ({
    ...config,
    description: config.description && new Uint8Array(config.description as ArrayBuffer),
  })

  /** Players refuse a stream whose header names the rate of its source. */
  function describeOpus(config: AudioDecoderConfig): AudioDecoderConfig {
    const { description } = portable(config)
    const header = description as Uint8Array<ArrayBuffer> | undefined
    if (header) new DataView(header.buffer).setUint32(RATE_IN_OPUS_HEADER, USUAL_SAMPLE_RATE, true)
    return { ...config, sampleRate: USUAL_SAMPLE_RATE, description: header }
  }

  async function encodePicture() {
    // H.264 is the cheapest to encode and plays everywhere, but some builds of the browser lack it.
    const avc = { ...picture, codec: 'avc1.42001f', latencyMode: 'realtime' } as const
    const codec = (await VideoEncoder.isConfigSupported(avc)).supported ? 'avc' : 'vp9'
    const encoder = new VideoEncoder({
      error,
      output(chunk, { decoderConfig } = {}) {
        if (decoderConfig) format.video ??= { codec, decoderConfig: portable(decoderConfig) }
        keep('video', chunk)
      },
    })
    encoder.configure(codec === 'avc' ? avc : { ...avc, codec: 'vp09.00.31.08' })
    let latest: VideoFrame | undefined
    let frameAtMs = -Infinity
    const isKeyDue = () => elapsedMs() - keyAtMs >= KEY_FRAME_EVERY_MS
    const encodeLatest = () => {
      // A busy machine loses frames instead of falling behind.
      if (!latest || encoder.encodeQueueSize > 2 || elapsedMs() - frameAtMs < 5) return
      const keyFrame = isKeyDue()
      frameAtMs = elapsedMs()
      if (keyFrame) keyAtMs = frameAtMs
      const frame = new VideoFrame(latest, { timestamp: frameAtMs * 1000, duration: 1e6 / picture.framerate })
      encoder.encode(frame, { keyFrame })
      frame.close()
    }
    readFrames<VideoFrame>(tab.getVideoTracks()[0], 1, (frame) => {
      latest?.close()
      latest = frame
      encodeLatest()
    })
    setInterval(() => (isKeyDue() || elapsedMs() - frameAtMs >= REPEAT_FRAME_AFTER_MS) && encodeLatest(), 50)
    bridge.halvoAskForKeyFrame = () => void (keyAtMs = -Infinity)
  }

  async function encodeSound() {
    const aac = { ...sound, codec: 'mp4a.40.2' }
    const codec = (await AudioEncoder.isConfigSupported(aac)).supported ? 'aac' : 'opus'
    const encoder = new AudioEncoder({
      error,
      output(chunk, { decoderConfig } = {}) {
        const describe = codec === 'opus' ? describeOpus : portable
        if (decoderConfig) format.audio ??= { codec, decoderConfig: describe(decoderConfig) }
        keep('audio', chunk)
      },
    })
    encoder.configure(codec === 'aac' ? aac : { ...aac, codec: 'opus' })
    let samples = 0
    let clockShiftMs = Infinity
    const encodedMs = () => (samples * 1000) / sound.sampleRate
    const encode = (numberOfFrames: number, source?: AudioData) => {
      const data = new Float32Array(numberOfFrames * sound.numberOfChannels)
      for (let plane = 0; source && plane < sound.numberOfChannels; plane += 1) {
        const planeIndex = Math.min(plane, source.numberOfChannels - 1)
        source.copyTo(data.subarray(plane * numberOfFrames), { planeIndex, format: 'f32-planar' })
      }
      const timestamp = encodedMs() * 1000
      const piece = new AudioData({ ...sound, format: 'f32-planar', numberOfFrames, timestamp, data })
      encoder.encode(piece)
      piece.close()
      samples += numberOfFrames
    }
    // The encoder counts samples, not time. So missing sound is replaced by silence: otherwise
    // voices would drift away from the picture.
    readFrames<AudioData>(tab.getAudioTracks()[0], 500, (piece) => {
      // The difference between the clocks is measured with the piece that arrived fastest. While a
      // page opens, the first ones are late.
      clockShiftMs = Math.min(clockShiftMs, elapsedMs() - piece.timestamp / 1000)
      const gapMs = piece.timestamp / 1000 + clockShiftMs - encodedMs()
      if (gapMs > LONGEST_SOUND_GAP_MS) encode(Math.round((gapMs * sound.sampleRate) / 1000))
      if (gapMs > -LONGEST_SOUND_GAP_MS) encode(piece.numberOfFrames, piece)
      piece.close()
    })
  }

  await Promise.all([encodePicture(), encodeSound()])
  setInterval(() => {
    const { video, audio } = format
    if (!video || !audio) {
      // The room learns with the first delivery that it is recorded. Earlier packets are dropped.
      packets.length = 0
      keyAtMs = -Infinity
      return
    }
    if (packets.length === 0) return
    const inOrder = packets.splice(0).sort((one, other) => one.atMs - other.atMs)
    void bridge.halvoDeliver(inOrder, { video, audio })
  }, 200)
}
