import { ChevronDown } from 'lucide-react'
import type { ComponentProps } from 'react'
import { FIELD_CLASSES } from '@/components/ui/fieldClasses'
import { cn } from '@/lib/look/classNames'

/** The browser's own select in the kit's looks. Unlike the kit's, it works inside a `ContractDialog`. */
export function NativeSelect({ className, ...select }: ComponentProps<'select'>) {
  return (
    <span className={cn('relative block min-w-0', className)}>
      <select
        className={cn(
          FIELD_CLASSES,
          'h-9 appearance-none truncate pr-8 pl-3 *:bg-popover pointer-coarse:min-h-11',
        )}
        {...select}
      />
      <ChevronDown
        aria-hidden
        className="pointer-events-none absolute top-1/2 right-2.5 size-4 -translate-y-1/2 text-muted-foreground"
      />
    </span>
  )
}
