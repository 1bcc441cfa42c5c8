/** Runs in the crowd's page: many clients of the media network that send small pictures and receive nothing. */
import { createLocalMediaEngine } from '@/realtime/media/local/localMediaEngine'
import type { MediaClient } from '@/realtime/media/MediaClient'

/**
 * Crowd hands this to the page through evaluate, so it may hold only values that can be
 * serialized. For a shared slide, uid is the share's own number, not the guest's.
 */
export interface MediaPeer {
  appId: string
  channel: string
  token: string
  uid: number
}

/** What somebody sends: an upright picture is a phone's. */
export type Picture = 'camera' | 'upright' | 'slide' | 'none'

const engine = createLocalMediaEngine()
/**
 * Both maps go by uid. A guest who shares has two clients here, one for the camera and one for the
 * slide.
 */
const clients = new Map<number, MediaClient>()
const voices = new Map<number, GainNode>()
let camera: Promise<MediaStream> | undefined
let sound: AudioContext | undefined

/** A drawing that is sent five times a second. */
function film(width: number, height: number, draw: (pen: CanvasRenderingContext2D) => void): MediaStream {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const pen = canvas.getContext('2d')
  // Even a slide that looks the same each time must be drawn again, because captureStream() takes
  // a new frame only when the canvas is painted.
  if (pen) setInterval(() => draw(pen), 200)
  return canvas.captureStream()
}

function drawSlide(pen: CanvasRenderingContext2D) {
  pen.fillStyle = '#f8fafc'
  pen.fillRect(0, 0, 960, 540)
  pen.fillStyle = '#6a1fbf'
  pen.font = 'bold 44px sans-serif'
  pen.fillText('The year in numbers', 70, 100)
  // A negative height draws upwards from the base line at 470: the first bar ends at 410, the last
  // at 172.
  for (let bar = 0; bar < 8; bar += 1) pen.fillRect(70 + bar * 105, 470, 76, -60 - bar * 34)
}

async function openPicture(picture: Picture): Promise<MediaStream> {
  if (picture === 'slide') return film(960, 540, drawSlide)
  // Keeps the promise, not the stream, so callers that come while the camera is still opening
  // share one request.
  const stream = await (camera ??= navigator.mediaDevices.getUserMedia({ video: true }))
  // Each client gets its own track, so one that stops does not end the picture of the others.
  if (picture === 'camera') return stream.clone()
  const video = Object.assign(document.createElement('video'), { srcObject: stream, muted: true })
  await video.play()
  // Cuts the middle out of a wide picture: drawn 284 wide on a canvas of 90, it starts at (90 -
  // 284) / 2 = -97.
  return film(90, 160, (pen) => pen.drawImage(video, -97, 0, 284, 160))
}

async function publishVoice(uid: number): Promise<GainNode> {
  sound ??= new AudioContext()
  const [tone, gain, output] = [
    sound.createOscillator(),
    sound.createGain(),
    sound.createMediaStreamDestination(),
  ]
  tone.connect(gain).connect(output)
  tone.start()
  voices.set(uid, gain)
  // The client must have joined before this, or there is nobody to publish the tone.
  for (const mediaStreamTrack of output.stream.getTracks())
    await clients.get(uid)?.publish(engine.createCustomAudioTrack({ mediaStreamTrack }))
  return gain
}

const crowdMedia = {
  async join({ appId, channel, token, uid }: MediaPeer, picture: Picture) {
    const client = engine.createClient({ mode: 'rtc', codec: 'vp8' })
    clients.set(uid, client)
    await client.join(appId, channel, token, uid)
    if (picture === 'none') return
    for (const mediaStreamTrack of (await openPicture(picture)).getVideoTracks())
      await client.publish(engine.createCustomVideoTrack({ mediaStreamTrack }))
  },
  async speak(uid: number, loudness: number) {
    // The first call publishes the tone, later ones only turn the gain. At 0 the track stays
    // published but silent.
    const voice = voices.get(uid) ?? (await publishVoice(uid))
    voice.gain.value = loudness
  },
  // The entry stays in the map; when a guest shares again, join puts a new client in its place.
  leave: (uid: number) => clients.get(uid)?.leave(),
}

declare global {
  interface Window {
    crowdMedia: typeof crowdMedia
  }
}

// The bundle is wrapped in a function, so evaluate calls from outside reach this object only
// through window.
window.crowdMedia = crowdMedia
