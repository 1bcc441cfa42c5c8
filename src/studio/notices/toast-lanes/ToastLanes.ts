import { setToastPlacement } from '@/lib/toasts/toast'
import { service } from '../../places/service'
import { LANE_MARKS, measureToastLanes } from './measureToastLanes'

const ANCHOR = '[data-studio-video-area]'
const WATCHED = [ANCHOR, ...Object.values(LANE_MARKS)].join()

/** Scripts cannot ask for the safe areas of a screen, but they can measure an element that keeps to them. */
function createInsetProbe(): HTMLElement {
  const probe = document.createElement('div')
  probe.style.cssText =
    'position:fixed;top:0;left:env(safe-area-inset-left,0px);right:env(safe-area-inset-right,0px);visibility:hidden'
  return document.body.appendChild(probe)
}

/**
 * Ignores changes of text, as at each key press. If they change an element's size, the observer of
 * sizes reports that.
 */
const concernsElements = ({ type, addedNodes, removedNodes }: MutationRecord) =>
  type === 'attributes' || [...addedNodes, ...removedNodes].some((node) => node instanceof Element)

function followToastLanes(signal: AbortSignal): void {
  const probe = createInsetProbe()
  let watched = new Set<Element>()
  let frame = 0
  const schedule = () => void (frame ||= requestAnimationFrame(measure))
  const sizes = new ResizeObserver(schedule)
  const tree = new MutationObserver((changes) => changes.some(concernsElements) && schedule())

  function measure() {
    frame = 0
    const present = new Set(document.querySelectorAll(WATCHED))
    for (const element of watched) if (!present.has(element)) sizes.unobserve(element)
    for (const element of present) if (!watched.has(element)) sizes.observe(element)
    watched = present
    const anchor = document.querySelector(ANCHOR)
    const { left, right } = probe.getBoundingClientRect()
    const insets = { left, right: document.documentElement.clientWidth - right }
    setToastPlacement(anchor && measureToastLanes(anchor, insets))
  }

  measure()
  tree.observe(document.body, { subtree: true, childList: true, attributeFilter: ['hidden', 'data-removed'] })
  window.addEventListener('resize', schedule, { signal })
  for (const type of ['resize', 'scroll']) window.visualViewport?.addEventListener(type, schedule, { signal })
  signal.addEventListener('abort', () => {
    cancelAnimationFrame(frame)
    sizes.disconnect()
    tree.disconnect()
    probe.remove()
    setToastPlacement(null)
  })
}

/** Keeps toasts clear of the top bar, the notices and the panels for as long as the stage is shown. */
export default service((_, signal) => followToastLanes(signal))
