import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'
import { FIELD_CLASSES } from './fieldClasses'

/** A field for several lines; it grows with its text until a caller caps its height. */
export function Textarea({ className, ...props }: ComponentProps<'textarea'>) {
  return (
    <textarea
      className={cn(
        FIELD_CLASSES,
        'field-sizing-content min-h-20 resize-y px-3 py-2 placeholder:text-muted-foreground',
        className,
      )}
      {...props}
    />
  )
}
