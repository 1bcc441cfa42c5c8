import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import type { People } from '../People'

/** A section shows this many rows until somebody asks for all of them. */
export const SHORT_LIST_ROWS = 40

/** Below a section that is cut short; without `count` it doesn't say how many people there are. */
export function ShowAllButton({ view, count }: Pick<People, 'view'> & { count: number | null }) {
  const t = useTranslation()
  return (
    <Button
      variant="ghost"
      size="sm"
      className="w-full text-highlight"
      onClick={() => view.patch({ listExpanded: true })}
    >
      {count === null ? t('Show everyone') : t('Show all {count}', { count })}
    </Button>
  )
}
