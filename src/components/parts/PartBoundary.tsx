import { Component, type ReactNode } from 'react'
import { captureDiagnosticError } from '@/lib/logging/diagnostics'
import { logger } from '@/lib/logging/logger'
import { LoadBoundary } from './LoadBoundary'

interface PartBoundaryProps {
  id: string
  /** Shown while the part loads. */
  pending?: ReactNode
  /** Shown in place of a part that failed. */
  failed?: ReactNode
  children: ReactNode
}

/** Keeps a part that fails, or is still loading, from taking the meeting off the screen. */
export class PartBoundary extends Component<PartBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override componentDidCatch(error: unknown): void {
    logger.error(`[Live page] "${this.props.id}" failed:`, error)
    captureDiagnosticError(error, { tags: { boundary: 'studio-part', part: this.props.id } })
  }

  override render(): ReactNode {
    const { pending, failed, children } = this.props
    return this.state.hasFailed ? failed : <LoadBoundary pending={pending}>{children}</LoadBoundary>
  }
}
