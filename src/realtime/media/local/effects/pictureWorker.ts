/*
 * Reads camera pictures from one stream, redraws each on shared canvases and writes the result to
 * another stream. Orders arrive as messages: one sets the look, the others start or end a drawing.
 * The look is read anew for each picture, so it can change in the middle of a drawing. A video
 * background is followed by a second loop, which only keeps its newest picture for the drawing
 * loop to use. Loops are not stopped from outside; each finds out at its next picture that it has
 * been replaced.
 */
import type { TouchUpOptions } from '../../effects'
import type { PictureLook, PictureNews, PictureOrder } from './pictureMessages'

/* Draws the camera's pictures in a worker, because a hidden page stops drawing. */

type Canvas = OffscreenCanvasRenderingContext2D

/** If the average picture takes longer than this, the camera would stutter. */
const SLOWEST_MS = 30
const JUDGED_PICTURES = 60

/**
 * Null until the first look arrives; pictures are then drawn in front of the plain fallback
 * colour.
 */
let look: PictureLook | null = null
/**
 * Owned by this module, and closed when a newer picture or another look takes its place.
 */
let latestBackdrop: VideoFrame | null = null
/**
 * Counts orders to draw or rest. A drawing goes on only while its own number is the latest.
 */
let latestJob = 0
let mask: OffscreenCanvas | null = null
const page = createCanvas()
const person = createCanvas()
const soft = createCanvas()

self.onmessage = ({ data }: MessageEvent<PictureOrder>) => {
  if (data.do === 'look') {
    look = data.look
    // The last picture of a former video would otherwise stay open, and would show behind the
    // person until the new video gives one.
    latestBackdrop?.close()
    latestBackdrop = null
    if ('frames' in look) void followBackdrop(look.frames)
  } else {
    // Ends the current drawing at its next picture.
    latestJob += 1
    if (data.do === 'draw') void draw(data, latestJob)
  }
}

function createCanvas(): Canvas {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) throw new Error('This browser cannot draw outside the page.')
  return context
}

/** Every picture has to be closed: a camera that misses a few of them stops. */
async function forEachFrame(
  frames: ReadableStream<VideoFrame>,
  isWanted: () => boolean,
  handle: (frame: VideoFrame) => Promise<void> | void,
) {
  const reader = frames.getReader()
  for (let next = await reader.read(); !next.done; next = await reader.read()) {
    if (isWanted()) {
      // Waiting here means that one picture is finished before the next is read. The handler takes
      // over the picture and has to close it or keep it.
      await handle(next.value)
      continue
    }
    next.value.close()
    break
  }
  // Tells the source that nobody reads on. After a normal end this changes nothing.
  await reader.cancel().catch(() => undefined)
}

async function draw({ from, to, isStalled }: Extract<PictureOrder, { do: 'draw' }>, job: number) {
  const writer = to.getWriter()
  let spentMs = 0
  let drawn = 0
  const isWanted = () => job === latestJob
  await forEachFrame(from, isWanted, async (frame) => {
    const startedAt = performance.now()
    // A stalled drawing still reads and closes the camera's pictures but writes none, so the
    // output stands still.
    const picture = isStalled ? null : drawPicture(frame)
    frame.close()
    if (!picture) return
    // A written picture belongs to the stream; one that could not be written is closed here.
    await writer.write(picture).catch(() => picture.close())
    spentMs += performance.now() - startedAt
    drawn += 1
    // Judged in blocks of 60 written pictures, waiting for the writer included. If a block takes
    // 2,100 ms, the average is 35 ms and one message goes out; then the sum starts again.
    if (drawn % JUDGED_PICTURES !== 0) return
    if (spentMs / JUDGED_PICTURES > SLOWEST_MS) self.postMessage('overload' satisfies PictureNews)
    spentMs = 0
  })
  // Ends the output too, so the next order to draw has to bring a fresh stream.
  await writer.close().catch(() => undefined)
}

function drawPicture(frame: VideoFrame): VideoFrame {
  const { displayWidth: width, displayHeight: height } = frame
  fit(page, width, height)
  if (look?.kind === 'touch-up') drawTouchedUp(frame, look.options, width, height)
  else drawInFrontOfBackdrop(frame, width, height)
  // Keeps the camera's timestamp, so the pace of the pictures survives the drawing.
  return new VideoFrame(page.canvas, { timestamp: frame.timestamp, alpha: 'discard' })
}

