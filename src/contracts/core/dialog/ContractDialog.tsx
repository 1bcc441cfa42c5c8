import { X } from 'lucide-react'
import { type CSSProperties, type ReactNode, useEffectEvent, useId, useLayoutEffect, useRef } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

const PANEL_CLASSES = [
  'm-auto max-h-[90dvh] squat:max-h-dvh w-[calc(100%-1.5rem)] max-w-lg flex-col overflow-hidden open:flex',
  'rounded-2xl border bg-popover text-sm text-popover-foreground shadow-float outline-none',
  'pointer-events-auto backdrop:bg-slate-950/60 motion-safe:animate-rise',
].join(' ')

/** The open dialogs, the topmost last. */
const openDialogs: HTMLDialogElement[] = []

/** Shows a native modal for as long as it is mounted, and gives the focus back afterwards. */
function useModal(onEscape: () => void) {
  const ref = useRef<HTMLDialogElement>(null)
  const escape = useEffectEvent(onEscape)
  useLayoutEffect(() => {
    const dialog = ref.current
    if (!dialog) return undefined
    const opener = document.activeElement
    const life = new AbortController()
    const { signal } = life
    const refuseClosing = (event: Event) => {
      event.preventDefault()
      event.stopPropagation()
      escape()
    }
    // The window hears the key before a kit dialog does, and also when the focus was lost.
    const handleKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.isComposing && openDialogs.at(-1) === dialog) refuseClosing(event)
    }
    window.addEventListener('keydown', handleKey, { capture: true, signal })
    // A phone's back gesture. Browsers close a dialog at the second one, whatever the page says.
    dialog.addEventListener('cancel', (event) => event.target === dialog && refuseClosing(event), { signal })
    dialog.addEventListener('close', () => dialog.open || dialog.showModal(), { signal })
    openDialogs.push(dialog)
    dialog.showModal()
    dialog.querySelector<HTMLElement>('[data-autofocus]')?.focus({ preventScroll: true })
    return () => {
      life.abort()
      openDialogs.splice(openDialogs.indexOf(dialog), 1)
      dialog.close()
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true })
    }
  }, [])
  return ref
}

export interface ContractDialogProps {
  title: string
  description?: ReactNode
  /** While a request runs: Escape and the close button do nothing. */
  isLocked?: boolean
  /** The dialog never closes itself: its owner unmounts it. */
  onDismiss: () => void
  /** Makes content and footer one form. */
  onSubmit?: () => void
  /** Stays in sight while the content scrolls. */
  footer?: ReactNode
  className?: string
  style?: CSSProperties
  children?: ReactNode
}

/**
 * The frame of the dialogs about contracts: a native modal whose heading takes the focus, unless a control is marked
 * `data-autofocus`. All else on the page is inert, the kit's floating lists too: use native controls inside.
 */
export function ContractDialog(props: ContractDialogProps) {
  const { title, description, isLocked, onDismiss, onSubmit, footer } = props
  const t = useTranslation()
  const titleId = useId()
  const ref = useModal(() => isLocked || onDismiss())
  const content = (
    <>
      <div className="min-h-0 overflow-y-auto overscroll-contain px-5 py-5 sm:px-6">{props.children}</div>
      {footer && (
        <footer className="flex flex-wrap items-center justify-end gap-x-2 gap-y-3 border-t px-5 py-4 sm:px-6 sideways:py-2 squat:py-1">
          {footer}
        </footer>
      )}
    </>
  )
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- shortcuts of the screen behind must not fire
    <dialog
      ref={ref}
      aria-labelledby={titleId}
      className={cn(PANEL_CLASSES, props.className)}
      style={props.style}
      onKeyDown={(event) => event.stopPropagation()}
    >
      <header className="flex items-start gap-3 border-b py-4 pr-3 pl-5 sm:pl-6 sideways:py-1 squat:hidden">
        <div className="min-w-0 flex-1 self-center">
          <h2 id={titleId} tabIndex={-1} className="text-lg font-semibold wrap-anywhere outline-none">
            {title}
          </h2>
          {description && (
            <p className="line-clamp-3 wrap-anywhere sideways:hidden text-muted-foreground">{description}</p>
          )}
        </div>
        <Button
          type="button"
          variant="ghost"
          size="icon"
          aria-label={t('Close')}
          disabled={isLocked}
          onClick={onDismiss}
        >
          <X aria-hidden />
        </Button>
      </header>
      {onSubmit ? (
        <form
          className="flex min-h-0 flex-col"
          onSubmit={(event) => {
            event.preventDefault()
            event.stopPropagation()
            onSubmit()
          }}
        >
          {content}
        </form>
      ) : (
        content
      )}
    </dialog>
  )
}
