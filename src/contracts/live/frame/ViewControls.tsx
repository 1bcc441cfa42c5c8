/*
 * Draws the page number and the zoom of a frame, and turns clicks into calls with the wanted page
 * or zoom. It keeps no state of its own: a click only reports its target through `onPage` or
 * `onZoom`, and the display changes once the caller passes new props. Whether `onPage` is given
 * decides between buttons and a line of plain text.
 */
import { ChevronLeft, ChevronRight, type LucideIcon, ZoomIn, ZoomOut } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { neighboringZooms } from '../../core/viewer/viewPosition'

export interface ViewControlsProps {
  /** Counts from 0. */
  page?: number
  /**
   * At 0, which is also the default, nothing is drawn.
   */
  pages?: number
  zoom?: number
  /** Only the leader has these. */
  onPage?: (page: number) => void
  /**
   * Takes effect only together with `onPage`, since without that the line of text is returned
   * first.
   */
  onZoom?: (zoom: number) => void
  zoomSteps?: readonly number[]
}

const GROUP_CLASSES =
  'flex min-h-8 items-center justify-around rounded-lg bg-secondary text-xs whitespace-nowrap tabular-nums pointer-coarse:min-h-11'

interface StepProps {
  icon: LucideIcon
  label: string
  /** The next page or zoom; undefined when there is none. */
  to: number | undefined
  onStep: (to: number) => void
}

/**
 * Compares `to` with undefined, not by truthiness, because 0 is a real target: from the second
 * page, the previous one is page 0.
 */
function Step({ icon: Icon, label, to, onStep }: StepProps) {
  return (
    <Button
      variant="ghost"
      size="icon"
      className="size-8"
      aria-label={label}
      disabled={to === undefined}
      onClick={() => to !== undefined && onStep(to)}
    >
      <Icon aria-hidden />
    </Button>
  )
}

/** Page and zoom: buttons for the leader, a line of text for those who follow. */
export function ViewControls({
  page = 0,
  pages = 0,
  zoom = 1,
  onPage,
  onZoom,
  zoomSteps = [],
}: ViewControlsProps) {
  const t = useTranslation()
  // `zoom` is a factor, so 1.25 shows as 125%.
  const percent = Math.round(zoom * 100)
  // Stands before both forms, so that followers don't read "Page 1 of 0" either.
  if (pages === 0) return null
  if (!onPage)
    return (
      <p className={`${GROUP_CLASSES} contract-view-place px-3 text-muted-foreground`}>
        {t('Page {value} of {pages} · {value2}%', { value: page + 1, pages, value2: percent })}
      </p>
    )
  // A side without a further step must be undefined, which disables its button.
  const { smaller, larger } = neighboringZooms(zoom, zoomSteps)
  return (
    <>
      <div role="group" aria-label={t('Page')} className={GROUP_CLASSES}>
        <Step
          icon={ChevronLeft}
          label={t('Previous page')}
          to={page > 0 ? page - 1 : undefined}
          onStep={onPage}
        />
        <span aria-live="polite">
          {t('Page')} <strong>{page + 1}</strong> {t('of {count}', { count: pages })}
        </span>
        <Step
          icon={ChevronRight}
          label={t('Next page')}
          to={page < pages - 1 ? page + 1 : undefined}
          onStep={onPage}
        />
      </div>
      {onZoom && (
        <div role="group" aria-label={t('Zoom')} className={GROUP_CLASSES}>
          <Step icon={ZoomOut} label={t('Zoom out')} to={smaller} onStep={onZoom} />
          <span className="min-w-9 text-center">{percent}%</span>
          <Step icon={ZoomIn} label={t('Zoom in')} to={larger} onStep={onZoom} />
        </div>
      )}
    </>
  )
}
