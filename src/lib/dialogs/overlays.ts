import { wait } from '../async/wait'

const QUIET_MS = 3_000

let call = (): void => {}
const called = new Promise<void>((resolve) => (call = resolve))

/** Says that a toast or a question is on its way, so that the layer which shows them is needed now. */
export const callForOverlays = (): void => call()

async function hasLongLoaded(): Promise<void> {
  if (typeof document === 'undefined') return
  if (document.readyState !== 'complete') {
    await new Promise((resolve) => window.addEventListener('load', resolve, { once: true }))
  }
  await wait(QUIET_MS)
}

/**
 * Resolves when the layer above the pages should load: once something calls for it, else when the page has come to
 * rest. It has to be there before the network fails, but the first load of a page has no room for it.
 */
export const overlaysAreDue: Promise<void> = Promise.race([called, hasLongLoaded()])
