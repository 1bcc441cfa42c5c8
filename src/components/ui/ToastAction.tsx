import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'
import { buttonClasses } from './buttonClasses'

export interface ToastActionProps extends ComponentProps<'button'> {
  /** What the button does, for screen readers that read it without the notice. */
  altText: string
}

/** The button of a notice. */
export function ToastAction({ altText, className, ...props }: ToastActionProps) {
  return (
    <button
      type="button"
      aria-label={altText}
      className={cn(buttonClasses({ variant: 'outline', size: 'sm' }), className)}
      {...props}
    />
  )
}
