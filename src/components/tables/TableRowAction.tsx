/*
 * Draws the buttons of a table row, and puts a question before those that need one. Without a
 * confirmation, a press runs the action directly. With one, the press only opens a dialog, whose
 * own button runs the action, waits for it and then closes, whether it succeeded or failed. The
 * open state belongs to the row's button, while the dialog keeps for itself whether the action is
 * running and whether the answer was yes. The latter decides at closing who may place the focus.
 */
import type { LucideIcon } from 'lucide-react'
import { useRef, useState, type ComponentProps, type ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { cn } from '@/lib/look/classNames'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '../ui/AlertDialog'
import { Button } from '../ui/Button'

/**
 * The key "plain" is the look without a tone. The tone prop leaves it out, so callers get it by
 * giving no tone.
 */
const TONES = {
  plain: { variant: 'outline', classes: '' },
  primary: { variant: 'outline', classes: 'border-primary/50 bg-primary/15 hover:bg-primary/25' },
  success: { variant: 'outline', classes: 'border-success/30 text-success hover:text-success' },
  active: { variant: 'outline', classes: 'border-primary/50 text-highlight' },
  danger: {
    variant: 'ghost',
    classes: 'text-muted-foreground hover:bg-destructive/15 hover:text-destructive',
  },
  ghost: { variant: 'ghost', classes: 'text-muted-foreground' },
} as const

interface RowConfirmation {
  title: string
  description: ReactNode
  cancelLabel?: string
  /** Runs when the dialog closes after a "yes". Prevent the event to put the focus elsewhere. */
  onConfirmClose?: (event: Event) => void
}

/**
 * The native onClick gives way to one that may return anything, a promise included, because the
 * dialog awaits it. Children are left out since the content is built from icon and label.
 */
export interface TableRowActionProps extends Omit<ComponentProps<'button'>, 'onClick' | 'children'> {
  /** Translated. */
  label: string
  icon?: LucideIcon
  tone?: Exclude<keyof typeof TONES, 'plain'>
  shape?: 'round'
  confirmation?: RowConfirmation
  /**
   * The label then remains only as the title and the accessible name.
   */
  iconOnly?: boolean
  /** Otherwise a table of medium width shows only the icon. */
  alwaysShowLabel?: boolean
  /** Shows its own failures. The question stays open until it is done. */
  onClick?: () => unknown
}

/** The buttons of one row. */
export function RowActions({ className, ...props }: ComponentProps<'div'>) {
  // These widths are those of the surrounding container, not of the window. The same 44rem is
  // where labels beside an icon begin to hide.
  return (
    <div
      className={cn('flex items-center gap-1.5 @max-[44rem]:flex-wrap @min-[44rem]:justify-end', className)}
      {...props}
    />
  )
}

/** One button of a row. With `confirmation` it asks first, and waits for the action to end. */
export function TableRowAction(props: TableRowActionProps) {
  const {
    label,
    icon: Icon,
    tone,
    shape,
    confirmation,
    iconOnly,
    alwaysShowLabel,
    onClick,
    className,
    ...rest
  } = props
  // The dialog is opened by state and has no trigger of its own, so the focus finds its way back
  // through this ref.
  const button = useRef<HTMLButtonElement>(null)
  // Made at the first press: a list of hundreds of rows would otherwise hold hundreds of closed dialogs.
  const [question, setQuestion] = useState<'never-asked' | 'open' | 'closed'>('never-asked')
  const { variant, classes } = TONES[tone ?? 'plain']
  return (
    <>
      <Button
        ref={button}
        type="button"
        size="sm"
        variant={variant}
        title={label}
        aria-label={label}
        data-tone={tone}
        className={cn(
          classes,
          iconOnly && 'w-8 px-0 pointer-coarse:w-11',
          shape === 'round' && 'rounded-full',
          className,
        )}
        onClick={confirmation ? () => setQuestion('open') : onClick}
        {...rest}
      >
        {Icon && <Icon aria-hidden />}
        {!iconOnly && (
          <span className={cn(Icon && !alwaysShowLabel && '@min-[44rem]:@max-6xl:hidden')}>{label}</span>
        )}
      </Button>
      {confirmation && question !== 'never-asked' && (
        <Question
          {...confirmation}
          isOpen={question === 'open'}
          confirmLabel={label}
          onConfirm={rest.disabled ? undefined : onClick}
          onClose={() => setQuestion('closed')}
          giveFocusBack={() => button.current?.focus()}
        />
      )}
    </>
  )
}

interface QuestionProps extends RowConfirmation {
  isOpen: boolean
  confirmLabel: string
  /**
   * Undefined also while the row's button is disabled: an action that becomes unavailable under an
   * open question can't be confirmed any more.
   */
  onConfirm: (() => unknown) | undefined
  onClose: () => void
  giveFocusBack: () => void
}

function Question(props: QuestionProps) {
  const { isOpen, title, description, cancelLabel, confirmLabel, onConfirm, onClose } = props
  const t = useTranslation()
  const [isBusy, setIsBusy] = useState(false)
  // A ref, as nothing drawn depends on it.
  const wasConfirmed = useRef(false)
  const confirm = async () => {
    wasConfirmed.current = true
    setIsBusy(true)
    try {
      // Takes a plain value as well as a promise, and a synchronous throw lands in the same catch.
      await onConfirm?.()
    } catch (error) {
      logger.warn('[TableRowAction] The action failed:', error)
    }
    setIsBusy(false)
    // Goes straight to the parent, because onOpenChange below turns down every closing while the
    // action runs.
    onClose()
  }
  const placeFocus = (event: Event) => {
    // After a "yes" the caller goes first and may prevent the event. After Cancel or Escape it
    // isn't asked.
    if (wasConfirmed.current) props.onConfirmClose?.(event)
    // The component stays mounted between openings, so a "yes" left standing here would count for
    // a later Cancel.
    wasConfirmed.current = false
    if (!event.defaultPrevented) props.giveFocusBack()
  }
  return (
    <AlertDialog open={isOpen} onOpenChange={() => isBusy || onClose()}>
      <AlertDialogContent onCloseAutoFocus={placeFocus}>
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          <AlertDialogDescription>{description}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isBusy}>{cancelLabel ?? t('Cancel')}</AlertDialogCancel>
          <Button variant="destructive" aria-busy={isBusy} disabled={isBusy || !onConfirm} onClick={confirm}>
            {isBusy ? t('Working...') : confirmLabel}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
