/*
 * Renders a confirmation dialog and passes on one answer for each opening. The content props run
 * through `useContentWhileClosing`, so the wording holds still while the dialog fades out, and the
 * buttons and the dialog's own closing run through `useSingleAnswer`. The caller owns `open`: an
 * answer calls back but closes nothing here. Clicks are kept from travelling on to whatever
 * component the dialog is rendered in.
 */
import { useEffect, useRef, useState, type MouseEvent } from 'react'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogTitle,
} from '@/components/ui/AlertDialog'
import type { ConfirmDialogConfig } from '@/lib/dialogs/confirmDialog'
import { formatConfirmTitle } from '@/lib/dialogs/confirmTitle'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { CONFIRM_ICONS, CONFIRM_LOOKS } from './confirmLooks'

export interface SafetyCheckDialogProps extends ConfirmDialogConfig {
  open: boolean
  /**
   * Blocks only the confirm button; cancelling still works.
   */
  confirmDisabled?: boolean
  onConfirm: () => void
  onCancel: () => void
}

/**
 * Used for empty texts as well as missing ones.
 */
const DEFAULTS = {
  badge: text('Safety check'),
  confirmLabel: text('Confirm'),
  cancelLabel: text('Keep it'),
}

const BUTTON_CLASSES = 'h-auto min-h-11 py-2 whitespace-normal sm:flex-1'

/** A closing dialog keeps its last content: it must not turn empty, or show the next question. */
function useContentWhileClosing(content: ConfirmDialogConfig, isOpen: boolean): ConfirmDialogConfig {
  const [kept, setKept] = useState(content)
  // Takes the names from both sides, so a field that was dropped counts as a change: going from a
  // title with a subject to a title alone is noticed through `subject`.
  const names = Object.keys({ ...kept, ...content }) as (keyof ConfirmDialogConfig)[]
  // Compares field by field because the rest props form a new object on each render. Comparing the
  // objects themselves would set state again and again.
  const isChanged = names.some((name) => kept[name] !== content[name])
  // While open, the copy follows the content; once closed, it stays at what was last shown.
  if (isOpen && isChanged) setKept(content)
  return isOpen ? content : kept
}

/** Lets only the first answer of an opening through: a second click must not do the thing twice. */
function useSingleAnswer(open: boolean, title: string, subject?: string): (answer: () => void) => void {
  const isAnswered = useRef(false)
  // A new opening, title or subject makes the dialog answerable again. Two questions in a row that
  // share both without closing in between need a fresh mount, for instance through a `key`.
  useEffect(() => {
    isAnswered.current = false
  }, [open, title, subject])
  return (answer) => {
    if (isAnswered.current) return
    // Marked before the callback runs, so that a close reported during or after a confirmation
    // can't count as a cancel too.
    isAnswered.current = true
    answer()
  }
}

/** The question "are you sure?". Most callers want `confirmDialog`, which shows it for them. */
export function SafetyCheckDialog({
  open,
  confirmDisabled = false,
  onConfirm,
  onCancel,
  ...content
}: SafetyCheckDialogProps) {
  // Goes by the live content, not the kept one, because it has to notice the next question.
  const answerOnce = useSingleAnswer(open, content.title, content.subject)
  const shown = useContentWhileClosing(content, open)
  const t = useTranslation()
  // Falls back twice: a missing tone means "danger", and so does one that has no look.
  const look = CONFIRM_LOOKS[shown.tone ?? 'danger'] ?? CONFIRM_LOOKS.danger
  const answerWith = (answer: () => void) => (event: MouseEvent) => {
    // React events bubble along the component tree, even out of a portal. A dialog rendered inside
    // a clickable card would otherwise press that card as well.
    event.stopPropagation()
    answerOnce(answer)
  }

  return (
    <AlertDialog open={open} onOpenChange={(isOpen) => !isOpen && answerOnce(onCancel)}>
      <AlertDialogContent className="max-w-md justify-items-center gap-6 text-center" onClick={stopClick}>
        <ConfirmMessage {...shown} />
        <AlertDialogFooter className="w-full">
          <AlertDialogCancel className={BUTTON_CLASSES} onClick={answerWith(onCancel)}>
            {t(shown.cancelLabel || DEFAULTS.cancelLabel)}
          </AlertDialogCancel>
          <AlertDialogAction
            variant={look.button}
            className={cn(BUTTON_CLASSES, look.buttonClass)}
            disabled={confirmDisabled}
            onClick={answerWith(onConfirm)}
          >
            {t(shown.confirmLabel || DEFAULTS.confirmLabel)}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}

/**
 * For clicks inside the dialog that hit neither button.
 */
const stopClick = (event: MouseEvent): void => event.stopPropagation()

function ConfirmMessage({ title, description, subject, badge, tone, icon }: ConfirmDialogConfig) {
  const t = useTranslation()
  const look = CONFIRM_LOOKS[tone ?? 'danger'] ?? CONFIRM_LOOKS.danger
  const Icon = CONFIRM_ICONS[icon ?? 'trash'] ?? CONFIRM_ICONS.trash
  // Doubles as the hidden description when none is given, so that screen readers still find one.
  const label = t(badge || DEFAULTS.badge)
  // The subject's chip is left out when the subject is only blanks, and a long one scrolls inside
  // it rather than stretching the dialog.
  return (
    <div className="flex w-full flex-col items-center gap-3">
      <span className={cn('mb-1 grid size-14 place-items-center rounded-2xl border', look.frame)}>
        <Icon aria-hidden className="size-6" />
      </span>
      <span className={cn('inline-flex items-center gap-2 text-xs font-medium', look.accent)}>
        <span aria-hidden className="size-1.5 rounded-full bg-current motion-safe:animate-breathe" />
        {label}
      </span>
      <AlertDialogTitle className="text-balance">{t(formatConfirmTitle(title, subject))}</AlertDialogTitle>
      <AlertDialogDescription className={description ? 'max-w-[22rem]' : 'sr-only'}>
        {description ? t(description) : label}
      </AlertDialogDescription>
      {subject?.trim() && (
        <span
          className={cn(
            'max-h-32 max-w-full overflow-y-auto rounded-lg border px-3 py-1.5 text-sm font-medium wrap-anywhere',
            look.chip,
          )}
        >
          {subject}
        </span>
      )}
    </div>
  )
}
