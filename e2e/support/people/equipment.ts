import type { BrowserContext, LaunchOptions } from '@playwright/test'
import { findChromium, findHeadlessShell } from '../../../scripts/findChromium'
import { writeCameraFile } from './cameraFile'

/**
 * What people's browsers are made of. "light" costs a third of "full": no windows, a camera of 160 × 90, neither audio
 * processing nor motion. "sized" is the same with 320 × 180. "full" is for tests of devices, processing and motion.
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

/** Gives a context its camera and microphone, and spares it what the equipment leaves out. */
export async function equip(context: BrowserContext, equipment: Equipment): Promise<void> {
  await context.grantPermissions(['camera', 'microphone'])
  if (equipment === 'full') return
  await context.addInitScript(skipAnimations)
  await context.addInitScript(skipAudioProcessing)
}

/** Runs in the page. Animations still end, since dialogs wait for that. */
function skipAnimations() {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`*, ::before, ::after {
    animation-duration: 0s !important; animation-delay: 0s !important; animation-iteration-count: 1 !important;
    transition-duration: 0s !important; transition-delay: 0s !important;
  }`)
  document.adoptedStyleSheets = [sheet]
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
