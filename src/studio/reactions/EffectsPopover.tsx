/*
 * Wraps the effects panel in a popover anchored to the given trigger. It opens to the left in the
 * sideways layout and upwards otherwise, and the panel can close it too.
 */
import { useState } from 'react'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { useTranslation } from '@/lib/language/translate'
import type { OpenedByPress } from '../controls/openedByPress'
import { useStudioLayoutKind } from '../page/studioLayout'
import ReactionsEffectsPanel from './ReactionsEffectsPanel'

/** The panel of effects, over its button. */
export default function EffectsPopover({ trigger }: OpenedByPress) {
  const t = useTranslation()
  // Starts open because `openedByPress` brings this component in as the answer to a press.
  const [isOpen, setIsOpen] = useState(true)
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>{trigger}</PopoverTrigger>
      <PopoverContent
        side={useStudioLayoutKind() === 'sideways' ? 'left' : 'top'}
        sideOffset={10}
        aria-label={t('Effects')}
        data-effects-dialog
        className="w-90 rounded-2xl p-0"
      >
        <ReactionsEffectsPanel onClose={() => setIsOpen(false)} />
      </PopoverContent>
    </Popover>
  )
}
