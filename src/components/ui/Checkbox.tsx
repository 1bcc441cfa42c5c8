import { Check, Minus } from 'lucide-react'
import { Checkbox as CheckboxKit } from 'radix-ui'
import type { ComponentProps } from 'react'

import { cn } from '@/lib/look/classNames'

/** A check box; `checked="indeterminate"` shows a dash. */
export function Checkbox({ className, ...props }: ComponentProps<typeof CheckboxKit.Root>) {
  return (
    <CheckboxKit.Root
      className={cn(
        'focus-ring peer group relative size-4.5 shrink-0 rounded-[5px] border border-control transition-colors',
        'after:absolute after:-inset-3.5 hover:border-foreground aria-invalid:border-destructive',
        'data-[state=checked]:border-primary data-[state=checked]:ring data-[state=checked]:ring-primary-edge data-[state=checked]:bg-primary data-[state=checked]:text-primary-foreground',
        'data-[state=indeterminate]:border-primary data-[state=indeterminate]:ring data-[state=indeterminate]:ring-primary-edge data-[state=indeterminate]:bg-primary data-[state=indeterminate]:text-primary-foreground',
        'disabled:cursor-not-allowed disabled:opacity-50',
        className,
      )}
      {...props}
    >
      <CheckboxKit.Indicator className="grid place-items-center">
        <Check aria-hidden className="hidden size-3.5 stroke-3 group-data-[state=checked]:block" />
        <Minus aria-hidden className="hidden size-3.5 stroke-3 group-data-[state=indeterminate]:block" />
      </CheckboxKit.Indicator>
    </CheckboxKit.Root>
  )
}
