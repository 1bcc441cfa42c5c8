/*
 * Renders the touch-up switch, a strength slider while it is on, and a notice when there is one.
 * It holds no state of its own: what it shows is read with useCameraTouchUp, and a change goes out
 * through updateCameraTouchUp, carrying just the field that changed.
 */
import { useId } from 'react'
import { Slider } from '@/components/ui/Slider'
import { Switch } from '@/components/ui/Switch'
import { useTranslation } from '@/lib/language/translate'
import { MAX_TOUCH_UP_LEVEL, MIN_TOUCH_UP_LEVEL, updateCameraTouchUp, useCameraTouchUp } from './touchUp'

/** The switch and strength of touch-up, and why it was switched off when it was. */
export function TouchUpControl() {
  const t = useTranslation()
  const id = useId()
  const { on, level, notice } = useCameraTouchUp()
  // The notice stands outside the branch for the switched-on state, so it can still explain why
  // touch-up is off.
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-center justify-between gap-4">
        <div>
          <label htmlFor={id} className="text-sm font-semibold">
            {t('Touch up my appearance')}
          </label>
          <p className="text-xs text-muted-foreground">{t('Softens skin and brightens your face.')}</p>
        </div>
        <Switch id={id} checked={on} onCheckedChange={(isOn) => updateCameraTouchUp({ on: isOn })} />
      </div>
      {on && (
        <Slider
          aria-label={t('Touch-up strength')}
          min={MIN_TOUCH_UP_LEVEL}
          max={MAX_TOUCH_UP_LEVEL}
          step={5}
          value={[level]}
          onValueChange={([next = level]) => updateCameraTouchUp({ level: next })}
        />
      )}
      {notice && (
        <p role="status" className="text-xs text-warning">
          {t(notice)}
        </p>
      )}
    </div>
  )
}
