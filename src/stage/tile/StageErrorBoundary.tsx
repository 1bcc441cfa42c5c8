import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'

/** The boundary retries after these waits. Then it shows a button. */
const OWN_RETRIES_MS = [2000, 5000]
/** A failure that comes later than this is a new one, with its own tries. */
const IS_NEW_AFTER_MS = 60_000

interface BoundaryProps {
  /** Names what is shown. When it changes, the error is cleared. */
  resetKey?: string
  renderFallback?: (actions: { retry: () => void }) => ReactNode
  children: ReactNode
}

function StageGlitch({ retry }: { retry: () => void }) {
  const t = useTranslation()
  return (
    <div role="alert" className="flex size-full flex-col items-center justify-center gap-2 p-6 text-center">
      <h2 className="text-lg font-semibold">{t('Reconnecting the stage…')}</h2>
      <p className="max-w-sm text-sm text-muted-foreground">
        {t('The view hit a momentary glitch (often during screen share). It will recover automatically.')}
      </p>
      <Button variant="outline" className="mt-2" onClick={retry}>
        {t('Retry now')}
      </Button>
    </div>
  )
}

/** Keeps a failure in drawing the stage, or one tile, from taking the meeting down, and tries again. */
export class StageErrorBoundary extends Component<BoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false }
  #ownRetries = 0
  #failedAt = 0
  #timer: ReturnType<typeof setTimeout> | undefined

  static getDerivedStateFromError = () => ({ hasFailed: true })

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    logger.error('[StageErrorBoundary] stage render failed:', error, componentStack)
    if (Date.now() - this.#failedAt > IS_NEW_AFTER_MS) this.#ownRetries = 0
    this.#failedAt = Date.now()
    const waitMs = OWN_RETRIES_MS[this.#ownRetries++]
    if (waitMs) this.#timer = setTimeout(this.#retry, waitMs)
  }

  override componentDidUpdate(before: BoundaryProps, stateBefore: { hasFailed: boolean }) {
    if (before.resetKey === this.props.resetKey || !stateBefore.hasFailed) return
    this.#ownRetries = 0
    this.#retry()
  }

  override componentWillUnmount() {
    clearTimeout(this.#timer)
  }

  #retry = () => {
    clearTimeout(this.#timer)
    this.setState({ hasFailed: false })
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return this.props.renderFallback?.({ retry: this.#retry }) ?? <StageGlitch retry={this.#retry} />
  }
}
