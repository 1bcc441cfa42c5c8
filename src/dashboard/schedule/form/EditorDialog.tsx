/*
 * Frames an editor as a modal dialog with a fixed header, a scrolling body and a fixed footer. It
 * holds no state: the parent mounts it to open it, and closing means that `onClose` makes the
 * parent take it away. Requests to close pass through `leave`, which may ask first, while a submit
 * goes straight to `onSubmit`. The form's busy flag blocks the first path, and its error appears
 * above the footer buttons.
 */
import type { ReactNode, Ref } from 'react'
import type { FormState } from '@/components/forms/useForm'
import { Alert } from '@/components/ui/Alert'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { cn } from '@/lib/look/classNames'
import { SessionKindTile } from '../sessionKinds'
import type { Draft } from './useFormDraft'

export interface EditorDialogProps {
  type: string
  title: string
  description: string
  /**
   * While `isBusy` is set, Escape and the cross do nothing, so they can't close the dialog in the
   * middle of a save.
   */
  form: FormState
  /** Asks before changes are lost. */
  leave: Draft<object>['leave']
  onClose: () => void
  onCloseAutoFocus?: (event: Event) => void
  /**
   * The form has `noValidate`, so the browser checks no field first; the callback has to find
   * faults itself.
   */
  onSubmit: () => void
  /** Stays under the title while the fields scroll. */
  toolbar?: ReactNode
  /**
   * Lies inside the form element, so a submit button here fires `onSubmit`; the toolbar lies
   * outside it.
   */
  footer: ReactNode
  bodyRef?: Ref<HTMLDivElement>
  className?: string
  children: ReactNode
}

/** The border keeps the title and the cross below an iPhone's clock. */
const FULL_ON_PHONES = [
  'max-sm:h-dvh max-sm:max-h-none max-sm:w-full max-sm:rounded-none max-sm:border-x-0 max-sm:border-b-0',
  'max-sm:border-t-[length:env(safe-area-inset-top)] max-sm:border-t-transparent',
]

/** The frame of a long form: its title, error and buttons stay in view, and no stray press closes it. */
export function EditorDialog({ form, leave, onClose, onSubmit, ...shown }: EditorDialogProps) {
  return (
    <Dialog open onOpenChange={() => form.isBusy || void leave(onClose)}>
      <DialogContent
        className={cn('flex max-w-2xl flex-col gap-0 overflow-hidden p-0', FULL_ON_PHONES, shown.className)}
        onCloseAutoFocus={shown.onCloseAutoFocus}
        onInteractOutside={(event) => event.preventDefault()}
      >
        <header className="flex flex-col gap-4 border-b p-4 sm:px-6 sm:pt-5 squat:hidden">
          <div className="flex items-center gap-3 pr-8">
            <SessionKindTile type={shown.type} />
            <div className="min-w-0">
              <DialogTitle className="text-lg">{shown.title}</DialogTitle>
              <DialogDescription className="max-sm:sr-only">{shown.description}</DialogDescription>
            </div>
          </div>
          {shown.toolbar}
        </header>
        <form
          ref={form.ref}
          noValidate
          aria-busy={form.isBusy}
          className="flex min-h-0 flex-1 flex-col"
          onSubmit={(event) => {
            // Without this the browser would send the form itself and reload the page.
            event.preventDefault()
            onSubmit()
          }}
        >
          <div
            ref={shown.bodyRef}
            className="relative min-h-0 flex-1 overflow-y-auto overscroll-contain p-4 sm:p-6"
          >
            {shown.children}
          </div>
          <footer className="flex flex-col gap-3 border-t p-4 pb-[max(1rem,env(safe-area-inset-bottom))] sm:px-6">
            {form.error && <Alert>{form.error}</Alert>}
            <div className="flex items-center justify-end gap-2">{shown.footer}</div>
          </footer>
        </form>
      </DialogContent>
    </Dialog>
  )
}
