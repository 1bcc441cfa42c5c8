import { useTranslation } from '@/lib/language/translate'

/** Keeps the place of a chart that has nothing to draw. */
export function NoChartData({ height }: { height: number }) {
  const t = useTranslation()
  return (
    <div style={{ height }} className="grid w-full place-items-center text-sm text-muted-foreground">
      {t('No data yet')}
    </div>
  )
}
