import { trimmedTextOf } from '@protocol/fields'

/** Reads an address; null instead of an exception when it is none. */
export function parseUrl(address: string, base?: string | URL): URL | null {
  try {
    return new URL(address, base)
  } catch {
    return null
  }
}

/** Whether an address leads to the web: a script's, a file's or an app's own never does. */
export const isWebUrl = <Address extends { protocol: string }>(
  url: Address | null | undefined,
): url is Address => url?.protocol === 'https:' || url?.protocol === 'http:'

/** Whether a text is a whole http or https address. */
export const isWebAddress = (address: unknown): boolean => isWebUrl(parseUrl(trimmedTextOf(address)))
