import { useLayoutEffect, useRef } from 'react'

/** Nobody reads what has come up under their finger, and presses it, sooner. */
const READING_MS = 1_000
/** For so long, what a button turns into is the work of the own press. */
const ANSWER_MS = 10_000

const NO_PRESS = { deed: '', at: -Infinity }

/**
 * For a button that turns into its opposite by what others do. Two hosts who press "Pause" at once both mean the pause, and
 * the second would resume. `deed` names what a press does now, "wait" while an own one is under way. The answer carries a
 * press out, unless the button has just become another one by itself; one that `alwaysCounts` it carries out in any case.
 */
export function useReadPress(deed: string): (run: () => unknown, alwaysCounts?: boolean) => void {
  const shown = useRef({ deed, changedAt: -Infinity })
  const press = useRef(NO_PRESS)
  useLayoutEffect(() => {
    const before = shown.current.deed
    if (deed === before) return
    const { deed: pressed, at } = press.current
    const isOwn = before === 'wait' || (before === pressed && Date.now() - at < ANSWER_MS)
    shown.current = { deed, changedAt: isOwn ? -Infinity : Date.now() }
    // The room may tell of the change only after it has answered the press.
    if (deed !== 'wait' && deed !== pressed) press.current = NO_PRESS
  }, [deed])
  return (run, alwaysCounts = false) => {
    if (!alwaysCounts && Date.now() - shown.current.changedAt < READING_MS) return
    press.current = { deed, at: Date.now() }
    void run()
  }
}
