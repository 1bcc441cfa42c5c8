import { ChevronUp } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useStudioLayoutKind } from '../../page/studioLayout'
import { PartBoundary } from '../../places/PlaceParts'

const DeviceMenu = lazyPage(() => import('./DeviceMenu'))

/** Gives a device's button a small neighbour that lists the other devices. A phone finds them in the settings. */
export function WithDeviceMenu({ kind, children }: { kind: 'audio' | 'camera'; children: ReactNode }) {
  const t = useTranslation()
  const [isOpen, setIsOpen] = useState(false)
  const label = kind === 'audio' ? t('Choose microphone and speaker') : t('Choose camera')
  if (useStudioLayoutKind() !== 'desk') return children
  return (
    <div className="relative flex shrink-0 pr-5 before:absolute before:top-0 before:right-0 before:left-2 before:h-11 before:rounded-full before:bg-secondary/50">
      {children}
      <Popover open={isOpen} onOpenChange={setIsOpen}>
        <PopoverTrigger
          aria-label={label}
          className="focus-ring absolute top-0 right-0 grid h-11 w-7 place-items-center rounded-r-full pr-1 text-muted-foreground hover:text-foreground"
        >
          <ChevronUp aria-hidden className="size-4" />
        </PopoverTrigger>
        <PopoverContent side="top" sideOffset={8} aria-label={label} className="w-80 p-1">
          <PartBoundary id="device-menu" pending={<Spinner className="mx-auto my-6" />}>
            <DeviceMenu kind={kind} onClose={() => setIsOpen(false)} />
          </PartBoundary>
        </PopoverContent>
      </Popover>
    </div>
  )
}
