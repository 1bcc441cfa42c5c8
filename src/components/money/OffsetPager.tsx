/*
 * Turns clicks into row offsets for a parent that holds the current offset and loads the rows; the
 * pager keeps no state.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

export interface OffsetPagerProps {
  offset?: number
  pageSize: number
  hasMore: boolean
  onPage: (offset: number) => void
}

/** Previous and Next under a list that the server pages; nothing while one page holds it all. */
export function OffsetPager({ offset = 0, pageSize, hasMore, onPage }: OffsetPagerProps) {
  const t = useTranslation()
  // The last page still needs Previous: with a page size of 20, offset 40 and no more rows, both
  // buttons stay and Next is disabled.
  if (offset === 0 && !hasMore) return null
  return (
    <div className="flex justify-end gap-2">
      <Button variant="outline" size="sm" disabled={offset === 0} onClick={() => onPage(offset - pageSize)}>
        <ChevronLeft aria-hidden />
        {t('Previous')}
      </Button>
      <Button variant="outline" size="sm" disabled={!hasMore} onClick={() => onPage(offset + pageSize)}>
        {t('Next')}
        <ChevronRight aria-hidden />
      </Button>
    </div>
  )
}
