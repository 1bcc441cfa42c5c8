import type { ShellModes } from '../readModes'

export const DESKTOP_APP_SCHEME = 'halvo-studio'
export const DESKTOP_APP_HOST = 'app'
export const DESKTOP_APP_ORIGIN = `${DESKTOP_APP_SCHEME}://${DESKTOP_APP_HOST}`

const DEFAULT_DEV_ORIGIN = 'http://127.0.0.1:3000'

export function parseUrl(value: unknown): URL | null {
  try {
    return new URL(String(value))
  } catch {
    return null
  }
}

/** The origin of an address as text; empty when it has none. */
export function getOrigin(value: unknown): string {
  const url = parseUrl(value)
  if (!url) return ''
  // To the address parser, the origin of a scheme that it does not know is always "null".
  if (url.protocol === `${DESKTOP_APP_SCHEME}:`) return `${DESKTOP_APP_SCHEME}://${url.host}`
  return url.origin === 'null' ? '' : url.origin
}

/** Recognizes the app's own pages. Permissions, messages and navigation depend on this. */
export interface AppAddresses {
  /** What the first window opens. */
  startUrl: string
  getAppOrigin: () => string
  isAllowedInternalUrl: (rawUrl: unknown) => boolean
  isAllowedRequestOrigin: (value: unknown) => boolean
}

export function createAddresses({ isDev, devServerUrl }: ShellModes): AppAddresses {
  const appOrigin = isDev ? getOrigin(devServerUrl) || DEFAULT_DEV_ORIGIN : DESKTOP_APP_ORIGIN
  return {
    startUrl: isDev ? devServerUrl : `${DESKTOP_APP_ORIGIN}/`,
    getAppOrigin: () => appOrigin,
    isAllowedInternalUrl(rawUrl) {
      const url = parseUrl(rawUrl)
      if (!url) return false
      if (isDev) return /^https?:$/.test(url.protocol) && url.origin === appOrigin
      return url.protocol === `${DESKTOP_APP_SCHEME}:` && url.host === DESKTOP_APP_HOST
    },
    isAllowedRequestOrigin: (value) => getOrigin(value) === appOrigin,
  }
}
