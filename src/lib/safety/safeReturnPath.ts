import { isWebUrl } from '@/lib/links/parseUrl'
/** Where to go back to: a path of this site, else "/"; null until the media are cleaned up. */
export function safeReturnPath(
  target: string | null,
  origin: string,
  { cleanupComplete = false } = {},
): string | null {
  if (!cleanupComplete) return null
  try {
    const address = new URL(target || '/', origin)
    const isOwn = address.origin === origin && isWebUrl(address)
    // A path that begins with two slashes would name another host.
    return isOwn && !address.pathname.startsWith('//')
      ? address.pathname + address.search + address.hash
      : '/'
  } catch {
    return '/'
  }
}
