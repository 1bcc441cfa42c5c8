import { Inbox, type LucideIcon, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { useTranslation } from '@/lib/language/translate'

/** What the kit reads of a query. */
export interface AdminQuery {
  data: unknown
  isPending: boolean
  isFetching: boolean
  isError: boolean
  refetch: () => unknown
}

/** Keeps the place of what is being loaded. */
export const AdminLoadingState = ({ label }: { label: string }) => (
  <Card className="grid min-h-72 place-items-center overflow-hidden">
    <LoaderScene variant="panel" label={label} />
  </Card>
)

interface AdminErrorStateProps {
  label: string
  /** Without it the failure is final. */
  onRetry?: () => unknown
  retryLabel?: string
  isRetrying?: boolean
}

/** A failure in the place of what could not be loaded. */
export function AdminErrorState({ label, onRetry, retryLabel, isRetrying }: AdminErrorStateProps) {
  const t = useTranslation()
  return (
    <div
      role="alert"
      className="flex flex-wrap items-center gap-3 rounded-xl border border-warning/35 bg-warning/8 p-4"
    >
      <TriangleAlert aria-hidden className="size-5 shrink-0 text-warning" />
      <p className="min-w-0 flex-1 basis-48 text-sm font-semibold">{label}</p>
      {onRetry && (
        <Button variant="outline" size="sm" disabled={isRetrying} onClick={() => void onRetry()}>
          {retryLabel ?? t('Retry')}
        </Button>
      )}
    </div>
  )
}

interface AdminEmptyStateProps {
  label: string
  message?: string
  icon?: LucideIcon
  /** For use inside a section. */
  compact?: boolean
}

/** Says that there is nothing to show. */
export function AdminEmptyState({ label, message, icon = Inbox, compact = false }: AdminEmptyStateProps) {
  if (compact)
    return (
      <p className="rounded-lg border border-dashed p-5 text-center text-sm text-muted-foreground">{label}</p>
    )
  return (
    <Card>
      <EmptyState icon={icon} title={label} message={message} />
    </Card>
  )
}

/** A panel over one query. Earlier data stay in sight under the failure of a refresh. */
export function QueryStatePanel({ query, children }: { query: AdminQuery; children: ReactNode }) {
  const t = useTranslation()
  if (query.isPending) return <AdminLoadingState label={t('Loading your data…')} />
  return (
    <>
      {query.isError && (
        <AdminErrorState
          label={t('This page could not load. Please try again.')}
          onRetry={query.refetch}
          isRetrying={query.isFetching}
        />
      )}
      {query.data !== undefined && children}
    </>
  )
}
