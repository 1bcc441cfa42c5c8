import { useLayoutEffect, useRef } from 'react'

/** Nobody can read a changed button and press it on purpose within this time. */
const READING_MS = 1_000
/** A change of the button within this time after a press counts as the result of that press. */
const ANSWER_MS = 10_000

const NO_PRESS = { deed: '', at: -Infinity }

/**
 * For a button that others can turn into its opposite. If two hosts press "Pause" at once, the
 * second press must not resume. `deed` names what a press does now, and `isBusy` says that an own press
 * is under way. The returned function runs a press, unless somebody else has just changed the
 * button. With `alwaysCounts` it runs in any case.
 */
export function useReadPress(
  nextDeed: string,
  isBusy = false,
): (run: () => unknown, alwaysCounts?: boolean) => void {
  const deed = isBusy ? 'wait' : nextDeed
  const shown = useRef({ deed, changedAt: -Infinity })
  const press = useRef(NO_PRESS)
  useLayoutEffect(() => {
    const before = shown.current.deed
    if (deed === before) return
    const { deed: pressed, at } = press.current
    const isOwn = before === 'wait' || (before === pressed && Date.now() - at < ANSWER_MS)
    shown.current = { deed, changedAt: isOwn ? -Infinity : Date.now() }
    // The room may answer the press before it tells of the change. So the press is kept until then.
    if (deed !== 'wait' && deed !== pressed) press.current = NO_PRESS
  }, [deed])
  return (run, alwaysCounts = false) => {
    if (!alwaysCounts && Date.now() - shown.current.changedAt < READING_MS) return
    press.current = { deed, at: Date.now() }
    void run()
  }
}
