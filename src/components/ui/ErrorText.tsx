import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'
import { severityLook, type Severity } from './severity'

export interface ErrorTextProps extends ComponentProps<'p'> {
  severity?: Severity
}

/** A small line about what went wrong, inside a panel. */
export function ErrorText({ severity = 'error', className, ...props }: ErrorTextProps) {
  return <p className={cn('text-sm wrap-anywhere', severityLook(severity).ink, className)} {...props} />
}
