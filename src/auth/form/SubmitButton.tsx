import type { ReactNode } from 'react'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'

export interface SubmitButtonProps extends ButtonProps {
  isBusy: boolean
  children: ReactNode
}

/**
 * The one main button of a form. While its work runs it refuses presses but keeps the focus, so that whoever uses the
 * keyboard stays where they were.
 */
export function SubmitButton({ isBusy, children, ...props }: SubmitButtonProps) {
  return (
    <Button
      type="submit"
      size="lg"
      className="w-full font-semibold aria-busy:aria-disabled:opacity-80"
      aria-disabled={isBusy || undefined}
      aria-busy={isBusy || undefined}
      {...props}
    >
      {isBusy && <Spinner />}
      {children}
    </Button>
  )
}
