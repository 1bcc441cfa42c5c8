import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'

export interface StepFooterProps {
  /** The way out of the step. */
  back: string
  onBack: () => void
  isBackRefused?: boolean
  /** The main button, last. */
  children?: ReactNode
}

/** The buttons of a step: the way out first, then what goes on. */
export function StepFooter({ back, onBack, isBackRefused, children }: StepFooterProps) {
  return (
    <div className="flex flex-wrap gap-2">
      <Button
        type="button"
        size="lg"
        variant="outline"
        aria-disabled={isBackRefused || undefined}
        onClick={onBack}
        className="px-5 text-sm only:flex-1"
      >
        {back}
      </Button>
      {children}
    </div>
  )
}
