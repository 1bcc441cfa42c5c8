/*
 * Builds the menu shared by folder rows and element cards: a note on why changes are refused, a
 * sign-in entry for guests, then the caller's entries. An entry can act at once, or wrap its
 * action in the function passed to `children`. A wrapped action is only stored on selection and
 * runs when the menu, on closing, is about to hand back the focus.
 */
import { Ellipsis, LogIn } from 'lucide-react'
import { useId, useRef, type ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import { useElementWorkspace } from '../ElementWorkspace'
import { SIGN_IN_HINT } from './readOnlyWords'

interface RowMenuProps {
  label: string
  /** Why a signed-in person can't change the row; undefined if they can. */
  refusal?: string
  /** `afterClosing` runs an action once the menu has closed and returned the focus. */
  children: (afterClosing: (action: () => void) => () => void) => ReactNode
}

/** The menu at the end of a folder's row or an element's card. */
export function RowMenu({ label, refusal, children }: RowMenuProps) {
  const t = useTranslation()
  const { library, signIn } = useElementWorkspace()
  const noteId = useId()
  // The action waiting for the menu to close. A ref will do, as nothing drawn depends on it.
  const chosen = useRef<(() => void) | null>(null)
  const isGuest = library.store.source.access === 'guest'
  const note = isGuest ? t(SIGN_IN_HINT) : refusal
  const runChosen = (event: Event) => {
    // Closed without a wrapped action, for example by Escape: the focus returns as usual.
    if (!chosen.current) return
    // Stops the menu from moving the focus to its trigger, which would take it from a field that
    // the action opens.
    event.preventDefault()
    chosen.current()
    // Otherwise the next closing would run the same action again.
    chosen.current = null
  }
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon" aria-label={label} className="size-8 text-muted-foreground">
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="end"
        className="w-56"
        aria-describedby={note && noteId}
        onCloseAutoFocus={runChosen}
      >
        {note && (
          <p id={noteId} className="px-2.5 py-1.5 text-xs text-muted-foreground">
            {note}
          </p>
        )}
        {isGuest && (
          <DropdownMenuItem onSelect={signIn}>
            <LogIn aria-hidden />
            {t('Sign in')}
          </DropdownMenuItem>
        )}
        {note && <DropdownMenuSeparator />}
        {children((action) => () => (chosen.current = action))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
