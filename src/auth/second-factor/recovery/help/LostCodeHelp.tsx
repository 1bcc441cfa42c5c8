/*
 * Puts a link under a code field that opens the support form in a dialog. The dialog's open state
 * lives here, and the form reports back through onClose. Opening also works out where the dialog
 * must be placed, and closing returns the focus to the link.
 */
import { useRef, useState } from 'react'
import { Dialog, DialogContent } from '@/components/ui/Dialog'
import { useTranslation } from '@/lib/language/translate'
import type { AuthSessionOptions } from '@/lib/session/authSessionRequests'
import { DoorLinkButton } from '../../../frame/DoorLink'
import { LostCodeHelpForm } from './LostCodeHelpForm'

export interface LostCodeHelpProps {
  /** What the form begins with. */
  email?: string
  authSessionOptions: AuthSessionOptions
  className?: string
}

/** Under every code field: the way to people who help when no code comes. */
export function LostCodeHelp({ email = '', authSessionOptions, className }: LostCodeHelpProps) {
  const t = useTranslation()
  const trigger = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  // The native dialog around the link, if there is one. A modal native dialog makes the page
  // outside it inert, so content placed elsewhere could not be used.
  const [container, setContainer] = useState<HTMLElement | null>(null)
  const open = () => {
    // Looked up on the press, because the ref is empty during the first render.
    setContainer(trigger.current?.closest('dialog') ?? null)
    setIsOpen(true)
  }
  return (
    <>
      <DoorLinkButton ref={trigger} className={className} onClick={open}>
        {t('Lost your code? Contact support')}
      </DoorLinkButton>
      <Dialog open={isOpen} onOpenChange={setIsOpen}>
        <DialogContent
          className="max-w-md"
          container={container}
          // What was typed must not go away with a slip of the mouse.
          onInteractOutside={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => {
            // Replaces the default focus handling, so the page does not scroll when the focus goes
            // back to the link.
            event.preventDefault()
            trigger.current?.focus({ preventScroll: true })
          }}
        >
          <LostCodeHelpForm
            email={email}
            authSessionOptions={authSessionOptions}
            onClose={() => setIsOpen(false)}
          />
        </DialogContent>
      </Dialog>
    </>
  )
}
