/*
 * Catches what its children throw while rendering and shows a screen in their place: a notice of
 * the update while a reload is under way, otherwise a failure screen with ways on. Retry and a new
 * `resetKey` both forget failed page loads and raise `attempt`, which is the children's key, so
 * they mount afresh. Every caught failure is logged, but one that repeats in a row is reported
 * once.
 */
import { Component, type ErrorInfo, type ReactNode, useEffect } from 'react'
import { NoticeScreen } from '@/components/chrome/NoticeScreen'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { forgetFailedPages } from '@/lib/lazy/lazyPage'
import { reloadUnderWay, reloadWithCacheBust, waitForServer } from '@/lib/lazy/reloadPage'
import { captureDiagnosticError } from '@/lib/logging/diagnostics'
import { logger } from '@/lib/logging/logger'

interface PageErrorBoundaryProps {
  /** What the children show, usually their address. After a failure, a new value tries again. */
  resetKey: string
  children: ReactNode
}

interface PageErrorBoundaryState {
  hasError: boolean
  /** Raised by every new try, so that the children start from nothing. */
  attempt: number
  /**
   * The key of the last render, kept here because getDerivedStateFromProps isn't given the
   * previous props.
   */
  resetKey: string
}

/** Keeps a page that fails from taking the application with it. */
export class PageErrorBoundary extends Component<PageErrorBoundaryProps, PageErrorBoundaryState> {
  override state: PageErrorBoundaryState = { hasError: false, attempt: 0, resetKey: this.props.resetKey }
  #lastReport = ''

  static getDerivedStateFromError(): Partial<PageErrorBoundaryState> {
    return { hasError: true }
  }

  /**
   * Without a failure, a new key leaves `attempt` alone, so moving between addresses doesn't
   * remount the children. After a failure, going from `/a` to `/b` turns attempt 0 into 1 and
   * clears the error in the same render.
   */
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
    // If `/a` fails, `/b` works and `/a` fails again, that makes two reports. Without this, the
    // old signature would still match.
    if (previous.resetKey !== this.props.resetKey) this.#lastReport = ''
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    logger.error('[PageErrorBoundary] page render failed:', error, componentStack)
    // An Error with the message "broken" at `/a` gives `/a,Error broken`. Thrown values that
    // aren't errors are joined as text.
    const signature = [
      this.props.resetKey,
      error instanceof Error ? `${error.name} ${error.message}` : error,
    ].join()
    if (signature === this.#lastReport) return
    this.#lastReport = signature
    captureDiagnosticError(error, {
      tags: { boundary: 'page' },
      contexts: { react: { componentStack } },
    })
  }

  readonly #retry = (): void => {
    // Comes before the new attempt, whose render would otherwise meet the failed load again.
    forgetFailedPages()
    this.setState(({ attempt }) => ({ hasError: false, attempt: attempt + 1 }))
  }

  /**
   * `reloadUnderWay` isn't React state, so a change to it must cause a render by hand. `render`
   * then reads it again and picks the screen.
   */
  readonly #showFailure = (): void => this.forceUpdate()

  override render(): ReactNode {
    const { hasError, attempt } = this.state
    if (!hasError) return <KeyedChildren key={attempt}>{this.props.children}</KeyedChildren>
    if (!reloadUnderWay.get()) return <PageFailedScreen onRetry={this.#retry} />
    return <UpdatingScreen onStay={this.#showFailure} />
  }
}

const KeyedChildren = ({ children }: { children: ReactNode }) => children

function UpdatingScreen({ onStay }: { onStay: () => void }) {
  const t = useTranslation()
  // The subscription's return value ends it on unmount. `onStay` is the same function for the
  // boundary's whole life, so renders don't subscribe again.
  useEffect(() => reloadUnderWay.subscribe(onStay), [onStay])
  return (
    <NoticeScreen
      picture={<LoaderMark size={148} />}
      title={t('Updating Halvo Studio')}
      message={t('A new version is ready. Taking you there now.')}
    />
  )
}

function PageFailedScreen({ onRetry }: { onRetry: () => void }) {
  const t = useTranslation()
  useEffect(() => {
    // Without a network, the page's files may have failed to load. Somebody who has just left a
    // room offline gets the exit page as soon as the network is back.
    if (navigator.onLine) return
    const reload = async () => {
      // A network doesn't mean that the server answers. If it doesn't, the screen stays, and the
      // next `online` event tries again.
      if (await waitForServer()) reloadWithCacheBust()
    }
    window.addEventListener('online', reload)
    return () => window.removeEventListener('online', reload)
  }, [])
  return (
    <NoticeScreen
      role="alert"
      title={t('This page hit a snag and could not load.')}
      message={t(
        'Something went wrong while rendering this view. Head back to the home page, or reload to try again.',
      )}
    >
      {/* oxlint-disable-next-line jsx-a11y/no-autofocus -- what had the focus is gone */}
      <Button autoFocus size="lg" onClick={() => location.assign('/')}>
        {t('Go to home')}
      </Button>
      <Button size="lg" variant="outline" onClick={() => reloadWithCacheBust()}>
        {t('Reload page')}
      </Button>
      <Button size="lg" variant="ghost" onClick={onRetry}>
        {t('Retry')}
      </Button>
    </NoticeScreen>
  )
}
