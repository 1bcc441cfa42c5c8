/*
 * Wraps a control's options in a popover whose trigger is handed in by the code that loads it on
 * the first press.
 */
import { use, useState, type ReactNode } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { Spinner } from '@/components/ui/Spinner'
import type { OpenedByPress } from './openedByPress'
import { ControlPlace } from './StudioControl'

export interface OptionsPopoverProps {
  label: string
  /** May load lazily. */
  renderOptions: (close: () => void) => ReactNode
}

/** A control's options, over their small button. */
export default function OptionsPopover({
  label,
  renderOptions,
  trigger,
}: OptionsPopoverProps & OpenedByPress) {
  // Starts open, because the press that mounts this has already happened and the trigger gets no
  // second one.
  const [isOpen, setIsOpen] = useState(true)
  const { onUsed } = use(ControlPlace)
  // For options that finish the job: `onUsed` also tells the surroundings that the control was
  // used. Closing through `onOpenChange` skips that call.
  const close = () => {
    setIsOpen(false)
    onUsed?.()
  }
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>{trigger}</PopoverTrigger>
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
  )
}
