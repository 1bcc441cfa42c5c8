import { ChevronUp } from 'lucide-react'
import { use, useState, type ReactNode } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { Spinner } from '@/components/ui/Spinner'
import { cn } from '@/lib/look/classNames'
import { ControlPlace } from './StudioControl'

interface WithOptionsProps {
  /** Names the small button and what it opens. */
  label: string
  /** May load lazily. */
  renderOptions: (close: () => void) => ReactNode
  children: ReactNode
}

const PILL =
  'pr-5 before:absolute before:top-0 before:right-0 before:left-2 before:h-11 before:rounded-full before:bg-secondary/50'

/** Gives a control a small neighbour that opens its options. */
export function WithOptions({ label, renderOptions, children }: WithOptionsProps) {
  const [isOpen, setIsOpen] = useState(false)
  const { place, onUsed } = use(ControlPlace)
  const isInSheet = place === 'sheet'
  const close = () => {
    setIsOpen(false)
    onUsed?.()
  }
  return (
    <div className={cn('relative flex shrink-0', !isInSheet && PILL)}>
      {children}
      <Popover open={isOpen} onOpenChange={setIsOpen}>
        <PopoverTrigger
          aria-label={label}
          className={cn(
            'focus-ring absolute grid h-11 w-7 place-items-center rounded-r-full pr-1 text-muted-foreground hover:text-foreground',
            isInSheet ? 'top-3 left-[calc(50%+1.5rem)]' : 'top-0 right-0',
          )}
        >
          <ChevronUp aria-hidden className="size-4" />
        </PopoverTrigger>
        <PopoverContent
          side="top"
          sideOffset={8}
          aria-label={label}
          className="max-h-(--radix-popover-content-available-height) w-80 overflow-y-auto p-1"
        >
          <PartBoundary id="control-options" pending={<Spinner className="mx-auto my-6" />}>
            {renderOptions(close)}
          </PartBoundary>
        </PopoverContent>
      </Popover>
    </div>
  )
}
