import { useEffect, type CSSProperties } from 'react'
import { toast, Toaster as SonnerToaster, useSonner, type ToasterProps as SonnerProps } from 'sonner'
import { AboveFullscreen } from '@/components/ui/AboveFullscreen'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useToastPlacement, type ToastLane, type ToastPlacement } from '@/lib/toasts/toastPlacement'
import { ANSWER_TOASTER_ID, showToastsWith } from '@/lib/toasts/toastStore'
import './toaster.css'

export type ToasterProps = Omit<SonnerProps, 'id' | 'toastOptions'>

const SCREEN_EDGE = {
  top: 'max(1rem, env(safe-area-inset-top))',
  bottom: 'max(1rem, env(safe-area-inset-bottom))',
  left: 'max(1rem, env(safe-area-inset-left))',
  right: 'max(1rem, env(safe-area-inset-right))',
}

/** Room for a sentence and two answers on one line. */
const WIDTH = { '--width': '400px' } as CSSProperties

/** The look of a toaster while a live room decides where toasts may stand: dark, like the stage. */
function inRoom({ left, width }: ToastPlacement, lane: ToastLane): SonnerProps {
  const style = {
    '--hv-room-toast-edge': `${lane.edge}px`,
    '--hv-room-toast-floor': `${lane.floor}px`,
    '--hv-room-toast-left': `${left}px`,
    '--width': `${width}px`,
  } as CSSProperties
  return {
    theme: 'dark',
    richColors: false,
    className: cn('dark hv-room-toasts', lane.compact && 'hv-compact'),
    style,
  }
}

/**
 * A press on a toast must not count as a press outside a dialog, which would close it. Dialogs
 * listen at the document, so the body can stop the event after the toasts have received it.
 */
function useTouchableAboveDialogs(): void {
  useEffect(() => {
    const keepFromDialogs = (event: PointerEvent): void => {
      if (event.target instanceof Element && event.target.closest('[data-sonner-toast]'))
        event.stopPropagation()
    }
    document.body.addEventListener('pointerdown', keepFromDialogs)
    return () => document.body.removeEventListener('pointerdown', keepFromDialogs)
  }, [])
}

/** Draws all toasts of the page: one toaster for notices, one for toasts that ask something. Mounted once. */
export function Toaster({
  offset = SCREEN_EDGE,
  mobileOffset = SCREEN_EDGE,
  className,
  ...props
}: ToasterProps) {
  const t = useTranslation()
  const placement = useToastPlacement()
  useEffect(() => showToastsWith(toast), [])
  useTouchableAboveDialogs()
  const { toasts } = useSonner()
  const shared: SonnerProps = {
    theme: 'system',
    // In a stack only the newest can be read, and no later toast may hide what went wrong.
    expand: toasts.some(({ type }) => type === 'error'),
    ...props,
    offset,
    mobileOffset,
    style: { ...WIDTH, ...props.style },
    toastOptions: { closeButtonAriaLabel: t('Close notification') },
    containerAriaLabel: t('Notifications'),
  }
  const notes = placement ? inRoom(placement, placement.notes) : undefined
  const answers = placement ? inRoom(placement, placement.answers) : undefined
  return (
    <AboveFullscreen>
      <SonnerToaster {...shared} {...notes} className={cn('toaster group', className, notes?.className)} />
      <SonnerToaster
        {...shared}
        {...answers}
        id={ANSWER_TOASTER_ID}
        className={cn('toaster group hv-answers', className, answers?.className)}
      />
    </AboveFullscreen>
  )
}
