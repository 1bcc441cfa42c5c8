/*
 * Once a second, and whenever the panel is resized, measures how the countdown row overlaps the
 * panel and hands the pixel count to the component as state.
 */
import { type RefObject, useEffect, useState } from 'react'

const GAP_PX = 6
const NEAR_PX = 4
const RECHECK_MS = 1_000

function clearanceOf(panel: HTMLElement): number {
  const row = document.querySelector('[data-breakout-timer-row]')
  const header = panel.querySelector('header')
  if (!row || !header) return 0
  const notice = (row.querySelector('[data-studio-top-notice]') ?? row).getBoundingClientRect()
  const collides = [...header.querySelectorAll('h2, span, button')].some((part) => {
    const { left, right, width } = part.getBoundingClientRect()
    return width > 0 && right > notice.left - NEAR_PX && left < notice.right + NEAR_PX
  })
  const covered = row.getBoundingClientRect().bottom - panel.getBoundingClientRect().top + GAP_PX
  // With the row's bottom at 50 and the panel's top at 20, `covered` is 36. A 40 px header then
  // yields 0 if the row meets none of its parts, but 36 if it does.
  return Math.max(0, Math.round(covered - (collides ? 0 : header.offsetHeight)))
}

/** How many pixels the panel's header must move down so that the breakout countdown covers nothing of it. */
export function useTimerRowClearance(panel: RefObject<HTMLElement | null>): number {
  const [clearance, setClearance] = useState(0)
  useEffect(() => {
    const measure = () => setClearance(panel.current ? clearanceOf(panel.current) : 0)
    // The observer reports only size changes of the panel; a row that appears or moves is noticed
    // by this timer.
    const timer = setInterval(measure, RECHECK_MS)
    const sizes = new ResizeObserver(measure)
    if (panel.current) sizes.observe(panel.current)
    return () => {
      clearInterval(timer)
      sizes.disconnect()
    }
  }, [panel])
  return clearance
}
