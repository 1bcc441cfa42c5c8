import { wait } from '../async/wait'
import { createLive, type Live } from '../live/Live'

/** A page that is still here after this time stays: somebody has chosen to keep their unsaved work. */
const LONGEST_RELOAD_MS = 10_000

const ASK_AGAIN_MS = 1_000

const reloading = createLive(false)

/** Whether this page is being replaced. Failures from then on are a result of that. */
export const reloadUnderWay: Live<boolean> = reloading

function freshAddress(page: Window, now: number): string | null {
  try {
    const address = new URL(page.location.href)
    address.searchParams.delete('_hv')
    address.searchParams.set('_hv', String(now))
    return address.href === page.location.href ? null : address.href
  } catch {
    return null
  }
}

/** Loads the page anew under an address that no cache has an answer for. */
export function reloadWithCacheBust(page: Window = window, now = Date.now()): void {
  const address = freshAddress(page, now)
  reloading.set(true)
  setTimeout(() => reloading.set(false), LONGEST_RELOAD_MS)
  try {
    if (address) {
      page.location.replace(address)
      return
    }
  } catch {
    // The plain reload below is still worth a try.
  }
  try {
    page.location.reload()
  } catch {
    reloading.set(false)
  }
}

const isServed = (signal: AbortSignal) =>
  fetch('/build-info.json', { signal, cache: 'no-store' }).then(
    ({ status }) => status < 500,
    () => false,
  )

/**
 * Call this before a reload that nobody has asked for. While the server starts again, or the network
 * is away, the browser would put an error page of its own in place of the app.
 * Returns false if the server stays away.
 */
export async function waitForServer(): Promise<boolean> {
  const signal = AbortSignal.timeout(LONGEST_RELOAD_MS)
  reloading.set(true)
  while (!signal.aborted && !(await isServed(signal))) await wait(ASK_AGAIN_MS, signal)
  reloading.set(false)
  return !signal.aborted
}
