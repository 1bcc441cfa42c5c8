import { text } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { isUnderDomain, readHostList } from '@/lib/settings/hostLists'

/** What stands behind a person on camera: a color, a picture or a looping clip. Null is no background. */
export interface BackgroundChoice {
  readonly mode: 'color' | 'image'
  readonly name?: string
  readonly color?: string
  readonly id?: string
  readonly type?: 'image' | 'video'
  readonly url?: string
  readonly thumb?: string
}

/** Hides the room when the wanted picture cannot be had. */
export const DEFAULT_BACKGROUND_COLOR = {
  mode: 'color',
  color: '#334155',
} as const satisfies BackgroundChoice

export const BACKGROUND_BROWSER_MESSAGE = text('Backgrounds work in the latest desktop Chrome or Edge.')
export const GRAPHICS_ACCELERATION_MESSAGE = text(
  "Backgrounds and touch-up need graphics acceleration, which this browser can't use right now.",
)
export const BACKGROUND_LOAD_FAILED_MESSAGE = text(
  'That background could not load, so a plain backdrop is on. Try again or pick another.',
)
export const BACKGROUND_FAILED_MESSAGE = text('Your background did not start. Try again or choose None.')
export const BACKGROUND_FAILED_DARK_MESSAGE = text(
  "Your background didn't start, so your camera is dark to keep your room private. Choose None to show it without a background, or try again.",
)

/** Two choices with the same key are the same background. */
export const backgroundKey = (choice: BackgroundChoice | null | undefined): string =>
  JSON.stringify([choice?.mode ?? 'none', choice?.type ?? null, choice?.url ?? null, choice?.color ?? null])

/** The object storage does not let a canvas use its pictures, so they come through the API. */
export function toProxiedBackgroundUrl(address: string): string {
  const url = parseUrl(address)
  const isStored =
    url?.protocol === 'https:' &&
    readHostList(BUILD_ENV.IMAGE_STORAGE_DOMAINS).some((domain) => isUnderDomain(url.hostname, domain)) &&
    url.pathname.includes('/virtual-backgrounds/')
  return isStored ? `${API_BASE_URL}/virtual-backgrounds/image?url=${encodeURIComponent(address)}` : address
}
