import type { ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { Alert } from './Alert'
import { Button } from './Button'

export interface ReadFailureProps {
  message: ReactNode
  onRetry: () => unknown
  isRetrying?: boolean
  /** "Try again", unless the screen says it otherwise. */
  retryLabel?: string
}

/** Says that records could not be read, and offers to read them again. */
export function ReadFailure({ message, onRetry, isRetrying, retryLabel }: ReadFailureProps) {
  const t = useTranslation()
  const retry = (
    <Button type="button" variant="outline" size="sm" disabled={isRetrying} onClick={() => void onRetry()}>
      {retryLabel ?? t('Try again')}
    </Button>
  )
  return <Alert action={retry}>{message}</Alert>
}
