import { X } from 'lucide-react'
import { Dialog as DialogKit } from 'radix-ui'
import type { ComponentProps } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'
import { DIALOG_OVERLAY_CLASSES, DIALOG_PANEL_CLASSES } from './dialogClasses'
import { FloatingLayer, FullscreenEnd } from './FloatingLayer'
import { returnFocus } from './returnFocus'

export const Dialog = DialogKit.Root
export const DialogTrigger = DialogKit.Trigger
export const DialogClose = DialogKit.Close

export interface DialogContentProps extends ComponentProps<typeof DialogKit.Content> {
  overlayClassName?: string
  /** The cross in the corner. Off where the dialog brings its own way out. */
  closeButton?: boolean
  /** The accessible name of the cross, if not "Close". */
  closeLabel?: string
  /** Where the dialog is drawn, if not at the page's end. Needed inside a native modal dialog. */
  container?: HTMLElement | null
}

/** A modal dialog. Give it a `DialogTitle`: it is what screen readers announce. */
export function DialogContent({
  className,
  overlayClassName,
  closeButton = true,
  closeLabel,
  container,
  onCloseAutoFocus,
  children,
  ...props
}: DialogContentProps) {
  const t = useTranslation()
  return (
    <DialogKit.Portal container={container}>
      <DialogKit.Overlay className={cn(LAYER_CLASSES.dialog, DIALOG_OVERLAY_CLASSES, overlayClassName)} />
      <DialogKit.Content
        className={cn(LAYER_CLASSES.dialog, DIALOG_PANEL_CLASSES, className)}
        onCloseAutoFocus={returnFocus(onCloseAutoFocus)}
        {...props}
      >
        <FloatingLayer>{children}</FloatingLayer>
        <FullscreenEnd />
        {closeButton && (
          <DialogKit.Close
            aria-label={closeLabel ?? t('Close')}
            className="focus-ring absolute top-3.5 right-3.5 grid size-8 place-items-center rounded-lg text-muted-foreground transition-colors after:absolute after:-inset-1.5 hover:bg-accent hover:text-accent-foreground"
          >
            <X aria-hidden className="size-4" />
          </DialogKit.Close>
        )}
      </DialogKit.Content>
    </DialogKit.Portal>
  )
}

export function DialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-1.5 pr-8', className)} {...props} />
}

/** The buttons: beside each other at the right, on phones below each other, the confirming one always last. */
export function DialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-2 sm:flex-row sm:justify-end', className)} {...props} />
}

export function DialogTitle({ className, ...props }: ComponentProps<typeof DialogKit.Title>) {
  return <DialogKit.Title className={cn('text-xl font-semibold wrap-anywhere', className)} {...props} />
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof DialogKit.Description>) {
  return (
    <DialogKit.Description
      className={cn('text-sm text-pretty text-muted-foreground wrap-anywhere', className)}
      {...props}
    />
  )
}
