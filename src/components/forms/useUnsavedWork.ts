import { type ContextType, useContext, useId, useLayoutEffect } from 'react'
import { UNSAFE_LocationContext, UNSAFE_NavigationContext } from 'react-router'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { type AskToDiscard, unsavedWork } from '@/lib/guards/unsavedWork'
import { holdUnsavedWork } from '@/lib/guards/waysOut'
import { text } from '@/lib/language/translate'

/** Asks before changes that were not saved are thrown away. */
export const confirmDiscard: AskToDiscard = () =>
  confirmDialog({
    title: text('Discard your changes?'),
    description: text('What you entered here has not been saved.'),
    confirmLabel: text('Discard'),
    cancelLabel: text('Keep editing'),
    tone: 'warning',
  })

/**
 * While an editor's work is unsaved, every way out asks first: closing the page, Back and Forward, links, the navigation
 * and signing out. The answer is for the editor's own ways out, such as its cross, and asks the same. `ask` must stay the
 * same function. An editor that moves on right after saving has to be drawn as saved before that (`flushSync`).
 */
export function useUnsavedWork(isUnsaved: boolean, ask: AskToDiscard = confirmDiscard) {
  const id = useId()
  // Null in a part that is drawn without a router.
  const router = useContext(UNSAFE_NavigationContext) as ContextType<typeof UNSAFE_NavigationContext> | null
  const place = useContext(UNSAFE_LocationContext) as ContextType<typeof UNSAFE_LocationContext> | null
  const [navigator, location] = [router?.navigator, place?.location]
  useLayoutEffect(
    () => (isUnsaved && navigator ? holdUnsavedWork(id, ask, navigator) : undefined),
    // An editor that outlives a move to which its person agreed holds its work again.
    [isUnsaved, id, ask, navigator, location],
  )
  return async (leave: () => void): Promise<void> => {
    if (isUnsaved && !(await ask())) return
    unsavedWork.delete(id)
    leave()
  }
}
