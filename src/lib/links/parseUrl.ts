import { trimmedTextOf } from '@protocol/fields'

/** Reads an address; null instead of an exception when it is none. */
export function parseUrl(address: string, base?: string | URL): URL | null {
  try {
    return new URL(address, base)
  } catch {
    return null
  }
}

/** Whether a text is a whole http or https address. */
export const isWebAddress = (address: unknown): boolean =>
  /^https?:$/.test(parseUrl(trimmedTextOf(address))?.protocol ?? '')
