/*
 * Dresses the parts of the `cmdk` search list and keeps its scrolling within the list. Typing,
 * filtering and marking rows are left to the kit. Rows and group headings get their own
 * `scrollIntoView` through refs as they mount, so the kit's calls land in the code here.
 */
import { Command as CommandKit } from 'cmdk'
import { Search } from 'lucide-react'
import type { ComponentProps, ComponentPropsWithoutRef } from 'react'
import { cn } from '@/lib/look/classNames'

/** The kit calls `scrollIntoView` on the marked row and its heading, which would move the page too. This moves the list alone. */
function scrollListOnly(row: HTMLElement | null | undefined) {
  // React calls a ref with null on unmount, and a group may have no heading.
  if (!row) return
  // An own property on the element hides the browser's method for this element alone.
  row.scrollIntoView = () => {
    const list = row.closest('[cmdk-list]')
    if (!list) return
    // Both boxes are relative to the viewport, so their differences hold wherever the page is
    // scrolled.
    const [inner, outer] = [row.getBoundingClientRect(), list.getBoundingClientRect()]
    // The least movement that shows the row. In a list from 0 to 320, a row at 300 to 332 gives
    // min(300, 12) = 12, down; one at -20 to 12 gives min(-20, 0) = -20, up; one in full view
    // gives 0. A row taller than the list stops with its top at the list's top.
    list.scrollTop += Math.min(inner.top - outer.top, Math.max(0, inner.bottom - outer.bottom))
  }
}

/**
 * Defined once outside the components, so React sees the same ref on each render and doesn't
 * detach and attach it again.
 */
const scrollListOnlyToHeading = (group: HTMLElement | null) =>
  scrollListOnly(group?.querySelector<HTMLElement>('[cmdk-group-heading]'))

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
      className={cn('relative max-h-80 overflow-x-hidden overflow-y-auto overscroll-contain', className)}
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

/**
 * The type leaves out `ref`, as the group's ref is taken for the scrolling.
 */
export function CommandGroup({ className, ...props }: ComponentPropsWithoutRef<typeof CommandKit.Group>) {
  return (
    <CommandKit.Group
      ref={scrollListOnlyToHeading}
      className={cn(
        'p-1 **:[[cmdk-group-heading]]:px-2.5 **:[[cmdk-group-heading]]:py-1.5 **:[[cmdk-group-heading]]:text-xs **:[[cmdk-group-heading]]:font-medium **:[[cmdk-group-heading]]:text-muted-foreground',
        className,
      )}
      {...props}
    />
  )
}

/**
 * As with the group, `ref` is not offered: a caller's ref would replace the one that limits the
 * scrolling.
 */
export function CommandItem({ className, ...props }: ComponentPropsWithoutRef<typeof CommandKit.Item>) {
  return (
    <CommandKit.Item
      ref={scrollListOnly}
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
