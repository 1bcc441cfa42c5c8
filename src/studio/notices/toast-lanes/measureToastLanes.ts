import type { ToastLane, ToastPlacement } from '@/lib/toasts/toast'

/** How the elements that toasts keep clear of are marked. */
export const LANE_MARKS = {
  panel: '[data-sidebar-root]',
  panelHeader: '[data-studio-sheet-header]',
  above: '[data-studio-top-notice]',
  below: '[data-studio-bottom-notice]',
  /** A toast that waits for an answer: the other toasts stand under it. */
  answer: '.hv-answers [data-sonner-toast][data-removed="false"]',
  holder: '[data-studio-holds-toasts]',
  /** An open menu, list or popover. */
  menu: '[data-radix-popper-content-wrapper]:not(:has([role="tooltip"]))',
  dialog: '[role="dialog"][aria-labelledby][data-state="open"]',
} as const

const WIDEST_PX = 400
const MARGIN_PX = 12
const GAP_PX = 8
const COMPACT_BELOW_PX = 240
/** A toast of two lines. Where a menu leaves less, toasts wait until it closes. */
const USUAL_HEIGHT_PX = 72

type Band = Record<'left' | 'right' | 'top' | 'bottom', number>

const boxesOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) => element.getBoundingClientRect())

/**
 * The part of the anchor that docked panels don't cover. If one covers all of it, the part below
 * the panel's header.
 */
function freeBand(anchor: Element): Band {
  const { clientWidth, clientHeight } = document.documentElement
  const { left, right, top, bottom, width } = anchor.getBoundingClientRect()
  const band = width
    ? { left, right, top, bottom }
    : { left: 0, right: clientWidth, top: 0, bottom: clientHeight }
  for (const panel of document.querySelectorAll(LANE_MARKS.panel)) {
    const box = panel.getBoundingClientRect()
    if (!box.width) continue
    if (box.left <= band.left + 1 && box.right >= band.right - 1) {
      const header = panel.querySelector(LANE_MARKS.panelHeader)?.getBoundingClientRect()
      band.top = Math.max(band.top, header?.bottom ?? box.top)
    } else if (box.left - band.left > band.right - box.right) band.right = Math.min(band.right, box.left)
    else band.left = Math.max(band.left, box.right)
  }
  return band
}

/** Toasts must not cover the title of a dialog that has just opened. */
function boxOfDialogTitle(): DOMRect | undefined {
  const dialogs = [...document.querySelectorAll(LANE_MARKS.dialog)]
  const dialog = dialogs.findLast((element) => !element.closest(LANE_MARKS.menu))
  const title = dialog && document.getElementById(dialog.getAttribute('aria-labelledby') ?? '')
  return title?.getBoundingClientRect()
}

/** Where toasts may stand now: centered over the anchor, under its notices and beside its panels. */
export function measureToastLanes(anchor: Element, insets: { left: number; right: number }): ToastPlacement {
  const band = freeBand(anchor)
  const from = Math.max(band.left, insets.left) + MARGIN_PX
  const to = Math.min(band.right, document.documentElement.clientWidth - insets.right) - MARGIN_PX
  const width = Math.max(0, Math.min(WIDEST_PX, to - from))
  const left = (from + to - width) / 2
  const isInTheWay = (box: DOMRect) => box.height > 0 && box.right > left && box.left < left + width
  const menus = boxesOf(LANE_MARKS.menu).filter(isInTheWay)
  const hangs = ({ top, bottom }: DOMRect) => top - band.top < band.bottom - bottom
  const above = [...boxesOf(LANE_MARKS.above).filter(isInTheWay), ...menus.filter(hangs)]
  const below = [...boxesOf(LANE_MARKS.below).filter(isInTheWay), ...menus.filter((menu) => !hangs(menu))]

  const top = Math.max(band.top + MARGIN_PX, ...above.map(({ bottom }) => bottom))
  const title = boxOfDialogTitle()
  const isOnTitle = title && title.bottom > top && title.top < top + USUAL_HEIGHT_PX
  const edge = Math.round((isOnTitle ? title.bottom : top) + GAP_PX)
  const end = Math.round(Math.min(band.bottom, ...below.map((box) => box.top - GAP_PX)))
  const isHeld =
    document.querySelector(LANE_MARKS.holder) !== null || (menus.length > 0 && end - edge < USUAL_HEIGHT_PX)
  const floor = isHeld ? edge : end
  const laneFrom = (top: number): ToastLane => ({ edge: top, floor, compact: floor - top < COMPACT_BELOW_PX })
  // Its height, not its box: a toast slides in.
  const answerHeight = document.querySelector<HTMLElement>(LANE_MARKS.answer)?.offsetHeight
  return {
    left: Math.round(left),
    width: Math.round(width),
    answers: laneFrom(edge),
    notes: laneFrom(answerHeight ? edge + answerHeight + GAP_PX : edge),
  }
}
