/*
 * Dresses Radix's alert dialog in the app's classes. Root and Trigger are passed on as they are,
 * and the footer is the one of the ordinary dialog. The open state stays with Root; the other
 * Radix parts reach it through context, so they must be rendered inside it. The content draws
 * overlay and panel in a portal, and a caller's focus handler passes through returnFocus.
 */
import { AlertDialog as AlertDialogKit } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'
import { buttonClasses, type ButtonLook } from './buttonClasses'
import { DialogFooter } from './Dialog'
import { DIALOG_OVERLAY_CLASSES, DIALOG_PANEL_CLASSES } from './dialogClasses'
import { FloatingLayer, FullscreenEnd } from './FloatingLayer'
import { returnFocus } from './returnFocus'

export const AlertDialog = AlertDialogKit.Root
export const AlertDialogTrigger = AlertDialogKit.Trigger
export const AlertDialogFooter = DialogFooter

export interface AlertDialogContentProps extends ComponentProps<typeof AlertDialogKit.Content> {
  overlayClassName?: string
}

/** A question that must be answered: a press outside doesn't close it. It lies above all other dialogs. */
export function AlertDialogContent({
  className,
  overlayClassName,
  onCloseAutoFocus,
  children,
  ...props
}: AlertDialogContentProps) {
  // onCloseAutoFocus was taken out of the props above, so spreading the rest after it can't
  // replace the wrapped handler.
  return (
    <AlertDialogKit.Portal>
      <AlertDialogKit.Overlay
        className={cn(LAYER_CLASSES.studioDialogOverlay, DIALOG_OVERLAY_CLASSES, overlayClassName)}
      />
      <AlertDialogKit.Content
        className={cn(LAYER_CLASSES.studioDialog, DIALOG_PANEL_CLASSES, 'max-w-md', className)}
        onCloseAutoFocus={returnFocus(onCloseAutoFocus)}
        {...props}
      >
        <FloatingLayer>{children}</FloatingLayer>
        <FullscreenEnd />
      </AlertDialogKit.Content>
    </AlertDialogKit.Portal>
  )
}

export function AlertDialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-1.5', className)} {...props} />
}

/**
 * Radix names the dialog after this element for screen readers, so each question needs one.
 */
export function AlertDialogTitle({ className, ...props }: ComponentProps<typeof AlertDialogKit.Title>) {
  return <AlertDialogKit.Title className={cn('text-xl font-semibold wrap-anywhere', className)} {...props} />
}

/**
 * Radix ties this text to the dialog as its description.
 */
export function AlertDialogDescription({
  className,
  ...props
}: ComponentProps<typeof AlertDialogKit.Description>) {
  return (
    <AlertDialogKit.Description
      className={cn('text-sm text-pretty text-muted-foreground wrap-anywhere', className)}
      {...props}
    />
  )
}

/**
 * A press closes the dialog through Root's onOpenChange, which an owner that controls the open
 * state may ignore.
 */
export function AlertDialogCancel({ className, ...props }: ComponentProps<typeof AlertDialogKit.Cancel>) {
  return <AlertDialogKit.Cancel className={cn(buttonClasses({ variant: 'outline' }), className)} {...props} />
}

export interface AlertDialogActionProps extends ComponentProps<typeof AlertDialogKit.Action> {
  variant?: ButtonLook['variant']
}

/**
 * Closes the dialog at the press, without waiting for the handler. A question that must stay open
 * during its action takes a plain button instead, as TableRowAction does.
 */
export function AlertDialogAction({ variant, className, ...props }: AlertDialogActionProps) {
  return <AlertDialogKit.Action className={cn(buttonClasses({ variant }), className)} {...props} />
}
