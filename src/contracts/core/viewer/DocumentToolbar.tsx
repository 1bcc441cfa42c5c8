/*
 * Offers controls to step or jump between pages and to step through the given zooms. It keeps no
 * state: `page` and `zoom` come from the parent, choices leave through `onPage` and `onZoom`, and
 * the display follows when new values come in. Pages count from zero here and are shown one
 * higher.
 */
import { ChevronLeft, ChevronRight, type LucideIcon, Minus, Plus } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { FIELD_CLASSES } from '@/components/ui/fieldClasses'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { neighboringZooms } from './viewPosition'

interface StepButtonProps {
  label: string
  icon: LucideIcon
  /** The next page or zoom; undefined when there is none. */
  to: number | undefined
  /**
   * Gets the `to` of the same render, and is not called while that is undefined.
   */
  go: (to: number) => void
}

/** Stays focusable when there is no next one, so that a keyboard does not lose its place. */
function StepButton({ label, icon: Icon, to, go }: StepButtonProps) {
  // Unlike `disabled`, `aria-disabled` does not stop clicks, so the handler has to check for
  // itself. It compares with undefined because 0, the first page, is a valid target that a plain
  // truth test would reject.
  return (
    <Button
      type="button"
      variant="ghost"
      size="icon"
      className="size-8"
      aria-label={label}
      aria-disabled={to === undefined}
      onClick={() => to !== undefined && go(to)}
    >
      <Icon aria-hidden />
    </Button>
  )
}

interface ViewerToolbarProps {
  /**
   * Zero-based, like the values of the options in the page list.
   */
  page: number
  pageCount: number
  onPage: (page: number) => void
  zoom: number
  /**
   * With fewer than two steps there is nothing to choose, and the zoom group is left out.
   */
  zoomSteps: readonly number[]
  onZoom?: (zoom: number) => void
}

/** Page and zoom controls above the pages. */
export function DocumentToolbar({ page, pageCount, onPage, zoom, zoomSteps, onZoom }: ViewerToolbarProps) {
  const t = useTranslation()
  // Both go straight to a `StepButton`, so an undefined one turns its button off.
  const { smaller, larger } = neighboringZooms(zoom, zoomSteps)
  // Of 3 pages, page 0 has no previous and 1 as its next, and page 2 has 1 as its previous and no
  // next. With no pages at all, page 0 has neither.
  const previous = page > 0 ? page - 1 : undefined
  const next = page < pageCount - 1 ? page + 1 : undefined
  return (
    <div className="flex min-h-12 shrink-0 sideways:min-h-9 flex-wrap items-center justify-center border-b bg-card text-sm @md:gap-x-4 @md:pr-4 @md:pl-6">
      <p className="mr-auto font-medium @max-md:sr-only">{t('Contract preview')}</p>
      {pageCount > 0 && (
        <div className="flex items-center gap-2 text-muted-foreground tabular-nums">
          <StepButton label={t('Previous PDF page')} icon={ChevronLeft} to={previous} go={onPage} />
          {t('Page')}
          <select
            aria-label={t('Go to PDF page')}
            className={cn(FIELD_CLASSES, 'h-8 w-auto px-1.5 text-foreground *:bg-popover')}
            value={page}
            onChange={(event) => onPage(Number(event.target.value))}
          >
            {Array.from({ length: pageCount }, (_, index) => (
              <option key={index} value={index}>
                {index + 1}
              </option>
            ))}
          </select>
          {t('of {count}', { count: pageCount })}
          <StepButton label={t('Next PDF page')} icon={ChevronRight} to={next} go={onPage} />
        </div>
      )}
      {pageCount > 0 && onZoom && zoomSteps.length > 1 && (
        <fieldset aria-label={t('Zoom')} className="flex items-center text-muted-foreground">
          <StepButton label={t('Zoom out')} icon={Minus} to={smaller} go={onZoom} />
          <span className="w-12 text-center tabular-nums">{Math.round(zoom * 100)}%</span>
          <StepButton label={t('Zoom in')} icon={Plus} to={larger} go={onZoom} />
        </fieldset>
      )}
    </div>
  )
}
