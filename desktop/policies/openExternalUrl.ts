/*
 * Decides which addresses may leave the app and hands those to the system.
 */
import type { Runtime } from '../runtime/Runtime'
import { parseUrl, type AppAddresses } from './addresses'

const ALLOWED_EXTERNAL_PROTOCOLS = ['http:', 'https:', 'mailto:', 'tel:']

export type OpenExternalUrl = (rawUrl: string) => boolean

/**
 * Opens outside addresses in the system's browser, mail or telephone program. All others are
 * ignored.
 */
export function createExternalOpener({ openExternal }: Runtime, addresses: AppAddresses): OpenExternalUrl {
  return (rawUrl) => {
    const url = parseUrl(rawUrl)
    if (!url || !ALLOWED_EXTERNAL_PROTOCOLS.includes(url.protocol)) return false
    // Matters when the app itself is served over http, as in development: its own pages must not
    // open in the browser.
    if (/^https?:$/.test(url.protocol) && url.origin === addresses.getAppOrigin()) return false
    openExternal(url.href).catch((error: unknown) =>
      console.warn('[desktop] Failed to open external URL:', error),
    )
    // True means handed over; a later failure is only logged.
    return true
  }
}
