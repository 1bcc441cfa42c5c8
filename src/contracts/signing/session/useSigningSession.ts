import { type RefObject, useEffect, useMemo } from 'react'
import { useLive } from '@/lib/live/useLive'
import { SigningSession, type SigningSetup } from './SigningSession'
import { isAtRest } from './signingState'

/** A signing session. It lasts as long as the component lives and `setup` is the same object. */
export function useSigningSession(setup: SigningSetup): SigningSession {
  const session = useMemo(() => new SigningSession(setup), [setup])
  useEffect(() => {
    session.start()
    return () => session.end()
  }, [session])
  return session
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
export function useSigningFocus(session: SigningSession, root: RefObject<HTMLElement | null>): void {
  const wish = useLive(session.state, (state) =>
    isAtRest(state) && !state.dialogKey && state.content.at !== 'gate' ? state.focus : null,
  )
  useEffect(() => {
    if (!wish) return
    focusFirst(root.current, TARGETS[wish])
    session.noteFocused()
  }, [session, root, wish])
}
