import type { Clock } from '../runtime/Clock'
import type { Page } from '../runtime/Runtime'

/** Browsers, too, let a page open a window for as long after a press. */
const PRESS_COUNTS_MS = 5_000
/**
 * Some windows open without a press that the shell hears of: a finger's press in a site on stage, or the host's next page
 * once an order is paid.
 */
const MAX_WITHOUT_PRESS = 3
const WITHOUT_PRESS_WITHIN_MS = 60_000

/**
 * The runtime doesn't block popups, so a site that is shown in a meeting could open any number of them. Answers whether
 * the page, or a frame in it, may open one more: one for each press, and a few without.
 */
export function limitPopups(page: Page, clock: Clock): () => boolean {
  let pressedAt = -Infinity
  let withoutPress: readonly number[] = []
  const notePress = () => void (pressedAt = clock.now())
  page.on('before-mouse-event', (_event, { type }) => {
    if (type === 'mouseDown') notePress()
  })
  page.on('before-input-event', (_event, { type, key, isAutoRepeat }) => {
    if (type === 'keyDown' && key === 'Enter' && !isAutoRepeat) notePress()
  })
  return () => {
    const now = clock.now()
    const isPressed = now - pressedAt < PRESS_COUNTS_MS
    pressedAt = -Infinity
    if (isPressed) return true
    withoutPress = withoutPress.filter((openedAt) => now - openedAt < WITHOUT_PRESS_WITHIN_MS)
    if (withoutPress.length >= MAX_WITHOUT_PRESS) return false
    withoutPress = [...withoutPress, now]
    return true
  }
}
