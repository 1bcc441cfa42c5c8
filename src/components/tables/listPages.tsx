import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

const PAGE_SIZE = 50

/** One page of a list; the first again whenever `question`, which stands for search, filter and order, changes. */
export function usePage<Row>(all: readonly Row[], question: string, size = PAGE_SIZE) {
  const [chosen, setChosen] = useState({ question, index: 0 })
  const count = Math.max(1, Math.ceil(all.length / size))
  const index = chosen.question === question ? Math.min(chosen.index, count - 1) : 0
  const rows = all.slice(index * size, (index + 1) * size)
  return { rows, index, count, goTo: (next: number) => setChosen({ question, index: next }) }
}

/** Leads through the pages; nothing while there is only one. */
export function Pager({ index, count, goTo }: Omit<ReturnType<typeof usePage>, 'rows'>) {
  const t = useTranslation()
  if (count < 2) return null
  return (
    <div className="flex items-center gap-2 text-sm text-muted-foreground tabular-nums">
      <Button
        variant="outline"
        size="icon"
        aria-label={t('Previous page')}
        disabled={index === 0}
        onClick={() => goTo(index - 1)}
      >
        <ChevronLeft aria-hidden />
      </Button>
      <span aria-live="polite" className="px-1 whitespace-nowrap">
        {t('Page {page} of {count}', { page: index + 1, count })}
      </span>
      <Button
        variant="outline"
        size="icon"
        aria-label={t('Next page')}
        disabled={index === count - 1}
        onClick={() => goTo(index + 1)}
      >
        <ChevronRight aria-hidden />
      </Button>
    </div>
  )
}
