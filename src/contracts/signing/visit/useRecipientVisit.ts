import { type RefObject, useEffect, useMemo } from 'react'
import { useLive } from '@/lib/live/useLive'
import { RecipientVisit, type VisitSetup } from './RecipientVisit'
import { isAtRest } from './visitState'

/** A visit for as long as the component lives and `setup` is the same object. */
export function useRecipientVisit(setup: VisitSetup): RecipientVisit {
  const visit = useMemo(() => new RecipientVisit(setup), [setup])
  useEffect(() => {
    visit.start()
    return () => visit.end()
  }, [visit])
  return visit
}

/** The elements that may take the focus, marked `data-focus`, in the order in which they are tried. */
const TARGETS = {
  sign: ['sign', 'result', 'notice', 'refresh'],
  result: ['result', 'notice', 'refresh'],
  notice: ['notice', 'result', 'refresh'],
}

/** Gives the focus to the first of the named elements that is there and enabled. */
export function focusFirst(root: Element | null, names: readonly string[]): HTMLElement | undefined {
  const targets = names.map((name) =>
    root?.querySelector<HTMLElement>(`[data-focus="${name}"]:not(:disabled)`),
  )
  const target = targets.find(Boolean) ?? undefined
  target?.focus()
  return target
}

/** Moves the focus to what an action has brought about, once the page is at rest. The code gate has a rule of its own. */
export function useVisitFocus(visit: RecipientVisit, root: RefObject<HTMLElement | null>): void {
  const wish = useLive(visit.state, (state) =>
    isAtRest(state) && !state.dialogKey && state.content.at !== 'gate' ? state.focus : null,
  )
  useEffect(() => {
    if (!wish) return
    focusFirst(root.current, TARGETS[wish])
    visit.noteFocused()
  }, [visit, root, wish])
}
