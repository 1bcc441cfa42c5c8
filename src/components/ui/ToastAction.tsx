import type { ComponentProps } from 'react'

import { cn } from '@/lib/look/classNames'

import { buttonClasses } from './buttonClasses'

export interface ToastActionProps extends ComponentProps<'button'> {
  /** Says what the button does to those who hear it without the notice around it. */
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
