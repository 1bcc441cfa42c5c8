/*
 * Draws an alert dialog with an icon, a title, an optional subject, a text and one or two buttons.
 * The caller owns the open state and hears through onClose that the dialog wants to close. Props
 * not named here go on to AlertDialogContent, so callers can set classes or data attributes on it.
 */
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  type AlertDialogContentProps,
} from '@/components/ui/AlertDialog'
import { cn } from '@/lib/look/classNames'
import type { DialogProps } from '../places/Place'

/**
 * The content's own title is left out so that title can be a required string, drawn as the heading
 * and not passed on as an attribute.
 */
interface QuestionDialogProps extends DialogProps, Omit<AlertDialogContentProps, 'title'> {
  icon: LucideIcon
  title: string
  /** Whom it concerns, as a line under the title. */
  subject?: string
  /**
   * Changes the colours of the icon and of the confirm button, not what the buttons do.
   */
  isDangerous?: boolean
  /** Absent where the dialog only tells. */
  cancelLabel?: string
  confirmLabel: string
  /**
   * Its result is not awaited, so a caller with asynchronous work starts it and deals with its
   * outcome itself.
   */
  onConfirm?: () => void
  children: ReactNode
}

/**
 * The frame of the session's questions: what will happen, to whom, and the buttons to confirm or
 * cancel.
 */
export function QuestionDialog({
  isOpen,
  onClose,
  icon: Icon,
  title,
  subject,
  isDangerous = false,
  cancelLabel,
  confirmLabel,
  onConfirm,
  className,
  children,
  ...props
}: QuestionDialogProps) {
  // With a cancelLabel such as 'Not yet' there are two buttons, cancel and action. Without one the
  // only button, such as 'Got it', takes the cancel part, and it still runs onConfirm if there is
  // one.
  const Confirm = cancelLabel ? AlertDialogAction : AlertDialogCancel
  return (
    <AlertDialog open={isOpen} onOpenChange={(isStillOpen) => isStillOpen || onClose()}>
      <AlertDialogContent className={cn('max-w-md', className)} {...props}>
        <span
          className={cn(
            'grid size-11 place-items-center rounded-xl',
            isDangerous ? 'bg-destructive/15 text-destructive' : 'bg-primary/15 text-primary',
          )}
        >
          <Icon aria-hidden className="size-5" />
        </span>
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          {subject && <p className="text-sm font-medium wrap-anywhere">{subject}</p>}
          <AlertDialogDescription>{children}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          {cancelLabel && <AlertDialogCancel>{cancelLabel}</AlertDialogCancel>}
          <Confirm {...(isDangerous && { variant: 'destructive' })} onClick={onConfirm}>
            {confirmLabel}
          </Confirm>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
