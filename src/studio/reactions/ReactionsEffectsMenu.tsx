/*
 * Shows the toolbar button that opens the effects popover, with a dot for the person's own status.
 */
import { SmilePlus } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { openedByPress } from '../controls/openedByPress'
import { StudioControl } from '../controls/StudioControl'
import { useOwnStatus } from '../hands/ownStatus'

/**
 * The popover's code is imported separately instead of being bundled with the toolbar.
 */
const EffectsPopover = openedByPress('dialog', () => import('./EffectsPopover'))

/** The toolbar's button for effects, focus mode, the hand and "be right back". */
export function ReactionsEffectsMenu() {
  const t = useTranslation()
  const { isHandRaised, isBRB } = useOwnStatus()
  // One dot serves both states: with a raised hand and BRB together, orange wins over yellow.
  const dot = (isHandRaised || isBRB) && (
    <span
      className={cn(
        'absolute top-0 right-0 size-3 rounded-full ring-2 ring-background',
        isBRB ? 'bg-orange-500' : 'bg-yellow-400',
      )}
    />
  )
  return (
    <EffectsPopover
      renderTrigger={(props) => (
        <StudioControl icon={SmilePlus} caption={t('Effects')} adornment={dot} {...props} />
      )}
    />
  )
}
