/*
 * Shows the `toast` of the frame state until 3.5 seconds have passed or the user dismisses it.
 * Both ways set the field to null, which empties the live region but leaves the region itself
 * mounted, so that screen readers are already watching it when the next message arrives.
 */
import { Check, CircleAlert, Sparkles, TriangleAlert, X } from 'lucide-react'
import { useEffect } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { frameState } from './frameState'

const SHOWN_MS = 3_500

const SIGNS = {
  success: <Check aria-hidden className="text-success" />,
  info: <Sparkles aria-hidden className="text-cyan-700 dark:text-cyan-400" />,
  warn: <TriangleAlert aria-hidden className="text-warning" />,
  error: <CircleAlert aria-hidden className="text-destructive" />,
}

const dismiss = () => frameState.patch({ toast: null })

/** The console's short notice, above the quick launch that may have caused it. */
export function ConsoleToast() {
  const t = useTranslation()
  const { toast } = useLive(frameState)
  useEffect(() => {
    // `showConsoleToast` makes a new object each time, so even a repeated message restarts the
    // clock: shown at 0 s and again at 2 s, it leaves at 5.5 s. Without the cleanup the first
    // timer would close it at 3.5 s.
    if (!toast) return undefined
    const timer = setTimeout(dismiss, SHOWN_MS)
    return () => clearTimeout(timer)
  }, [toast])

  return (
    <div
      aria-live="polite"
      className="fixed right-4 bottom-[max(1rem,env(safe-area-inset-bottom))] z-200 max-w-[min(26rem,100vw-2rem)]"
    >
      {toast && (
        <div className="pointer-events-auto flex items-center gap-3 rounded-xl border bg-popover py-2 pr-2 pl-4 shadow-float motion-safe:animate-rise [&>svg]:size-4 [&>svg]:shrink-0">
          {SIGNS[toast.kind]}
          <p className="min-w-0">{toast.message}</p>
          <Button variant="ghost" size="icon" aria-label={t('Dismiss')} onClick={dismiss}>
            <X aria-hidden />
          </Button>
        </div>
      )}
    </div>
  )
}
