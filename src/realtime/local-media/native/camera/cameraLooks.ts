/*
 * Combines background, touch-up, low light, grain and heat into one look and sends it to the
 * phone's engine. One record holds what is wanted and another what the engine accepted, and
 * comparing them avoids needless sends and repeated pictures. Background wishes wait in line and
 * give way to the newest, while effect switches and heat changes resend the current look directly.
 * Failures are reported once here and then passed to the caller.
 */
import {
  BACKGROUND_FAILED_MESSAGE,
  BACKGROUND_LOAD_FAILED_MESSAGE,
  backgroundKey,
  DEFAULT_BACKGROUND_COLOR,
  type BackgroundChoice,
} from '@/components/backgrounds/backgroundChoice'
import { logger } from '@/lib/logging/logger'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { THERMAL_LEVEL } from '../../camera/thermalCaps'
import { loadBackgroundMedia, releaseBackgroundMedia } from '../../effects/backgroundMedia'
import { nativeBackgroundSupport } from '../../effects/nativeLooksSupport'
import { touchUpEffectOptions } from '../../effects/touchUp'
import { NativeVoiceClient } from '../bridge/NativeVoiceClient'
import { reportPhoneCameraIssue } from './cameraIssues'

const NATIVE_CAMERA_EFFECTS_STORAGE_KEY = 'halvo.nativeCameraEffects'
const PICTURE_LONG_EDGE = 1280
const PICTURE_QUALITY = 0.85

export interface CameraEffects {
  lowLight: boolean
  denoise: boolean
}

/**
 * The color is a number such as 0x334155, and the image is bare base64 without its data URL
 * prefix.
 */
interface Backdrop {
  background: 'none' | 'color' | 'image'
  color?: number
  image?: string
}

/**
 * Compared by identity further down, so an equal copy would not be recognized as the empty
 * backdrop.
 */
const NO_BACKDROP: Backdrop = { background: 'none' }
const NO_LOOK = { key: backgroundKey(null), beauty: 0, warning: '' }

/**
 * Drops the leading # and reads the rest as hex, so "#ff0000" becomes 0xff0000. A missing or empty
 * color gives the default.
 */
const colorBackdrop = (color?: string | null): Backdrop => ({
  background: 'color',
  color: Number.parseInt((color || DEFAULT_BACKGROUND_COLOR.color).slice(1), 16),
})

const stored = readStoredRecord('localStorage', NATIVE_CAMERA_EFFECTS_STORAGE_KEY)
/**
 * Only a stored true switches an effect on; anything else counts as off.
 */
let effects: CameraEffects = { lowLight: stored.lowLight === true, denoise: stored.denoise === true }
const wanted = { backdrop: NO_BACKDROP, beauty: 0, isCool: true }
/** What the engine has accepted. It keeps the background picture, so that is sent only once. */
const taken = { look: NO_LOOK, image: undefined as string | undefined, wasRefused: false }

/** Sends the whole look. A hot phone keeps its background, which is privacy, and drops what is only polish. */
export async function applyNativeLooks(): Promise<void> {
  if (!isBuildFeatureEnabled('NATIVE_CAMERA_LOOKS')) return
  const { isCool, beauty } = wanted
  const { image, ...backdrop } = wanted.backdrop
  const isNewImage = image !== undefined && image !== taken.image
  try {
    const answer = await NativeVoiceClient.setVideoEffects({
      ...backdrop,
      ...(isNewImage && { image }),
      lowLight: isCool && effects.lowLight,
      denoise: isCool && effects.denoise,
      beauty: isCool && beauty > 0 ? touchUpEffectOptions(beauty) : null,
    })
    // For a color or no backdrop this clears the remembered picture, so the same picture is sent
    // in full when it returns.
    Object.assign(taken, { image, wasRefused: false })
    // The first known answer about background support stays; later ones do not replace it.
    nativeBackgroundSupport.update((known) => known ?? answer?.backgrounds ?? null)
  } catch (error) {
    // A refused new picture is forgotten so that the next attempt carries it again. The refusal
    // mark makes even an identical wish count as changed.
    Object.assign(taken, { wasRefused: true }, isNewImage && { image: undefined })
    reportPhoneCameraIssue('Phone camera look refused', error)
    throw error
  }
}

async function encodeBackgroundImage(choice: BackgroundChoice): Promise<string | undefined> {
  const media = await loadBackgroundMedia(choice)
  try {
    const [width, height] =
      'videoWidth' in media
        ? [media.videoWidth, media.videoHeight]
        : [media.naturalWidth, media.naturalHeight]
    // Shrinks but never enlarges: 4000 by 3000 becomes 1280 by 960, and 800 by 600 stays.
    const scale = Math.min(1, PICTURE_LONG_EDGE / Math.max(width, height))
    const size = { width: Math.round(width * scale), height: Math.round(height * scale) }
    const canvas = Object.assign(document.createElement('canvas'), size)
    canvas.getContext('2d')?.drawImage(media, 0, 0, size.width, size.height)
    return canvas.toDataURL('image/jpeg', PICTURE_QUALITY).split(',')[1]
  } finally {
    releaseBackgroundMedia(media)
  }
}

