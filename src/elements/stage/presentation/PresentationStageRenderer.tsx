import {
  type FocusEvent,
  useEffect,
  useEffectEvent,
  useId,
  useImperativeHandle,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { recordOf } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useElementSize } from '@/lib/look/useElementSize'
import { usePhoneStage } from '@/stage/phoneStage'
import { currentSlideOf, readDeck, type Deck } from '../../records/media/presentation'
import { stageControls } from '../stageControls'
import { BAR_HEIGHT_PX, chooseNotesLayout, presenterBarBeside } from './deckLayout'
import { SpeakerNotesPanel } from './notes/SpeakerNotesPanel'
import { useSpeakerNotes } from './notes/useSpeakerNotes'
import { focusHolderOnPointerDown, handlePresentationKeys } from './presentationKeys'
import { SlideView } from './SlideView'
import { PresentationControlBar, PresentationPageBar, type PresenterGroup } from './toolbar/presentationBars'
import { usePresentationFullscreen } from './usePresentationFullscreen'
import { useSlideZoom } from './useSlideZoom'

/** How long the presenter keeps a page that they turned to before the room confirms it. */
const OWN_PAGE_HOLD_MS = 2000
const PREVIEW_GROUPS: readonly PresenterGroup[] = ['nav', 'zoom', 'fullscreen']

export interface PresentationStageRendererProps {
  /** The element, or its data with `id` and `name`. */
  presentation: unknown
  /** The slot `_presentationRuntime`. Without it the deck is a preview, whose pages anybody turns. */
  presentationState?: unknown
  /** This page presents the deck. */
  isHost?: boolean
  /** Only the host sees the deck: the room doesn't have it yet. */
  isStaged?: boolean
  /** The slide alone, for a recording. */
  isBare?: boolean
  /** Where a preview wants the controls. */
  previewControls?: HTMLElement | null
  onPageChange?: (page: number) => void
  onLastSlide?: () => void
  onEnd?: () => void
  onTakeOver?: (page: number) => void
}

/** The page to show. The presenter sees each new page at once, before the room has answered. */
function useDeckPage(
  deck: Deck,
  { presentationState, onPageChange, onLastSlide }: PresentationStageRendererProps,
) {
  const [filePages, setFilePages] = useState<number | null>(null)
  const [turned, setTurned] = useState<{ page: number } | null>(null)
  const isShared = !!presentationState
  const wanted = turned?.page ?? currentSlideOf(presentationState)
  const knownCount = deck.pdfUrl ? filePages : deck.images.length
  const pageCount = knownCount ?? Math.max(deck.slideCount, wanted)
  const page = Math.min(wanted, pageCount)

  useEffect(() => {
    if (!turned || !isShared) return undefined
    const timer = setTimeout(() => setTurned(null), OWN_PAGE_HOLD_MS)
    return () => clearTimeout(timer)
  }, [turned, isShared])
  const tellLastSlide = useEffectEvent(() => onLastSlide?.())
  const isLast = page === knownCount
  useEffect(() => {
    if (isLast) tellLastSlide()
  }, [isLast])

  function goTo(target: number) {
    if (target < 1 || target > pageCount || target === page) return
    setTurned({ page: target })
    onPageChange?.(target)
  }
  return { page, pageCount, knownCount, goTo, setFilePages }
}

/** Remembers where the focus came from, so that it has somewhere to go when the deck ends. */
function useFocusOrigin() {
  const origin = useRef<HTMLElement>(null)
  return {
    note({ relatedTarget, currentTarget }: FocusEvent) {
      if (relatedTarget instanceof HTMLElement && !currentTarget.contains(relatedTarget))
        origin.current = relatedTarget
    },
    restore: () => origin.current?.focus({ preventScroll: true }),
  }
}

