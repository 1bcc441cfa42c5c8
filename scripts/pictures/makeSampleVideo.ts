/*
 * Turns the sample scenes into a WebM file in two stages. A page in headless Chromium draws each
 * frame on a canvas and compresses it with the browser's `VideoEncoder`; the script then receives
 * the compressed frames as plain data, packs them with mediabunny and writes the file. Only the
 * order of the frames carries their time across, so none may be dropped or moved between the
 * stages.
 */
import { writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { BufferTarget, EncodedPacket, EncodedVideoPacketSource, Output, WebMOutputFormat } from 'mediabunny'
import { chromium } from 'playwright-core'
import { GLAZE, POTS } from '../../local-platform/sample/pots'
import { LINE_MS, type Scene, SCENES } from '../../local-platform/sample/scenes'
import { needChromium } from '../findChromium'
import { drawPerson, LOOKS } from './drawPerson'

/**
 * Draws the only video of the sample workspace and overwrites the file. Run it after changing the
 * scenes.
 */

const SIZE = { width: 960, height: 540 }
/**
 * The page and the packing both work out times from this rate, so they have to share it.
 */
const FRAMES_PER_SECOND = 4
const FILE = fileURLToPath(new URL('../../local-platform/sample/sampleScenes.webm', import.meta.url))

/**
 * Travels into the page as JSON, so it can hold only plain data, no functions or class instances.
 */
interface Props {
  scenes: readonly Scene[]
  size: typeof SIZE
  rate: number
  lineMs: number
  looks: typeof LOOKS
  pots: typeof POTS
  glaze: string
}

/** Runs in the page, where `drawPerson` is defined, too. */
async function encodeScenes({ scenes, size: { width, height }, rate, lineMs, looks, pots, glaze }: Props) {
  // Bytes are kept as plain numbers for the way out of the page; the script makes byte arrays of
  // them again.
  const frames: { bytes: number[]; type: 'key' | 'delta' }[] = []
  const encoder = new VideoEncoder({
    error: reportError,
    output(chunk) {
      const bytes = new Uint8Array(chunk.byteLength)
      chunk.copyTo(bytes)
      frames.push({ bytes: [...bytes], type: chunk.type })
    },
  })
  encoder.configure({ codec: 'vp09.00.31.08', width, height, bitrate: 24_000, framerate: rate })
  const canvas = new OffscreenCanvas(width, height)
  const pen = canvas.getContext('2d') as unknown as CanvasRenderingContext2D
  const colors = ['#b4532a', '#2f5d62', '#e0a458']
  const box = (color: string, x: number, y: number, across: number, down: number, corner: number) => {
    pen.fillStyle = color
    pen.beginPath()
    pen.roundRect(x, y, across, down, corner)
    pen.fill()
  }
  const drawSlide = ({ title, points, pots: shown }: Scene['slides'][0]) => {
    box('#f6efe6', 24, 24, 640, 492, 18)
    pen.fillStyle = '#3a2a22'
    pen.font = '600 46px Georgia, serif'
    pen.fillText(title, 60, 106)
    pen.font = '28px sans-serif'
    points.forEach((point, index) => {
      box(colors[index] ?? '', 60, 152 + index * 48, 12, 12, 6)
      pen.fillStyle = '#5b473c'
      pen.fillText(point, 88, 167 + index * 48)
    })
    shown.forEach((pot, index) => {
      pen.save()
      // Lines the pots up from the right: a single one stands at 444, two stand at 248 and 444.
      pen.translate(640 - (shown.length - index) * 196, 284)
      pen.scale(2.1, 2.1)
      const shape = new Path2D(pots[pot])
      pen.fillStyle = '#d9b99b'
      pen.fill(shape)
      // Keeps the glaze inside the outline of the pot. The `restore` below lifts this clip before
      // the next pot.
      pen.clip(shape)
      pen.fillStyle = colors[index] ?? ''
      pen.fill(new Path2D(glaze))
      pen.restore()
    })
  }
  let encoded = 0
  // Each entry of `said` lasts `lineMs`, so the number of entries sets the length of the scene.
  const secondsOf = ({ said }: Scene) => (said.length * lineMs) / 1000
  for (const scene of scenes) {
    // The people share the slide's height of 492 with gaps of 12 between them: two get 240 each,
    // three get 156.
    const tall = (492 - 12 * (scene.people.length - 1)) / scene.people.length
    for (let count = 0; count < secondsOf(scene) * rate; count += 1) {
      const seconds = count / rate
      // Past the last line there is no speaker; then nobody's mouth moves and no frame is
      // highlighted.
      const [speaker] = scene.said[Math.floor((seconds * 1000) / lineMs)] ?? []
      pen.fillStyle = '#22302f'
      pen.fillRect(0, 0, width, height)
      drawSlide(scene.slides[seconds < secondsOf(scene) / 2 ? 0 : 1])
      scene.people.forEach((name, index) => {
        const look = looks[name]
        // Somebody without a look leaves an empty place, and the others keep theirs.
        if (!look) return
        pen.save()
        pen.translate(680, 24 + index * (tall + 12))
        const frame = new Path2D()
        frame.roundRect(0, 0, 256, tall, 14)
        // A second `save` holds only the clip. It has to end before the frame is stroked, or the
        // outer half of the line would be cut off.
        pen.save()
        pen.clip(frame)
        drawPerson(pen, 256, tall, look, seconds, name === speaker)
        pen.restore()
        pen.strokeStyle = '#e0a458'
        pen.lineWidth = 5
        if (name === speaker) pen.stroke(frame)
        // The font is set before the box, because the box gets its width from the measured name.
        pen.font = '600 14px sans-serif'
        box('#22302fcc', 10, tall - 34, pen.measureText(name).width + 18, 24, 8)
        pen.fillStyle = '#fff'
        pen.fillText(name, 19, tall - 17)
        pen.restore()
      })
      // Timestamps are in microseconds and run on through all scenes: with 8 frames encoded, the
      // next is at 2,000,000. `count` starts again instead, so each scene opens with a key frame
      // and gets another every ten seconds.
      const picture = new VideoFrame(canvas, { timestamp: (encoded * 1e6) / rate })
      encoded += 1
      // A clip begins at the key frame before its start.
      encoder.encode(picture, { keyFrame: count % (rate * 10) === 0 })
      picture.close()
      // Drawing is faster than a queue should grow, so the loop pauses while more than four
      // pictures wait for the encoder.
      while (encoder.encodeQueueSize > 4) await new Promise((next) => setTimeout(next, 5))
    }
  }
  // The encoder delivers late; without this wait the last frames would be missing from the result.
  await encoder.flush()
  return frames
}

const browser = await chromium.launch({ executablePath: needChromium(), args: ['--no-sandbox'] })
const page = await browser.newPage()
// Browsers encode only for pages of a safe origin.
await page.route('http://127.0.0.1/', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
// The route above has to exist by now, because it answers this request with an empty page.
await page.goto('http://127.0.0.1/')
const props: Props = {
  scenes: Object.values(SCENES),
  size: SIZE,
  rate: FRAMES_PER_SECOND,
  lineMs: LINE_MS,
  looks: LOOKS,
  pots: POTS,
  glaze: GLAZE,
}
/**
 * The text is one expression sequence: it defines `drawPerson`, then calls `encodeScenes`, whose
 * promise gives the result.
 */
const frames = await page.evaluate<Awaited<ReturnType<typeof encodeScenes>>>(
  // The compiler wraps functions in `__name`, which doesn't exist in the page.
  `globalThis.__name = (one) => one; ${String(drawPerson)}; (${String(encodeScenes)})(${JSON.stringify(props)})`,
)
await browser.close()

const target = new BufferTarget()
const output = new Output({ format: new WebMOutputFormat(), target })
const track = new EncodedVideoPacketSource('vp9')
output.addVideoTrack(track, { frameRate: FRAMES_PER_SECOND })
await output.start()
/**
 * Has to name the codec and size that the encoder was configured with.
 */
const decoderConfig = { codec: 'vp09.00.31.08', codedWidth: SIZE.width, codedHeight: SIZE.height }
for (const [index, { bytes, type }] of frames.entries()) {
  // The time comes from the position alone: frame 6 starts at 1.5 seconds and lasts 0.25.
  const [start, length] = [index / FRAMES_PER_SECOND, 1 / FRAMES_PER_SECOND]
  await track.add(new EncodedPacket(Uint8Array.from(bytes), type, start, length), { decoderConfig })
}
// Completes the file; the target has its buffer only after this.
await output.finalize()
writeFileSync(FILE, new Uint8Array(target.buffer ?? new ArrayBuffer()))
console.log(`${FILE}: ${Math.round((target.buffer?.byteLength ?? 0) / 1000)} kB`)
