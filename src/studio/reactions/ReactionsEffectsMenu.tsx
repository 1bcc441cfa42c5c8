import { SmilePlus } from 'lucide-react'
import { useState } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { useTranslation } from '@/lib/language/translate'
import { preloadablePage } from '@/lib/lazy/lazyPage'
import { cn } from '@/lib/look/classNames'
import { StudioControl } from '../controls/StudioControl'
import { useOwnStatus } from '../hands/ownStatus'
import { useStudioLayoutKind } from '../page/studioLayout'

const { Page: Panel, preload } = preloadablePage(() => import('./ReactionsEffectsPanel'))

/** A load that fails here is tried again, and reported, when the panel opens. */
const loadAhead = () => void preload().catch(() => {})

/** The toolbar's button for effects, focus mode, the hand and "be right back". */
export function ReactionsEffectsMenu() {
  const t = useTranslation()
  const [isOpen, setIsOpen] = useState(false)
  const { isHandRaised, isBRB } = useOwnStatus()
  const dot = (isHandRaised || isBRB) && (
    <span
      className={cn(
        'absolute top-0 right-0 size-3 rounded-full ring-2 ring-background',
        isBRB ? 'bg-orange-500' : 'bg-yellow-400',
      )}
    />
  )
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild onPointerEnter={loadAhead} onFocus={loadAhead}>
        <StudioControl
          icon={SmilePlus}
          caption={t('Effects')}
          tone={isOpen ? 'on' : 'plain'}
          adornment={dot}
        />
      </PopoverTrigger>
      <PopoverContent
        side={useStudioLayoutKind() === 'sideways' ? 'left' : 'top'}
        sideOffset={10}
        aria-label={t('Effects')}
        data-effects-dialog
        className="w-90 rounded-2xl p-0"
      >
        <PartBoundary id="effects">
          <Panel onClose={() => setIsOpen(false)} />
        </PartBoundary>
      </PopoverContent>
    </Popover>
  )
}
