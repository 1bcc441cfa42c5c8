/*
 * Computes size and place of a new window from the work area of one display: the opener's, or the
 * primary one if there is no opener or it is minimized. Without an opener the result has no x and
 * y, which leaves the place to the runtime.
 */
import type { Rectangle } from 'electron'
import type { Runtime, ShellWindow } from '../runtime/Runtime'

/** A window that a page opens is placed slightly below and beside the first one. */
const SECONDARY_WINDOW_OFFSET = 28
const MARGIN = 80

interface InitialBounds {
  x?: number
  y?: number
  width: number
  height: number
  minWidth: number
  minHeight: number
}

/**
 * Leaves a margin, but not below the least size, and never exceeds the side itself: 1024 gives
 * 944, 400 gives 360, and 300 stays 300.
 */
const available = (side: number, least: number) => Math.min(side, Math.max(least, side - MARGIN))

/** The usual size of a window, or less if the screen is small. */
export function getInitialWindowBounds(
  screen: Runtime['screen'],
  openerWin?: ShellWindow | null,
): InitialBounds {
  const opener = openerWin && !openerWin.isDestroyed() ? openerWin : null
  const display =
    opener && !opener.isMinimized()
      ? screen.getDisplayMatching(opener.getBounds())
      : screen.getPrimaryDisplay()
  const area = display.workArea
  const width = Math.min(1440, available(area.width, 360))
  const height = Math.min(960, available(area.height, 480))
  // The minimum may not exceed the size, or a small screen couldn't hold the window.
  const size = { width, height, minWidth: Math.min(800, width), minHeight: Math.min(560, height) }
  return opener ? { ...placeBeside(opener, area, width, height), ...size } : size
}

function placeBeside(opener: ShellWindow, area: Rectangle, width: number, height: number) {
  const free = { x: area.width - width, y: area.height - height }
  if (opener.isMaximized() || opener.isFullScreen() || opener.isMinimized()) {
    return { x: Math.round(area.x + free.x / 2), y: Math.round(area.y + free.y / 2) }
  }
  const { x, y } = opener.getBounds()
  // The spare room is cut at zero, so the window starts at the area's edge at the earliest. With
  // 480 spare, an opener at 470 gives 498, cut to 480.
  const inside = (at: number, edge: number, spare: number) =>
    Math.min(Math.max(at + SECONDARY_WINDOW_OFFSET, edge), edge + Math.max(0, spare))
  return { x: inside(x, area.x, free.x), y: inside(y, area.y, free.y) }
}
