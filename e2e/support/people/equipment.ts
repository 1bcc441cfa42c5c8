import type { BrowserContext, BrowserContextOptions, LaunchOptions } from '@playwright/test'
import { findChromium, findHeadlessShell } from '../../../scripts/findChromium'
import { writeCameraFile } from './cameraFile'

/**
 * The equipment of people's browsers. "light" needs only a fraction of "full": it has no windows, a
 * camera of 160 × 90, no audio processing, no motion, and draws a quarter of the pixels. "sized"
 * draws all pixels and has a camera of 320 × 180. "full" is for tests of devices, processing and
 * motion.
 */
export type Equipment = 'light' | 'sized' | 'full'

const CAMERA_SIZES = { light: [160, 90], sized: [320, 180] } as const

const SWITCHES = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-quic',
  '--disable-sync',
  '--no-first-run',
  // An agency's own domain, served by whichever platform the address names the port of.
  '--host-resolver-rules=MAP brand.example.com 127.0.0.1, MAP portal.example.com 127.0.0.1',
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  '--autoplay-policy=no-user-gesture-required',
]

/** How the browser with this equipment is started. */
export function launchOptionsFor(equipment: Equipment): LaunchOptions {
  if (equipment === 'full') return { executablePath: findChromium(), args: SWITCHES }
  const [width, height] = CAMERA_SIZES[equipment]
  const camera = `--use-file-for-fake-video-capture=${writeCameraFile(width, height)}`
  return { executablePath: findHeadlessShell(), args: [...SWITCHES, '--disable-gpu', camera] }
}

/** How contexts with this equipment are opened. Painting is done by the processor, and a click waits for two frames. */
export function contextOptionsFor(equipment: Equipment): BrowserContextOptions {
  if (equipment === 'full') return {}
  return { reducedMotion: 'reduce', ...(equipment === 'light' && { deviceScaleFactor: 0.5 }) }
}

/** Gives a context its camera and microphone, and switches off what this equipment doesn't have. */
export async function equip(context: BrowserContext, equipment: Equipment): Promise<void> {
  await context.grantPermissions(['camera', 'microphone'])
  if (equipment === 'full') return
  await context.addInitScript(drawAsOnUsualScreens)
  if (equipment === 'light') await context.addInitScript(paintLess)
  await context.addInitScript(skipAnimations)
  await context.addInitScript(skipAudioProcessing)
}

/** Runs in the page. What the page draws itself, such as ink and documents, keeps all pixels. */
function drawAsOnUsualScreens() {
  Object.defineProperty(window, 'devicePixelRatio', { value: 1, configurable: true, writable: true })
}

/**
 * Runs in the page. Videos keep playing and keep their place, but aren't drawn, because nobody
 * looks at them.
 */
function paintLess() {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`video { opacity: 0 !important; } * { backdrop-filter: none !important; }`)
  document.adoptedStyleSheets.push(sheet)
}

/** Runs in the page. Animations still end, since dialogs wait for that. */
function skipAnimations() {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`*, ::before, ::after {
    animation-duration: 0s !important; animation-delay: 0s !important; animation-iteration-count: 1 !important;
    transition-duration: 0s !important; transition-delay: 0s !important;
  }`)
  document.adoptedStyleSheets.push(sheet)
}

/** Runs in the page. */
function skipAudioProcessing() {
  const devices = navigator.mediaDevices as MediaDevices | undefined
  if (!devices) return
  const open = devices.getUserMedia.bind(devices)
  const raw = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }
  devices.getUserMedia = (wish) =>
    open(wish?.audio ? { ...wish, audio: { ...(wish.audio === true ? {} : wish.audio), ...raw } } : wish)
}
