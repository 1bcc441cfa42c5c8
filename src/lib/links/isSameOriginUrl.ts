/** Whether an address belongs to the site that this page came from. */
export function isSameOriginUrl(url: URL): boolean {
  return typeof window !== 'undefined' && url.origin === window.location.origin
}
