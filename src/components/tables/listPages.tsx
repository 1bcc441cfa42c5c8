import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type MouseEvent, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

const PAGE_SIZE = 50

/** One page of a list. A change of `question` (search, filter, order) leads back to the first. */
export function usePage<Row>(all: readonly Row[], question: string, size = PAGE_SIZE) {
  const [chosen, setChosen] = useState({ question, index: 0 })
  const count = Math.max(1, Math.ceil(all.length / size))
  const index = chosen.question === question ? Math.min(chosen.index, count - 1) : 0
  const rows = all.slice(index * size, (index + 1) * size)
  return { rows, index, count, goTo: (next: number) => setChosen({ question, index: next }) }
}

/** Leads through the pages of the list right before it, and to the top of each; nothing while there is only one. */
export function Pager({
  index,
  count,
  goTo,
  className,
}: Omit<ReturnType<typeof usePage>, 'rows'> & { className?: string }) {
  const t = useTranslation()
  if (count < 2) return null
  const turnBy = (step: number) => ({
    onClick({ currentTarget }: MouseEvent) {
      goTo(index + step)
      currentTarget.parentElement?.previousElementSibling?.scrollIntoView()
    },
  })
  return (
    <div className={cn('flex items-center gap-2 text-sm text-muted-foreground tabular-nums', className)}>
      <Button
        variant="outline"
        size="icon"
        aria-label={t('Previous page')}
        disabled={index === 0}
        {...turnBy(-1)}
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
        {...turnBy(1)}
      >
        <ChevronRight aria-hidden />
      </Button>
    </div>
  )
}
