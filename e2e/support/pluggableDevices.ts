/*
 * Replaces a page's cameras and microphones with generated ones, and recognises them again in what
 * a page shows or plays. `plugInDevices` installs the replacement before the page's scripts run;
 * its returned functions then reach into the page through `window.desk`, where the device state
 * lives. Recognition works on the media alone: a pixel's color tells the cameras apart, and the
 * strongest frequency the microphones. It can therefore run on another person's page, which knows
 * nothing of the devices.
 */
import type { Page } from '@playwright/test'

/* Cameras that show one color and microphones that hum one tone, so that the other side can tell them apart. */

type Label = 'Red camera' | 'Blue camera' | 'Low microphone' | 'High microphone'

/** The devices that refuse from now on, with the name of the error. */
type Refusals = Partial<Record<Label, 'NotAllowedError' | 'NotReadableError'>>

/**
 * `desk` is set by `replaceDevices`. `mediaProbe` is not, so it has to be there before
 * `microphoneHeardOn` runs.
 */
type DeskWindow = typeof window & {
  desk: {
    unplug: (label: Label) => void
    plugBackIn: () => void
    inUse: () => string[]
    refusals: Refusals
  }
  mediaProbe: { connections: RTCPeerConnection[] }
}

/** Runs in the page, before its scripts. */
function replaceDevices() {
  // Browsers leave `mediaDevices` out on insecure origins, hence the `Partial` and the early
  // return.
  const { mediaDevices } = navigator as Partial<Navigator>
  if (!mediaDevices) return
  // Holds each track handed out, including stopped ones; `live` filters those out.
  const captures: MediaStreamTrack[] = []
  let context: AudioContext | undefined

  // Returns a function, so that a canvas and its timer exist only once the camera is opened. The
  // repeated painting keeps frames coming, as a captured canvas gives a new frame only when it is
  // drawn on.
  const film = (color: string) => () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 160, height: 90 })
    const pen = Object.assign(canvas.getContext('2d') as CanvasRenderingContext2D, { fillStyle: color })
    setInterval(() => pen.fillRect(0, 0, 160, 90), 200)
    return canvas.captureStream()
  }
  const hum = (frequency: number) => () => {
    context ??= new AudioContext()
    const [tone, end] = [new OscillatorNode(context, { frequency }), context.createMediaStreamDestination()]
    tone.connect(end)
    tone.start()
    return end.stream
  }
  const owned = [
    { kind: 'videoinput', label: 'Red camera', open: film('red') },
    { kind: 'videoinput', label: 'Blue camera', open: film('blue') },
    { kind: 'audioinput', label: 'Low microphone', open: hum(300) },
    { kind: 'audioinput', label: 'High microphone', open: hum(1_500) },
  ]
  // Unplugging assigns a filtered copy and leaves `owned` whole, which is how `plugBackIn` can
  // restore everything.
  let plugged = owned

  function capture(kind: string, wish: MediaStreamConstraints['video']) {
    // Only an `exact` device id is honored; otherwise the first plugged device of the kind is
    // taken. With the red camera unplugged, `video: true` opens the blue one, while asking for
    // exactly "Red camera" throws NotFoundError.
    const wanted = (wish as { deviceId?: { exact?: string } }).deviceId?.exact
    const device = plugged.find((entry) => entry.kind === kind && (!wanted || entry.label === wanted))
    if (!device) throw new DOMException('Requested device not found', 'NotFoundError')
    // Looked up at each capture, so a refusal affects later requests and leaves running tracks
    // alone.
    const refusal = (window as DeskWindow).desk.refusals[device.label as Label]
    if (refusal) throw new DOMException('Could not start the device', refusal)
    const track = device.open().getTracks()[0] as MediaStreamTrack
    // The label serves as device id here and in `enumerateDevices`, so a page can match a track to
    // its list entry.
    const settings = { ...track.getSettings(), deviceId: device.label }
    captures.push(track)
    return Object.defineProperties(track, {
      label: { value: device.label },
      getSettings: { value: () => settings },
    })
  }

  const live = () => captures.filter(({ readyState }) => readyState === 'live')
  mediaDevices.enumerateDevices = async () =>
    plugged.map(({ kind, label }) => ({ kind, label, deviceId: label, groupId: label }) as MediaDeviceInfo)
  mediaDevices.getUserMedia = async ({ audio, video } = {}) =>
    new MediaStream([
      ...(audio ? [capture('audioinput', audio)] : []),
      ...(video ? [capture('videoinput', video)] : []),
    ])
  ;(window as DeskWindow).desk = {
    refusals: {},
    inUse: () =>
      live()
        .map(({ label }) => label)
        .toSorted(),
    unplug(label) {
      // The list shrinks before any event fires, so a handler that enumerates devices no longer
      // finds this one.
      plugged = plugged.filter((device) => device.label !== label)
      for (const track of live().filter((one) => one.label === label)) {
        track.stop()
        // `stop` fires no "ended" event by itself, unlike a real unplugging, so it is sent by
        // hand.
        track.dispatchEvent(new Event('ended'))
      }
      mediaDevices.dispatchEvent(new Event('devicechange'))
    },
    plugBackIn() {
      // Tracks that ended stay ended; the page has to open the device again.
      plugged = owned
      mediaDevices.dispatchEvent(new Event('devicechange'))
    },
  }
}

