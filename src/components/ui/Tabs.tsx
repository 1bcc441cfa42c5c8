import { Tabs as TabsKit } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

export const Tabs = TabsKit.Root

/** The row of tabs. Where they don't fit beside each other, the row scrolls. */
export function TabsList({ className, ...props }: ComponentProps<typeof TabsKit.List>) {
  return (
    <TabsKit.List
      className={cn(
        'inline-flex max-w-full items-center gap-1 overflow-x-auto rounded-[10px] bg-foreground/6 p-1 text-muted-foreground [scrollbar-width:none]',
        className,
      )}
      {...props}
    />
  )
}

export function TabsTrigger({ className, ...props }: ComponentProps<typeof TabsKit.Trigger>) {
  return (
    <TabsKit.Trigger
      className={cn(
        'inline-flex h-7 shrink-0 items-center justify-center gap-1.5 rounded-md px-3 text-sm font-medium whitespace-nowrap transition-colors pointer-coarse:h-11',
        'hover:text-foreground focus-visible:outline-2 focus-visible:-outline-offset-2 focus-visible:outline-ring',
        'data-[state=active]:bg-background data-[state=active]:text-foreground data-[state=active]:shadow-sm dark:data-[state=active]:bg-accent',
        'disabled:pointer-events-none disabled:opacity-50 [&_svg]:shrink-0 [&_svg:not([class*=size-])]:size-4',
        className,
      )}
      {...props}
    />
  )
}

export function TabsContent({ className, ...props }: ComponentProps<typeof TabsKit.Content>) {
  return <TabsKit.Content className={cn('focus-ring mt-4 rounded-lg', className)} {...props} />
}
