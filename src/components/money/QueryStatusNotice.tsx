import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

export interface QueryStatusNoticeProps {
  query: { isError: boolean; refetch: () => unknown }
  /** Both are already translated. */
  loading: string
  error: string
}

/** Stands in for what a query has not brought yet: it is loading, or it failed and can be tried again. */
export function QueryStatusNotice({ query, loading, error }: QueryStatusNoticeProps) {
  const t = useTranslation()
  if (!query.isError) return <LoaderScene variant="inline" label={loading} className="justify-center py-8" />
  return (
    <div role="alert" className="flex flex-col items-center gap-3 py-8 text-center text-sm">
      <p>{error}</p>
      <Button variant="outline" size="sm" onClick={() => void query.refetch()}>
        {t('Try again')}
      </Button>
    </div>
  )
}
