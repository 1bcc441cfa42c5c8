import { useLayoutEffect, useRef, type KeyboardEvent, type ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'

const FIRST_TO_FOCUS = '[data-pv-focus="phone"], [data-pv-focus="send"], [data-pv-focus="code"], h2'

export interface GraceDialogProps {
  /** Missing where Escape must not close it. */
  onEscape?: () => void
  children: ReactNode
}

/** Covers the whole window. If the browser closes the dialog by itself, it opens again. */
export function GraceDialog({ onEscape, children }: GraceDialogProps) {
  const t = useTranslation()
  const dialog = useRef<HTMLDialogElement>(null)

  useLayoutEffect(() => {
    const shown = dialog.current
    shown?.showModal()
    return () => shown?.close()
  }, [])

  const reopen = () => {
    const shown = dialog.current
    if (!shown?.isConnected || shown.open) return
    shown.showModal()
    shown.querySelector<HTMLElement>(FIRST_TO_FOCUS)?.focus({ preventScroll: true })
  }
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.stopPropagation()
    // The phone panel has already used this Escape to close itself.
    if (event.defaultPrevented) return
    event.preventDefault()
    if (!event.repeat) onEscape?.()
  }
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- Escape belongs to a dialog
    <dialog
      ref={dialog}
      aria-label={t('Verify your phone')}
      onKeyDown={handleKeyDown}
      onCancel={(event) => event.preventDefault()}
      onClose={reopen}
      className="fixed inset-0 m-0 size-full max-h-none max-w-none overflow-y-auto border-0 bg-background p-0 text-foreground outline-none"
    >
      {children}
    </dialog>
  )
}
