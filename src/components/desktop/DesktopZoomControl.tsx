/*
 * Shows the zoom as a percentage between two step buttons, with a button that goes back to 100%.
 * Clicks just send commands: the step size is the shell's affair, and the number moves when a new
 * state arrives.
 */
import { Minus, Plus } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import type { DesktopAppState } from '@/lib/platform/desktopBridge'
import { RollingNumber } from './RollingNumber'
import type { RunDesktopCommand } from './useDesktopApp'

/** One zoom for the whole app. */
export function DesktopZoomControl({ state, run }: { state: DesktopAppState; run: RunDesktopCommand }) {
  const t = useTranslation()
  // The step buttons compare the exact factor with the shell's limits and turn off at or past
  // them.
  const { zoomFactor, minZoomFactor, maxZoomFactor } = state
  // Rounded for display, and the reset button goes by the rounded number too: a factor of 1.004
  // shows as 100% and leaves nothing to reset.
  const percent = Math.round(zoomFactor * 100)
  return (
    <>
      <Button variant="ghost" size="sm" disabled={percent === 100} onClick={() => void run('zoom-reset')}>
        {t('Reset to 100%')}
      </Button>
      <div className="flex items-center rounded-full border bg-field p-0.5">
        <Button
          variant="ghost"
          size="icon"
          className="size-7 rounded-full"
          aria-label={t('Zoom out')}
          disabled={zoomFactor <= minZoomFactor}
          onClick={() => void run('zoom-out')}
        >
          <Minus aria-hidden />
        </Button>
        <span aria-live="polite" className="w-12 text-center text-sm font-medium">
          <RollingNumber value={percent} />
        </span>
        <Button
          variant="ghost"
          size="icon"
          className="size-7 rounded-full"
          aria-label={t('Zoom in')}
          disabled={zoomFactor >= maxZoomFactor}
          onClick={() => void run('zoom-in')}
        >
          <Plus aria-hidden />
        </Button>
      </div>
    </>
  )
}
