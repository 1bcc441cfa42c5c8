import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { translate } from '@/lib/language/translate'
import { forgetFailedPages } from '@/lib/lazy/lazyPage'
import { logger } from '@/lib/logging/logger'

/** Keeps the failure of one section from taking the console with it. "Retry" mounts the section afresh. */
export class AdminTabErrorBoundary extends Component<{ children: ReactNode }, { hasError: boolean }> {
  override state = { hasError: false }

  static getDerivedStateFromError = () => ({ hasError: true })

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    logger.error('[AdminTabErrorBoundary] tab render failed:', error, componentStack)
    // A script that did not arrive is asked for again at the next try.
    forgetFailedPages()
  }

  override render(): ReactNode {
    if (!this.state.hasError) return this.props.children
    return (
      <NoticePanel
        className="mt-12 rounded-2xl border bg-card"
        title={translate('This section hit a snag and couldn’t load.')}
        message={translate(
          'The rest of the admin panel is still working. Switch tabs and come back, or retry below.',
        )}
      >
        <Button onClick={() => this.setState({ hasError: false })}>{translate('Retry')}</Button>
      </NoticePanel>
    )
  }
}
