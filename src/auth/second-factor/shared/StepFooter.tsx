import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'

export interface StepFooterProps {
  /** The way out of the step. */
  back: string
  onBack?: () => void
  isBackRefused?: boolean
  /** Help for whoever cannot go on. */
  children?: ReactNode
}

/** The end of every step, below its main button: help, then the way out. */
export function StepFooter({ back, onBack, isBackRefused, children }: StepFooterProps) {
  return (
    <div className="-mb-2 flex flex-col items-center gap-2 border-t pt-4 text-center empty:hidden">
      {children}
      {onBack && (
        <Button
          type="button"
          variant="ghost"
          aria-disabled={isBackRefused || undefined}
          onClick={isBackRefused ? undefined : onBack}
        >
          {back}
        </Button>
      )}
    </div>
  )
}
