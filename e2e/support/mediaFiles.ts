/*
 * Makes a PDF, a WAV sound and a WebM video in memory, and uploads such a file to the platform.
 * PDF and sound are built right here in Node. A video takes a detour: the browser page draws and
 * encodes the frames, they come back as plain numbers, and this side packs them into WebM. The
 * result has the same shape each time, so it fits a file chooser as well as storeFile.
 */
import { BufferTarget, EncodedPacket, EncodedVideoPacketSource, Output, WebMOutputFormat } from 'mediabunny'
import type { Page } from 'playwright-core'
import { writePdf } from '../../local-platform/services/decks/writePdf'

/** Real files for tests and measurements, made on the spot. Each is what a file chooser takes. */
export interface TestFile {
  name: string
  mimeType: string
  buffer: Buffer
}

const FRAMES_PER_SECOND = 5
const PICTURE = { width: 320, height: 180 }

export function makePdf(name: string, pages: number): TestFile {
  const slides = Array.from({ length: pages }, (_, index) => ({
    title: `Chapter ${index + 1}`,
    lines: ['Revenue grew in every region', 'Three new products shipped', 'What comes next'],
  }))
  return { name, mimeType: 'application/pdf', buffer: writePdf(slides) }
}

/** A steady tone. */
export function makeSound(name: string, seconds: number): TestFile {
  const rate = 8000
  // One unsigned byte per sample, with silence at 128, so the wave runs from 88 to 168. It repeats
  // about every 25 samples, which at 8000 a second is a tone near 318 Hz.
  const samples = Buffer.from(
    Array.from({ length: rate * seconds }, (_, index) => 128 + 40 * Math.sin(index / 4)),
  )
  // 44 bytes, with dots where the numbers below go. The places in words count from the start of
  // this text, so its length must not change.
  const header = Buffer.from('RIFF....WAVEfmt ....................data....')
  // Two places hold a pair of 16-bit values, low half first: at 20 format 1 and one channel, at 32
  // one byte per sample and 8 bits. Two seconds give 16000 samples, so 16036 at place 4.
  const words = {
    4: 36 + samples.length,
    16: 16,
    20: 0x1_0001,
    24: rate,
    28: rate,
    32: 0x8_0001,
    40: samples.length,
  }
  for (const [place, word] of Object.entries(words)) header.writeUInt32LE(word, Number(place))
  return { name, mimeType: 'audio/wav', buffer: Buffer.concat([header, samples]) }
}

/**
 * The inner function runs in the page and cannot see this module's constants, so they travel as
 * its argument.
 */
const encodeFrames = (page: Page, seconds: number) =>
  page.evaluate(
    async ({ width, height, count, rate }) => {
      const frames: { bytes: number[]; type: 'key' | 'delta' }[] = []
      const encoder = new VideoEncoder({
        error: reportError,
        output(chunk) {
          const bytes = new Uint8Array(chunk.byteLength)
          chunk.copyTo(bytes)
          // Spread into an ordinary array for the way back from the page to Node.
          frames.push({ bytes: [...bytes], type: chunk.type })
        },
      })
      encoder.configure({ codec: 'vp8', width, height, bitrate: 40_000, framerate: rate })
      const canvas = new OffscreenCanvas(width, height)
      const pen = Object.assign(canvas.getContext('2d')!, {
        font: 'bold 64px sans-serif',
        textAlign: 'center',
      })
      for (let index = 0; index < count; index += 1) {
        pen.fillStyle = '#24507a'
        pen.fillRect(0, 0, width, height)
        pen.fillStyle = 'white'
        pen.fillText(String(Math.floor(index / rate)), width / 2, height / 2 + 22)
        // Timestamps are in microseconds: at five frames a second, frame 3 is at 600000 and frame
        // 7 shows the number 1.
        const frame = new VideoFrame(canvas, { timestamp: (index * 1e6) / rate })
        // A key frame every two seconds, that is at frames 0, 10, 20.
        encoder.encode(frame, { keyFrame: index % (rate * 2) === 0 })
        frame.close()
      }
      // Encoding goes on in the background; without this wait the last frames could be missing.
      await encoder.flush()
      return frames
    },
    { ...PICTURE, count: seconds * FRAMES_PER_SECOND, rate: FRAMES_PER_SECOND },
  )

/** A silent video that shows its own seconds. The page, any of the application, encodes it. */
export async function makeVideo(page: Page, name: string, seconds: number): Promise<TestFile> {
  const target = new BufferTarget()
  const output = new Output({ format: new WebMOutputFormat(), target })
  const track = new EncodedVideoPacketSource('vp8')
  output.addVideoTrack(track)
  await output.start()
  const decoderConfig = { codec: 'vp8', codedWidth: PICTURE.width, codedHeight: PICTURE.height }
  // Time is worked out from the position alone, now in seconds: packet 3 starts at 0.6 and lasts
  // 0.2. This needs one chunk for each frame, in order.
  for (const [index, { bytes, type }] of (await encodeFrames(page, seconds)).entries()) {
    const packet = new EncodedPacket(
      Uint8Array.from(bytes),
      type,
      index / FRAMES_PER_SECOND,
      1 / FRAMES_PER_SECOND,
    )
    await track.add(packet, { decoderConfig })
  }
  // The target has its buffer only after this.
  await output.finalize()
  return { name, mimeType: 'video/webm', buffer: Buffer.from(target.buffer!) }
}

/** Stores a file as the token's owner and returns its address. */
export async function storeFile(
  origin: string,
  token: string,
  { name, mimeType, buffer }: TestFile,
): Promise<string> {
  const body = new FormData()
  body.append('file', new Blob([new Uint8Array(buffer)], { type: mimeType }), name)
  // No Content-Type is set, because fetch must add the form's boundary to it.
  const answer = await fetch(`${origin}/api/upload/single`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}` },
    body,
  })
  return ((await answer.json()) as { file_url: string }).file_url
}
