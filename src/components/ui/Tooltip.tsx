import { Tooltip as TooltipKit } from 'radix-ui'
import { createContext, useContext, type ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'
import { useFloatingContainer } from './FloatingLayer'

const HasProvider = createContext(false)

/** Shares the waiting time between tooltips: once one has shown, its neighbors show at once. */
export function TooltipProvider({
  delayDuration = 400,
  ...props
}: ComponentProps<typeof TooltipKit.Provider>) {
  return (
    <HasProvider value>
      <TooltipKit.Provider delayDuration={delayDuration} {...props} />
    </HasProvider>
  )
}

/** Says what an icon does. Touch screens don't show it, so no text may stand here alone. */
export function Tooltip(props: ComponentProps<typeof TooltipKit.Root>) {
  const root = <TooltipKit.Root {...props} />
  return useContext(HasProvider) ? root : <TooltipProvider>{root}</TooltipProvider>
}

/**
 * Focus shows the tooltip only for the keyboard. Otherwise it would appear when a menu or dialog
 * closes and gives the focus back.
 */
export function TooltipTrigger({ onFocus, ...props }: ComponentProps<typeof TooltipKit.Trigger>) {
  return (
    <TooltipKit.Trigger
      {...props}
      onFocus={(event) => {
        onFocus?.(event)
        if (!event.target.matches(':focus-visible')) event.preventDefault()
      }}
    />
  )
}

export function TooltipContent({
  sideOffset = 4,
  className,
  ...props
}: ComponentProps<typeof TooltipKit.Content>) {
  return (
    <TooltipKit.Portal container={useFloatingContainer()}>
      <TooltipKit.Content
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(
          LAYER_CLASSES.tooltip,
          'max-w-64 rounded-md border border-white/12 bg-slate-800 px-2 py-1 text-[10px] leading-3.5 font-medium text-white shadow-float wrap-anywhere select-none motion-safe:floating-motion',
          className,
        )}
        {...props}
      />
    </TooltipKit.Portal>
  )
}
