import { Check, ChevronDown, ChevronUp } from 'lucide-react'
import { Select as SelectKit } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'
import { FIELD_CLASSES } from './fieldClasses'
import { useFloatingContainer } from './FloatingLayer'

/** Stands for "no value", which the list cannot hold as an empty text. */
export const SELECT_EMPTY_VALUE = '__empty__'

export const Select = SelectKit.Root
export const SelectValue = SelectKit.Value

export interface SelectTriggerProps extends ComponentProps<typeof SelectKit.Trigger> {
  /** Shows a long value whole, on several lines. */
  wrap?: boolean
}

export function SelectTrigger({ wrap = false, className, children, ...props }: SelectTriggerProps) {
  return (
    <SelectKit.Trigger
      className={cn(
        FIELD_CLASSES,
        'flex items-center justify-between gap-2 px-3 py-1 text-left data-placeholder:text-muted-foreground pointer-coarse:min-h-11',
        wrap ? 'min-h-9 py-2 wrap-anywhere' : 'h-9 [&>span]:line-clamp-1 [&>span]:break-all',
        className,
      )}
      {...props}
    >
      {children}
      <SelectKit.Icon asChild>
        <ChevronDown aria-hidden className="size-4 shrink-0 opacity-50" />
      </SelectKit.Icon>
    </SelectKit.Trigger>
  )
}

const SCROLL_BUTTON = 'flex h-6 shrink-0 items-center justify-center text-muted-foreground'

export function SelectContent({
  position = 'popper',
  className,
  children,
  ...props
}: ComponentProps<typeof SelectKit.Content>) {
  return (
    <SelectKit.Portal container={useFloatingContainer()}>
      <SelectKit.Content
        position={position}
        collisionPadding={8}
        className={cn(
          LAYER_CLASSES.selectList,
          'relative max-h-[min(24rem,var(--radix-select-content-available-height))] min-w-32 overflow-hidden rounded-xl border bg-popover text-popover-foreground shadow-float motion-safe:floating-motion',
          position === 'popper' &&
            'max-w-[min(var(--radix-select-content-available-width),max(var(--radix-select-trigger-width),28rem))] data-[side=bottom]:mt-1 data-[side=left]:mr-1 data-[side=right]:ml-1 data-[side=top]:mb-1',
          className,
        )}
        {...props}
      >
        <SelectKit.ScrollUpButton className={SCROLL_BUTTON}>
          <ChevronUp aria-hidden className="size-4" />
        </SelectKit.ScrollUpButton>
        <SelectKit.Viewport
          className={cn('p-1', position === 'popper' && 'min-w-(--radix-select-trigger-width)')}
        >
          {children}
        </SelectKit.Viewport>
        <SelectKit.ScrollDownButton className={SCROLL_BUTTON}>
          <ChevronDown aria-hidden className="size-4" />
        </SelectKit.ScrollDownButton>
      </SelectKit.Content>
    </SelectKit.Portal>
  )
}

export interface SelectItemProps extends Omit<ComponentProps<typeof SelectKit.Item>, 'value'> {
  value?: string | null
}

/** An entry. One without a value is a hint that cannot be chosen. */
export function SelectItem({ value, disabled, className, children, ...props }: SelectItemProps) {
  const isEmpty = value === undefined || value === null || value === ''
  return (
    <SelectKit.Item
      value={isEmpty ? SELECT_EMPTY_VALUE : value}
      disabled={isEmpty || disabled}
      className={cn(
        'relative flex min-h-8 w-full cursor-default items-center rounded-md py-1.5 pr-8 pl-2.5 text-sm outline-none select-none wrap-anywhere pointer-coarse:min-h-11',
        'data-highlighted:bg-accent data-highlighted:text-accent-foreground data-disabled:pointer-events-none data-disabled:opacity-50',
        className,
      )}
      {...props}
    >
      <SelectKit.ItemText>{children}</SelectKit.ItemText>
      <SelectKit.ItemIndicator className="absolute right-2.5">
        <Check aria-hidden className="size-4 text-highlight" />
      </SelectKit.ItemIndicator>
    </SelectKit.Item>
  )
}
