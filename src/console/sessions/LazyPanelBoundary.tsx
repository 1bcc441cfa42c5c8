import { Component, type ErrorInfo, type ReactNode } from 'react'
import { forgetFailedPages } from '@/lib/lazy/lazyPage'
import { captureDiagnosticError } from '@/lib/logging/diagnostics'
import { logger } from '@/lib/logging/logger'

interface LazyPanelBoundaryProps {
  renderError: () => ReactNode
  children: ReactNode
}

/** Keeps the page alive when one panel fails to load or to render. It shows the fallback until it is mounted anew. */
export class LazyPanelBoundary extends Component<LazyPanelBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError = () => ({ hasFailed: true })

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    logger.error('[LazyPanelBoundary] panel failed:', error, componentStack)
    captureDiagnosticError(error, {
      tags: { boundary: 'lazy-panel' },
      contexts: { react: { componentStack } },
    })
    forgetFailedPages()
  }

  override render(): ReactNode {
    return this.state.hasFailed ? this.props.renderError() : this.props.children
  }
}
