import { framersOf } from '@protocol/addressBook'

/**
 * Whether this is a frame within a page of ours, such as a stage. Browsers keep frames on other sites, such as an event's
 * page there, from the person's account and places.
 */
function isWithinOwnPage(): boolean {
  if (window.parent === window) return false
  try {
    return window.top?.location.origin === window.location.origin
  } catch {
    return false
  }
}

/** Whether this is a frame in which the page must not open. */
export const isRefusedInFrame = (pathname: string): boolean =>
  isWithinOwnPage() && framersOf(pathname) === 'nobody'
