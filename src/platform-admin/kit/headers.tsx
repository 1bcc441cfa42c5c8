import { RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { AdminQuery } from './states'

interface AdminPageHeaderProps {
  title: ReactNode
  subtitle?: string
  actions?: ReactNode
}

/** The head of a tab. */
export const AdminPageHeader = ({ title, subtitle, actions }: AdminPageHeaderProps) => (
  <header className="flex flex-wrap items-start justify-between gap-x-6 gap-y-3">
    <div className="min-w-0 flex-1 basis-56">
      <h2 className="flex items-center gap-2 text-2xl font-semibold tracking-tight">{title}</h2>
      {subtitle && <p className="mt-1 text-sm text-pretty text-muted-foreground">{subtitle}</p>}
    </div>
    {actions && <div className="flex flex-wrap items-center gap-2 max-sm:w-full">{actions}</div>}
  </header>
)

/** Asks a query again, and spins while it is under way. */
export function RefreshButton({ query, size }: { query: AdminQuery; size?: ButtonProps['size'] }) {
  const t = useTranslation()
  return (
    <Button variant="outline" size={size} disabled={query.isFetching} onClick={() => void query.refetch()}>
      <RefreshCw aria-hidden className={cn(query.isFetching && 'motion-safe:animate-spin')} />
      {t('Refresh')}
    </Button>
  )
}

interface AdminPanelHeaderProps extends Omit<AdminPageHeaderProps, 'actions'> {
  query: AdminQuery
  /** Controls before "Refresh". */
  children?: ReactNode
}

/** The head of a tab that shows one query. */
export const AdminPanelHeader = ({ query, children, ...words }: AdminPanelHeaderProps) => (
  <AdminPageHeader
    {...words}
    actions={
      <>
        {children}
        <RefreshButton query={query} />
      </>
    }
  />
)

/** A head above a panel that has none of its own. */
export const AdminTitledSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <>
    <AdminPageHeader title={title} />
    {children}
  </>
)
