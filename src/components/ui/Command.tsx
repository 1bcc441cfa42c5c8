import { Command as CommandKit } from 'cmdk'
import { Search } from 'lucide-react'
import type { ComponentProps } from 'react'

import { cn } from '@/lib/look/classNames'

/** A list that is searched by typing. */
export function Command({ className, ...props }: ComponentProps<typeof CommandKit>) {
  return (
    <CommandKit
      className={cn(
        'flex w-full flex-col overflow-hidden rounded-[inherit] text-popover-foreground',
        className,
      )}
      {...props}
    />
  )
}

export function CommandInput({ className, ...props }: ComponentProps<typeof CommandKit.Input>) {
  return (
    <div className="flex items-center gap-2 border-b px-3 transition-colors focus-within:border-ring">
      <Search aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <CommandKit.Input
        className={cn(
          'h-11 w-full min-w-0 bg-transparent text-base outline-none placeholder:text-muted-foreground disabled:cursor-not-allowed disabled:opacity-50 md:text-sm',
          className,
        )}
        {...props}
      />
    </div>
  )
}

export function CommandList({ className, ...props }: ComponentProps<typeof CommandKit.List>) {
  return (
    <CommandKit.List
      className={cn('max-h-80 scroll-py-1 overflow-x-hidden overflow-y-auto overscroll-contain', className)}
      {...props}
    />
  )
}

export function CommandEmpty({ className, ...props }: ComponentProps<typeof CommandKit.Empty>) {
  return (
    <CommandKit.Empty
      className={cn('px-4 py-8 text-center text-sm text-muted-foreground', className)}
      {...props}
    />
  )
}

export function CommandGroup({ className, ...props }: ComponentProps<typeof CommandKit.Group>) {
  return (
    <CommandKit.Group
      className={cn(
        'p-1 **:[[cmdk-group-heading]]:px-2.5 **:[[cmdk-group-heading]]:py-1.5 **:[[cmdk-group-heading]]:text-xs **:[[cmdk-group-heading]]:font-medium **:[[cmdk-group-heading]]:text-muted-foreground',
        className,
      )}
      {...props}
    />
  )
}

export function CommandItem({ className, ...props }: ComponentProps<typeof CommandKit.Item>) {
  return (
    <CommandKit.Item
      className={cn(
        'flex min-h-8 cursor-default items-center gap-2 rounded-md px-2.5 py-1.5 text-sm outline-none select-none pointer-coarse:min-h-11',
        'data-[selected=true]:bg-accent data-[selected=true]:text-accent-foreground data-[disabled=true]:pointer-events-none data-[disabled=true]:opacity-50',
        '[&_svg]:pointer-events-none [&_svg]:size-4 [&_svg]:shrink-0',
        className,
      )}
      {...props}
    />
  )
}