/** Gives a page two cameras and two microphones. Call it before the page opens an address. */
export async function plugInDevices(page: Page) {
  // The function is sent as source text, so it can't use anything from outside its own body. It
  // runs anew in each document, so navigation plugs everything back in and clears refusals.
  await page.addInitScript(replaceDevices)
  return {
    unplug: (label: Label) => page.evaluate((name) => (window as DeskWindow).desk.unplug(name), label),
    plugBackIn: () => page.evaluate(() => (window as DeskWindow).desk.plugBackIn()),
    // Replaces the whole set: `{}` lifts all refusals.
    refuses: (refusals: Refusals) =>
      page.evaluate((given) => void ((window as DeskWindow).desk.refusals = given), refusals),
    inUse: () => page.evaluate(() => (window as DeskWindow).desk.inUse()),
  }
}

/** Which of the cameras the page shows, by the middle of the picture. */
export const cameraShownOn = (page: Page) =>
  page.evaluate(() => {
    const pen = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D
    for (const video of document.querySelectorAll('video')) {
      // Videos with opacity 0 are skipped, and "light" equipment gives that to all of them.
      if (!video.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue
      pen.drawImage(video, video.videoWidth / 2, video.videoHeight / 2, 1, 1, 0, 0, 1, 1)
      const [red = 0, green = 0, blue = 0] = pen.getImageData(0, 0, 1, 1).data
      // Pure red is 255, 0, 0: green is below 60 and red and blue differ by 255. The wide limits
      // leave room for colors shifted by video encoding, while white or gray fails.
      if (green < 60 && Math.abs(red - blue) > 150) return red > blue ? 'Red camera' : 'Blue camera'
    }
    return null
  })

/** Which of the microphones reaches the page. Needs `probeMedia`. */
export const microphoneHeardOn = (page: Page) =>
  page.evaluate(async () => {
    const context = new AudioContext()
    // Without smoothing, the reading reflects just the latest samples and not the silence before
    // them.
    const analyser = new AnalyserNode(context, { smoothingTimeConstant: 0 })
    for (const connection of (window as DeskWindow).mediaProbe.connections) {
      for (const { track } of connection.getReceivers())
        if (track.kind === 'audio')
          context.createMediaStreamSource(new MediaStream([track])).connect(analyser)
    }
    // The context's clock advances only while it runs, so this waits for 0.3 seconds of processed
    // sound.
    while (context.currentTime < 0.3) await new Promise((resolve) => setTimeout(resolve, 50))
    const decibels = new Float32Array(analyser.frequencyBinCount)
    analyser.getFloatFrequencyData(decibels)
    const loudest = Math.max(...decibels)
    // Turns the loudest bin into a frequency. At 48000 Hz and the default `fftSize` of 2048, a bin
    // is about 23.4 Hz wide: 300 Hz peaks in bin 13, read as about 305, and 1500 Hz in bin 64.
    const hertz = (decibels.indexOf(loudest) * context.sampleRate) / analyser.fftSize
    await context.close()
    // Silence gives minus infinity in every bin, so it ends here as null.
    if (loudest < -70) return null
    return hertz < 900 ? 'Low microphone' : 'High microphone'
  })

/**
 * Watches the corner of each frame that the page shows, which a background covers. Returns a
 * function that tells what was seen.
 */
export async function watchCorners(page: Page) {
  // The handle keeps the set in the page, where the timer goes on adding to it between calls.
  const seen = await page.evaluateHandle(() => {
    const corners = new Set<'room' | 'background'>()
    const pen = new OffscreenCanvas(1, 1).getContext('2d', {
      willReadFrequently: true,
    }) as OffscreenCanvasRenderingContext2D
    setInterval(() => {
      for (const video of document.querySelectorAll('video')) {
        // Without a current frame nothing would be drawn, and the pixel of the previous video
        // would be counted again.
        if (video.readyState < video.HAVE_CURRENT_DATA) continue
        pen.drawImage(video, 0, 0, 2, 2, 0, 0, 1, 1)
        const [red = 0, green = 0, blue = 0] = pen.getImageData(0, 0, 1, 1).data
        // A corner in a camera's plain color means that the room shows through; any other color,
        // black too, counts as background.
        corners.add(green < 60 && Math.abs(red - blue) > 150 ? 'room' : 'background')
      }
    }, 30)
    return corners
  })
  // A set doesn't survive the way out of the page as such, so it is spread into an array. It holds
  // everything seen since watching began.
  return () => seen.evaluate((corners) => [...corners])
}
