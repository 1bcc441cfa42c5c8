import { Component, type ErrorInfo, type ReactNode } from 'react'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { Button } from '@/components/ui/Button'
import { captureDiagnosticError } from '@/lib/diagnostics'
import { useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logger'
import { forgetFailedPages } from './staleBuild/lazyPage'
import { isReloadUnderWay, reloadWithCacheBust } from './staleBuild/reloadPage'

interface PageErrorBoundaryProps {
  /** What the children show, usually their address: another one gets a fresh try. */
  resetKey: string
  children: ReactNode
}

interface PageErrorBoundaryState {
  hasError: boolean
  /** Raised by every new try, so that the children start from nothing. */
  attempt: number
  resetKey: string
}

/** Keeps a page that fails from taking the application with it. */
export class PageErrorBoundary extends Component<PageErrorBoundaryProps, PageErrorBoundaryState> {
  override state: PageErrorBoundaryState = { hasError: false, attempt: 0, resetKey: this.props.resetKey }
  private lastReport = ''

  static getDerivedStateFromError(): Partial<PageErrorBoundaryState> {
    return { hasError: true }
  }

  static getDerivedStateFromProps(
    { resetKey }: PageErrorBoundaryProps,
    state: PageErrorBoundaryState,
  ): Partial<PageErrorBoundaryState> | null {
    if (resetKey === state.resetKey) return null
    if (!state.hasError) return { resetKey }
    forgetFailedPages()
    return { resetKey, hasError: false, attempt: state.attempt + 1 }
  }

  override componentDidUpdate(previous: PageErrorBoundaryProps): void {
    if (previous.resetKey !== this.props.resetKey) this.lastReport = ''
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    logger.error('[PageErrorBoundary] page render failed:', error, componentStack)
    const signature = [
      this.props.resetKey,
      error instanceof Error ? `${error.name} ${error.message}` : error,
    ].join()
    if (signature === this.lastReport) return
    this.lastReport = signature
    captureDiagnosticError(error, {
      tags: { boundary: 'page' },
      contexts: { react: { componentStack } },
    })
  }

  private readonly retry = (): void => {
    forgetFailedPages()
    this.setState(({ attempt }) => ({ hasError: false, attempt: attempt + 1 }))
  }

  override render(): ReactNode {
    const { hasError, attempt } = this.state
    if (!hasError) return <KeyedChildren key={attempt}>{this.props.children}</KeyedChildren>
    return isReloadUnderWay() ? <UpdatingScreen /> : <PageFailedScreen onRetry={this.retry} />
  }
}

const KeyedChildren = ({ children }: { children: ReactNode }) => children

const SCREEN = 'flex min-h-dvh flex-col items-center justify-center gap-3 px-6 py-12 text-center'

function UpdatingScreen() {
  const t = useTranslation()
  return (
    // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an output element cannot hold a heading
    <div role="status" className={SCREEN}>
      <LoaderMark size={148} />
      <h1 className="mt-3 text-2xl font-semibold tracking-tight">{t('Updating Halvo Studio')}</h1>
      <p className="text-muted-foreground">{t('A new version is ready. Taking you there now.')}</p>
    </div>
  )
}

function PageFailedScreen({ onRetry }: { onRetry: () => void }) {
  const t = useTranslation()
  return (
    <div role="alert" className={SCREEN}>
      <h1 className="max-w-lg text-2xl font-semibold tracking-tight text-balance">
        {t('This page hit a snag and could not load.')}
      </h1>
      <p className="max-w-md text-pretty text-muted-foreground">
        {t(
          'Something went wrong while rendering this view. Head back to the home page, or reload to try again.',
        )}
      </p>
      <div className="mt-5 flex flex-wrap justify-center gap-3">
        {/* oxlint-disable-next-line jsx-a11y/no-autofocus -- the page that had the focus is gone */}
        <Button autoFocus onClick={() => location.assign('/')}>
          {t('Go to home')}
        </Button>
        <Button variant="outline" onClick={() => reloadWithCacheBust()}>
          {t('Reload page')}
        </Button>
        <Button variant="ghost" onClick={onRetry}>
          {t('Retry')}
        </Button>
      </div>
    </div>
  )
}
