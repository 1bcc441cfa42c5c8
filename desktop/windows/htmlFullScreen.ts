import type { Page } from '../runtime/Runtime'

/** Where a page keeps the function that calls off its pending exit. */
const ABORT_PENDING_HTML_FS = `window[Symbol.for('halvo.abortPendingHtmlFullscreen')]`

const CANCEL_SCRIPT = `${ABORT_PENDING_HTML_FS}?.()`

/** A full screen that is just starting can't be left yet, so the exit waits for it a moment. */
const EXIT_SCRIPT = `(() => {
  ${CANCEL_SCRIPT}
  const leave = () => document.exitFullscreen().catch(() => {})
  if (document.fullscreenElement) return void leave()
  const onChange = () => {
    cleanUp()
    if (document.fullscreenElement) leave()
  }
  const cleanUp = () => {
    clearTimeout(timer)
    document.removeEventListener('fullscreenchange', onChange)
    document.removeEventListener('fullscreenerror', cleanUp)
    if (${ABORT_PENDING_HTML_FS} === cleanUp) delete ${ABORT_PENDING_HTML_FS}
  }
  const timer = setTimeout(cleanUp, 1500)
  ${ABORT_PENDING_HTML_FS} = cleanUp
  document.addEventListener('fullscreenchange', onChange)
  document.addEventListener('fullscreenerror', cleanUp)
})()`

function run(page: Page, script: string): void {
  if (page.isDestroyed()) return
  // Errors are ignored, because a page that is being left runs no scripts.
  page.executeJavaScript(script).catch(() => {})
}

/** Makes the page leave its own full screen, also one that is still starting. */
export const exitHtmlFullScreen = (page: Page): void => run(page, EXIT_SCRIPT)

export const cancelPendingHtmlExit = (page: Page): void => run(page, CANCEL_SCRIPT)
