import { Popover as PopoverKit } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'
import { useFloatingContainer } from './FloatingLayer'

export const Popover = PopoverKit.Root
export const PopoverTrigger = PopoverKit.Trigger
export const PopoverAnchor = PopoverKit.Anchor
export const PopoverClose = PopoverKit.Close

export function PopoverContent({
  align = 'center',
  sideOffset = 4,
  collisionPadding = 8,
  className,
  ...props
}: ComponentProps<typeof PopoverKit.Content>) {
  return (
    <PopoverKit.Portal container={useFloatingContainer()}>
      <PopoverKit.Content
        align={align}
        sideOffset={sideOffset}
        collisionPadding={collisionPadding}
        className={cn(
          LAYER_CLASSES.popover,
          'w-72 rounded-xl border bg-popover p-4 text-popover-foreground shadow-float outline-none motion-safe:floating-motion',
          'max-h-(--radix-popover-content-available-height) max-w-(--radix-popover-content-available-width) overflow-y-auto overscroll-contain',
          className,
        )}
        {...props}
      />
    </PopoverKit.Portal>
  )
}
