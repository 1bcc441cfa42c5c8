import { wait } from '../async/wait'

const QUIET_MS = 3_000

let call = (): void => {}
const called = new Promise<void>((resolve) => (call = resolve))
let ask = (): void => {}
const asked = new Promise<void>((resolve) => (ask = resolve))

/** To be called when a toast is about to show: it loads the layer that shows toasts. */
export const callForOverlays = (): void => call()

/** To be called when a question is about to show: it loads the dialogs for questions. */
export const callForQuestions = (): void => ask()

async function hasLongLoaded(): Promise<void> {
  if (typeof document === 'undefined') return
  if (document.readyState !== 'complete') {
    await new Promise((resolve) => window.addEventListener('load', resolve, { once: true }))
  }
  await wait(QUIET_MS)
}

/** Resolves when the dialogs of questions should load. They weigh more than toasts, and no first screen needs them. */
export const questionsAreDue: Promise<void> = Promise.race([asked, hasLongLoaded()])

/**
 * Resolves when the layer above the pages should load: once something calls for it, else when the
 * page is idle. It is not part of the first load, but must be here before the network can fail.
 */
export const overlaysAreDue: Promise<void> = Promise.race([called, questionsAreDue])
