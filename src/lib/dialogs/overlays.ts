import { wait } from '../async/wait'

const QUIET_MS = 3_000

let call = (): void => {}
const called = new Promise<void>((resolve) => (call = resolve))
let ask = (): void => {}
const asked = new Promise<void>((resolve) => (ask = resolve))

/** Says that a toast is on its way, so that the layer which shows it is needed now. */
export const callForOverlays = (): void => call()

/** The same for a question. */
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
 * Resolves when the layer above the pages should load: once something calls for it, else when the page has come to
 * rest. It has to be there before the network fails, but the first load of a page has no room for it.
 */
export const overlaysAreDue: Promise<void> = Promise.race([called, questionsAreDue])
