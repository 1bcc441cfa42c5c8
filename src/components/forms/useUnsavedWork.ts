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
 * While an editor's work is unsaved, every way out asks first: closing the page, Back and Forward,
 * links, the navigation and signing out. The returned function asks the same for the editor's own
 * ways out, such as its cross. `ask` must stay the same function. If an editor leaves right after
 * saving, render it as saved first (`flushSync`).
 */
export function useUnsavedWork(isUnsaved: boolean, ask: AskToDiscard = confirmDiscard) {
  const id = useId()
  // Null in a part that is drawn without a router.
  const router = useContext(UNSAFE_NavigationContext) as ContextType<typeof UNSAFE_NavigationContext> | null
  const place = useContext(UNSAFE_LocationContext) as ContextType<typeof UNSAFE_LocationContext> | null
  const [navigator, location] = [router?.navigator, place?.location]
  useLayoutEffect(
    () => (isUnsaved && navigator ? holdUnsavedWork(id, ask, navigator) : undefined),
    // `location`: an editor that is still here after a move holds its work again.
    [isUnsaved, id, ask, navigator, location],
  )
  return async (leave: () => void): Promise<void> => {
    if (isUnsaved && !(await ask())) return
    unsavedWork.delete(id)
    leave()
  }
}
