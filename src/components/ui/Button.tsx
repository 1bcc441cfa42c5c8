import { Slot } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'
import { buttonClasses, type ButtonLook } from './buttonClasses'
import { PlainButton } from './PlainButton'

export interface ButtonProps extends ComponentProps<'button'>, ButtonLook {
  /** Lends looks and attributes to the single child instead of drawing a button: for links. */
  asChild?: boolean
}

/** A button. While its work runs: disabled, with a `Spinner` before the label. */
export function Button({ variant, size, wrap, asChild = false, className, ...props }: ButtonProps) {
  const Element = asChild ? Slot.Root : PlainButton
  return <Element className={cn(buttonClasses({ variant, size, wrap }), className)} {...props} />
}