/** Covers the room with a color while the picture loads, and also when it does not load. */
async function prepareBackdrop(choice: BackgroundChoice | null): Promise<Backdrop | null> {
  if (!choice) return NO_BACKDROP
  if (choice.mode === 'color') return colorBackdrop(choice.color)
  // Only a bare room needs the cover. A background that is already on stays until the new picture
  // is ready.
  if (wanted.backdrop === NO_BACKDROP) {
    wanted.backdrop = colorBackdrop()
    await applyNativeLooks()
    // Records the cover as the current look. If this wish is overtaken by one for no background,
    // the keys then differ and the cover is taken off; otherwise it would seem that nothing had
    // changed.
    taken.look = { key: backgroundKey(DEFAULT_BACKGROUND_COLOR), beauty: wanted.beauty, warning: '' }
  }
  const image = await encodeBackgroundImage(choice).catch(() => undefined)
  return image ? { background: 'image', image } : null
}

/**
 * Used when no background was wished for, so clearing everything uncovers nothing that was meant
 * to be hidden. It still answers with a failure if touch-up had been asked for.
 */
async function dropLook(wasAsked: boolean): Promise<string> {
  Object.assign(wanted, { backdrop: NO_BACKDROP, beauty: 0 })
  try {
    await applyNativeLooks()
    taken.look = NO_LOOK
    return wasAsked ? BACKGROUND_FAILED_MESSAGE : ''
  } catch {
    return BACKGROUND_FAILED_MESSAGE
  }
}

interface LookWish {
  choice: BackgroundChoice | null
  retry: boolean
  beauty: number
}

let latest: { wish: LookWish; done: Promise<string | null> } | null = null

/** Returns the warning, or null when a newer wish has taken over. */
async function putOn(wish: LookWish): Promise<string | null> {
  // Wishes are compared as objects, so two equal requests still count as different ones.
  if (latest?.wish !== wish) return null
  const { choice, retry, beauty } = wish
  const key = backgroundKey(choice)
  let { warning } = taken.look
  // With retry, a choice that ended in a warning is tried again. Without it, the same choice just
  // returns the old warning.
  const isChanged = taken.wasRefused || key !== taken.look.key || (retry && warning !== '')
  if (!isChanged && beauty === taken.look.beauty) return warning
  wanted.beauty = beauty
  try {
    if (isChanged) {
      const backdrop = await prepareBackdrop(choice)
      // Loading takes time, and a newer wish may have arrived. Leaving here keeps the late picture
      // out of the wanted look.
      if (latest.wish !== wish) return null
      wanted.backdrop = backdrop ?? colorBackdrop()
      warning = backdrop ? '' : BACKGROUND_LOAD_FAILED_MESSAGE
    }
    await applyNativeLooks()
    taken.look = { key, beauty, warning }
    return warning
  } catch (error) {
    logger.warn('[NativeCamera] look failed', errorMessageOf(error))
    // Taking the refused background off would show the room.
    return choice ? BACKGROUND_FAILED_MESSAGE : dropLook(beauty > 0)
  }
}

/**
 * Puts a background and touch-up on the phone's camera. When it answers that a background did not start, the camera has
 * to go off. A call that is overtaken answers as the latest does.
 */
export async function applyCameraLook(
  choice: BackgroundChoice | null,
  { retry = false, beauty = 0 } = {},
): Promise<{ warning: string }> {
  const wish = { choice, retry, beauty }
  // Each wish starts after the one before has settled, so two never prepare a backdrop at once.
  latest = { wish, done: Promise.resolve(latest?.done).then(() => putOn(wish)) }
  let warning = await latest.done
  // Null means that a newer wish has replaced this one, so the latest is read again. Of three
  // calls made without a pause, all three answer with the result of the third.
  while (warning === null) warning = await latest.done
  return { warning }
}

export const getNativeCameraEffects = (): CameraEffects => effects

/** Keeps the change on this phone once the engine has taken it. */
export async function setNativeCameraEffects(change: Partial<CameraEffects>): Promise<void> {
  const before = effects
  // Set before sending, because the send reads it, and put back if the engine refuses.
  effects = { ...effects, ...change }
  await applyNativeLooks().catch((error: unknown) => {
    effects = before
    throw error
  })
  writeStorageItem('localStorage', NATIVE_CAMERA_EFFECTS_STORAGE_KEY, JSON.stringify(effects))
}

export function setNativeCameraThermalLevel(level: number): void {
  const wasCool = wanted.isCool
  wanted.isCool = level === THERMAL_LEVEL.NORMAL
  const hasLook = effects.lowLight || effects.denoise || wanted.beauty > 0
  // Sends only when the phone crosses between normal and warm and there is polish to drop or
  // restore. Going from one warm level to another sends nothing, but the new state is kept for the
  // next look.
  if (wasCool === wanted.isCool || !hasLook) return
  applyNativeLooks().catch((error: unknown) =>
    logger.warn('[NativeCamera] thermal look failed', errorMessageOf(error)),
  )
}