function fit({ canvas }: Canvas, width: number, height: number) {
  // Setting a canvas size clears the canvas and resets its context even if the number is the same,
  // so it is done only on a real change.
  if (canvas.width === width && canvas.height === height) return
  canvas.width = width
  canvas.height = height
}

function drawTouchedUp(frame: VideoFrame, options: TouchUpOptions, width: number, height: number) {
  const { lighteningLevel = 0, smoothnessLevel = 0, rednessLevel = 0, sharpnessLevel = 0 } = options
  // A contrast level of 1, or none, changes nothing; 0 gives 0.94 and 2 gives 1.06.
  const contrast = 1 + ((options.lighteningContrastLevel ?? 1) - 1) * 0.06
  page.filter = `brightness(${1 + lighteningLevel * 0.2}) contrast(${contrast}) saturate(${1 + rednessLevel * 0.2})`
  page.drawImage(frame, 0, 0, width, height)
  page.filter = 'none'
  // Share of the blurred copy laid over the picture: smoothness 1 gives 0.5, and sharpness 1
  // halves that to 0.25.
  const softness = smoothnessLevel * 0.5 * (1 - sharpnessLevel * 0.5)
  if (softness <= 0) return
  // Drawing small and large again blurs at a fraction of a filter's price.
  fit(soft, Math.ceil(width / 4), Math.ceil(height / 4))
  soft.drawImage(page.canvas, 0, 0, soft.canvas.width, soft.canvas.height)
  page.globalAlpha = softness
  page.drawImage(soft.canvas, 0, 0, width, height)
  // The context keeps its state between pictures; left as it was, the next one would be drawn half
  // transparent over this one.
  page.globalAlpha = 1
}

function drawInFrontOfBackdrop(frame: VideoFrame, width: number, height: number) {
  drawBackdrop(width, height)
  fit(person, width, height)
  // Replaces the whole canvas, so nothing of the previous person remains, and undoes the
  // `destination-in` of the last round.
  person.globalCompositeOperation = 'copy'
  person.drawImage(frame, 0, 0, width, height)
  // Keeps the camera's pixels only where the mask is filled; its blurred edge becomes a soft
  // outline.
  person.globalCompositeOperation = 'destination-in'
  person.drawImage(maskFor(width, height), 0, 0)
  page.drawImage(person.canvas, 0, 0)
}

function drawBackdrop(width: number, height: number) {
  // The fallback colour also lies under images, and shows until a video has given its first
  // picture.
  page.fillStyle = look && 'color' in look ? look.color : '#334155'
  page.fillRect(0, 0, width, height)
  const source = look && 'image' in look ? look.image : latestBackdrop
  if (!source || (look && 'color' in look)) return
  const [sourceWidth, sourceHeight] =
    source instanceof VideoFrame ? [source.displayWidth, source.displayHeight] : [source.width, source.height]
  // The larger ratio fills the picture without gaps, and the overhang is cut evenly. A 1920×1080
  // backdrop behind 640×480 is scaled by 0.444 to about 853×480, so some 107 pixels are lost on
  // each side.
  const scale = Math.max(width / sourceWidth, height / sourceHeight)
  const [drawnWidth, drawnHeight] = [sourceWidth * scale, sourceHeight * scale]
  page.drawImage(source, (width - drawnWidth) / 2, (height - drawnHeight) / 2, drawnWidth, drawnHeight)
}

/** Head and shoulders of somebody who sits in the middle: enough to try with, no protection for a real room. */
function maskFor(width: number, height: number): OffscreenCanvas {
  // Drawn once per picture size, since the blur would be costly for each picture.
  if (mask?.width === width && mask.height === height) return mask
  mask = new OffscreenCanvas(width, height)
  const context = mask.getContext('2d')
  if (!context) return mask
  context.filter = `blur(${Math.round(height / 60)}px)`
  context.beginPath()
  context.ellipse(width / 2, height * 0.42, height * 0.22, height * 0.3, 0, 0, 2 * Math.PI)
  context.ellipse(width / 2, height * 1.05, height * 0.5, height * 0.4, 0, 0, 2 * Math.PI)
  context.fill()
  return mask
}

async function followBackdrop(frames: ReadableStream<VideoFrame>) {
  // Runs before the first wait, so this is the look that brought the stream. Any later look ends
  // the loop.
  const current = look
  await forEachFrame(
    frames,
    () => look === current,
    (frame) => {
      // The newest picture stays open, because several camera pictures may be drawn in front of
      // it.
      latestBackdrop?.close()
      latestBackdrop = frame
    },
  )
}
