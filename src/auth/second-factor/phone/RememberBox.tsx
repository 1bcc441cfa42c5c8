import type { KeyboardEvent } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { DoorCheckbox, type DoorCheckboxProps } from '../../form/DoorCheckbox'
import { isPlainEscape } from '../shared/isPlainEscape'

export interface RememberBoxProps extends Omit<DoorCheckboxProps, 'children'> {
  /** Escape means the step, also while this box has the focus. */
  onEscape: () => void
}

/** Lets this browser skip the step for a while. */
export function RememberBox({ onEscape, ...props }: RememberBoxProps) {
  const t = useTranslation()
  const handleKeyDown = (event: KeyboardEvent) => {
    if (!isPlainEscape(event)) return
    event.preventDefault()
    event.stopPropagation()
    onEscape()
  }
  return (
    <div
      role="presentation"
      onKeyDown={handleKeyDown}
      className="flex min-h-11 w-full max-w-[480px] items-center px-1"
    >
      <DoorCheckbox {...props}>
        {t('Skip this step on this browser for 30 days. Not available for staff accounts.')}
      </DoorCheckbox>
    </div>
  )
}
