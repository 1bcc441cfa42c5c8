import { Label as LabelKit } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

/** The name of a field. After a disabled field marked as `peer` it fades with it. */
export function Label({ className, ...props }: ComponentProps<typeof LabelKit.Root>) {
  return (
    <LabelKit.Root
      className={cn(
        'text-sm leading-none font-medium peer-disabled:cursor-not-allowed peer-disabled:opacity-70',
        className,
      )}
      {...props}
    />
  )
}