function ShownDeck({ deck, ...props }: PresentationStageRendererProps & { deck: Deck }) {
  const { isHost = false, isBare = false, previewControls, onEnd, onTakeOver } = props
  const t = useTranslation()
  const hintId = useId()
  const boxRef = useRef<HTMLDivElement>(null)
  const barRef = useRef<HTMLDivElement>(null)
  const [{ width, height }, sizeRef] = useElementSize()
  const { page, pageCount, knownCount, goTo, setFilePages } = useDeckPage(deck, props)
  const zoom = useSlideZoom(page)
  const { isFullscreen, toggleFullscreen } = usePresentationFullscreen(boxRef)
  const stagedDeck = props.isStaged ? recordOf(props.presentation).data : undefined
  const notes = useSpeakerNotes({ elementId: deck.id, page, isPresenter: isHost, stagedDeck })
  const focusOrigin = useFocusOrigin()
  useImperativeHandle(isHost ? stageControls.presentation : undefined, () => ({
    deckId: deck.id,
    page: currentSlideOf(props.presentationState),
    total: knownCount ?? undefined,
    next: () => goTo(page + 1),
    previous: () => goTo(page - 1),
  }))

  const turnsPages = !isBare && (isHost || !props.presentationState)
  // A phone held sideways has hardly any height: the slide gets all of it.
  const isNarrow = usePhoneStage().isLow && !previewControls
  const beside = !previewControls && (isNarrow || presenterBarBeside(width, height, BAR_HEIGHT_PX))
  const notesLayout = chooseNotesLayout(width, height, beside)
  const end = () => {
    focusOrigin.restore()
    onEnd?.()
  }
  /** Escape first resets the person's own zoom and full screen. Only then it ends the deck. */
  function escapeAction() {
    if (zoom.isZoomed) return zoom.reset
    if (isFullscreen) return toggleFullscreen
    return isHost ? end : undefined
  }

  const shown = {
    currentPage: page,
    totalPages: pageCount,
    zoomCluster: zoom.cluster,
    beside,
    isNarrow,
    rowRef: barRef,
  }
  const bar = turnsPages ? (
    <PresentationControlBar
      {...shown}
      name={deck.name}
      isDocumentLike={!!deck.pdfUrl}
      isFullscreen={isFullscreen}
      showNotes={notes.isOpen}
      hintId={isHost ? hintId : undefined}
      only={isHost ? undefined : PREVIEW_GROUPS}
      onPrevious={() => goTo(page - 1)}
      onNext={() => goTo(page + 1)}
      onToggleFullscreen={toggleFullscreen}
      onToggleNotes={notes.toggle}
      onEnd={end}
    />
  ) : (
    <PresentationPageBar {...shown} onTakeOver={onTakeOver && (() => onTakeOver(page))} />
  )

  return (
    <div
      ref={boxRef}
      className="pointer-events-auto absolute inset-0 animate-fade-in bg-stage not-[:fullscreen]:pb-(--hv-control-shelf)"
    >
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- its keys are shortcuts for the bar's buttons */}
      <div
        ref={sizeRef}
        role="group"
        aria-label={deck.name || t('Presentation')}
        aria-describedby={isHost ? hintId : undefined}
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the shortcuts need the focus
        tabIndex={turnsPages ? 0 : undefined}
        className={cn(
          'flex size-full gap-3 -outline-offset-2',
          turnsPages && 'focus-ring',
          !beside && 'flex-col',
          !isBare && (isNarrow ? 'gap-2 p-2' : 'p-3 sm:p-4'),
        )}
        onFocus={focusOrigin.note}
        onPointerDown={turnsPages ? focusHolderOnPointerDown : undefined}
        onKeyDown={(event) =>
          turnsPages &&
          handlePresentationKeys(event, {
            page,
            pageCount,
            goTo,
            onEscape: escapeAction(),
            bar: barRef.current,
          })
        }
      >
        <div
          className={cn('relative flex min-h-0 min-w-0 flex-1 gap-3', notesLayout === 'below' && 'flex-col')}
        >
          <SlideView deck={deck} page={page} zoom={zoom} onPageCount={setFilePages} />
          {notes.isOpen && <SpeakerNotesPanel notes={notes} page={page} layout={notesLayout} />}
        </div>
        {!isBare && (previewControls ? createPortal(bar, previewControls) : bar)}
      </div>
    </div>
  )
}

/** A deck over its stage box, at the page that its presenter shows. */
export function PresentationStageRenderer(props: PresentationStageRendererProps) {
  const deck = readDeck(props.presentation)
  return <ShownDeck key={deck.id} {...props} deck={deck} />
}
