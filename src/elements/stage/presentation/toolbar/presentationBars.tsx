/*
 * Builds the two bars of a presentation: one with page steps and tools for the person who turns
 * the pages, and one with the page number for viewers. Both prepare their groups as nodes by key,
 * choose the order and priority, and leave fitting, menu and focus to `OverflowToolbar`. Page
 * changes and other actions go out through the callbacks in the props.
 */
import {
  ChevronLeft,
  ChevronRight,
  FileText,
  Hand,
  Maximize,
  Minimize,
  NotebookText,
  Presentation,
  X,
} from 'lucide-react'
import type { ReactNode, Ref } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { BarButton } from '../../playback/barControls'
import { OverflowToolbar } from './OverflowToolbar'

/**
 * Zoom, fullscreen and notes stand between "nav" and "end" on purpose: when space is short, the
 * fitting shows "end" only together with a group that lies between the two.
 */
export const PRESENTER_TOOLBAR_ORDER = ['name', 'nav', 'zoom', 'fullscreen', 'notes', 'end'] as const
/**
 * "nav" comes first and is therefore kept at any width. Fitting stops at the first group that
 * finds no room, so a later, smaller one does not slip in.
 */
export const PRESENTER_TOOLBAR_PRIORITY = ['nav', 'end', 'zoom', 'fullscreen', 'notes', 'name'] as const
export type PresenterGroup = (typeof PRESENTER_TOOLBAR_ORDER)[number]

interface BarProps {
  currentPage: number
  totalPages: number
  zoomCluster: ReactNode
  beside?: boolean
  /** Only with `beside`. */
  isNarrow?: boolean
  rowRef?: Ref<HTMLDivElement>
}

interface PageStepsProps extends Pick<BarProps, 'currentPage' | 'totalPages'> {
  onPrevious: () => void
  onNext: () => void
}

/**
 * The `data-page-step` marks are read by `handlePresentationKeys`: when an arrow key pressed on
 * one of these buttons reaches the first or last page, that button becomes disabled here and the
 * deck takes the focus.
 */
function PageSteps({ currentPage, totalPages, onPrevious, onNext }: PageStepsProps) {
  const t = useTranslation()
  // The label reserves room for the longest page number: 120 pages give 3 * 2 + 2 = 8ch. The
  // buttons then stay in place as the count goes from 9 to 10.
  return (
    <>
      <BarButton
        icon={ChevronLeft}
        data-page-step="previous"
        title={t('Previous (←)')}
        disabled={currentPage <= 1}
        onClick={onPrevious}
      />
      <span
        className="text-center text-sm font-medium whitespace-nowrap tabular-nums"
        style={{ minWidth: `${String(totalPages).length * 2 + 2}ch` }}
      >
        {currentPage} / {totalPages}
      </span>
      <BarButton
        icon={ChevronRight}
        data-page-step="next"
        title={t('Next (→)')}
        disabled={currentPage >= totalPages}
        onClick={onNext}
      />
    </>
  )
}

interface PresentationControlBarProps extends BarProps, PageStepsProps {
  name: string
  isDocumentLike: boolean
  isFullscreen?: boolean
  showNotes?: boolean
  hintId?: string
  /** The groups to offer. */
  only?: readonly PresenterGroup[]
  onToggleFullscreen?: () => void
  onToggleNotes?: () => void
  onEnd?: () => void
}

/** The bar of whoever turns the pages. */
export function PresentationControlBar(props: PresentationControlBarProps) {
  // `only` filters the order and the priority alike, so a group left out appears neither in the
  // bar nor in the menu. With just "nav" and "end" there is no group between them, and "end" moves
  // into the menu as soon as the two do not fit.
  const { isFullscreen, onEnd, hintId, only = PRESENTER_TOOLBAR_ORDER } = props
  const t = useTranslation()
  const KindIcon = props.isDocumentLike ? FileText : Presentation
  // Shared by both forms of the button, so the compact one keeps the same title and action without
  // its label.
  const end = { icon: X, tone: 'danger', title: t('End presentation (Esc)'), onClick: onEnd } as const
  const groups = {
    name: (
      <>
        <KindIcon aria-hidden className="mr-1 size-4 text-stage-warning" />
        <span className="max-w-37.5 truncate text-sm font-medium">{props.name}</span>
      </>
    ),
    nav: <PageSteps {...props} />,
    zoom: props.zoomCluster,
    fullscreen: (
      <BarButton
        icon={isFullscreen ? Minimize : Maximize}
        title={isFullscreen ? t('Exit fullscreen') : t('Fullscreen')}
        onClick={props.onToggleFullscreen}
      />
    ),
    notes: (
      <BarButton
        icon={NotebookText}
        title={t('Toggle notes')}
        aria-pressed={!!props.showNotes}
        onClick={props.onToggleNotes}
      />
    ),
    end: <BarButton {...end}>{!props.isNarrow && t('End')}</BarButton>,
    endCompact: <BarButton {...end} />,
  }
  return (
    <OverflowToolbar
      groups={groups}
      order={PRESENTER_TOOLBAR_ORDER.filter((key) => only.includes(key))}
      priority={PRESENTER_TOOLBAR_PRIORITY.filter((key) => only.includes(key))}
      dropOnly={['name']}
      dividers
      beside={props.beside}
      isNarrow={props.isNarrow}
      ariaLabel={t('Presentation controls')}
      hintId={hintId}
      hintText={
        hintId && t('Click or Tab to slides for shortcuts • ← → / Space Navigate • Esc Exit • Home/End Jump')
      }
      rowRef={props.rowRef}
    />
  )
}

/** The bar of those who watch. */
export function PresentationPageBar(props: BarProps & { onTakeOver?: () => void }) {
  const { currentPage, totalPages, isNarrow, onTakeOver } = props
  const t = useTranslation()
  // Without a handler the key is missing from order and priority, so the button built below is not
  // shown.
  const takeOver = onTakeOver ? ['takeOver'] : []
  const groups = {
    page: (
      <span
        className={cn(
          'font-medium tabular-nums',
          isNarrow ? 'w-12 text-center text-xs' : 'px-1 text-sm whitespace-nowrap',
        )}
      >
        {t('Page {currentPage} of {totalPages}', { currentPage, totalPages })}
      </span>
    ),
    zoom: props.zoomCluster,
    takeOver: (
      <BarButton icon={Hand} tone="main" title={t('Carry on presenting from this page')} onClick={onTakeOver}>
        {!isNarrow && t('Take over')}
      </BarButton>
    ),
  }
  // Taking over ranks above zoom, so zoom is the first to go into the menu, although it stands
  // before the button in a row.
  return (
    <OverflowToolbar
      groups={groups}
      order={['page', 'zoom', ...takeOver]}
      priority={['page', ...takeOver, 'zoom']}
      beside={props.beside}
      isNarrow={isNarrow}
      ariaLabel={t('Presentation controls')}
      rowRef={props.rowRef}
    />
  )
}
