import { Switch as SwitchKit } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

/** A switch: what it names happens at once, without a save button. */
export function Switch({ className, ...props }: ComponentProps<typeof SwitchKit.Root>) {
  return (
    <SwitchKit.Root
      className={cn(
        'focus-ring peer relative inline-flex h-5.5 w-9.5 shrink-0 items-center rounded-full transition-colors',
        'after:absolute after:-inset-x-1 after:-inset-y-3 disabled:cursor-not-allowed disabled:opacity-50',
        'bg-control data-[state=checked]:bg-primary data-[state=checked]:inset-ring data-[state=checked]:inset-ring-primary-edge',
        className,
      )}
      {...props}
    >
      <SwitchKit.Thumb className="pointer-events-none block size-4.5 translate-x-0.5 rounded-full bg-white shadow-sm transition-transform data-[state=checked]:translate-x-4.5 data-[state=checked]:bg-primary-foreground motion-reduce:transition-none" />
    </SwitchKit.Root>
  )
}
