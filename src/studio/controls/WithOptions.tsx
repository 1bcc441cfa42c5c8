import { ChevronUp } from 'lucide-react'
import { use, type ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'
import { openedByPress } from './openedByPress'
import type { OptionsPopoverProps } from './OptionsPopover'
import { ControlPlace } from './StudioControl'

const Options = openedByPress<OptionsPopoverProps>('dialog', () => import('./OptionsPopover'))

interface WithOptionsProps extends OptionsPopoverProps {
  /** Names the small button and what it opens. */
  label: string
  disabled?: boolean
  children: ReactNode
}

/**
 * The background behind both buttons. It follows the control's round icon, because captions differ
 * in width.
 */
const PILL =
  'pr-5 before:absolute before:top-0 before:right-[max(0px,50%-2.5rem)] before:left-[calc(50%-2rem)] before:h-11 before:rounded-full before:bg-secondary/50'

/** Gives a control a small neighbor that opens its options. */
export function WithOptions({ label, renderOptions, disabled, children }: WithOptionsProps) {
  const isInSheet = use(ControlPlace).place === 'sheet'
  return (
    <div className={cn('relative flex shrink-0', !isInSheet && `studio-with-options ${PILL}`)}>
      {children}
      <Options
        label={label}
        renderOptions={renderOptions}
        renderTrigger={(props) => (
          <button
            type="button"
            aria-label={label}
            disabled={disabled}
            className={cn(
              'focus-ring absolute grid h-11 w-7 place-items-center rounded-r-full pr-1 text-muted-foreground hover:text-foreground',
              isInSheet ? 'top-3 left-[calc(50%+1.5rem)]' : 'top-0 right-[max(0px,50%-2.5rem)]',
            )}
            {...props}
          >
            <ChevronUp aria-hidden className="size-4" />
          </button>
        )}
      />
    </div>
  )
}
