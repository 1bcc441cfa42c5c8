import { ChevronLeft, ChevronRight, X, ZoomIn, ZoomOut, type LucideIcon } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState, type ComponentProps, type TouchEvent } from 'react'
import { listOf, recordOf, firstText } from '@protocol/fields'
import { PdfCanvasViewer } from '@/components/pdf/PdfCanvasViewer'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import { depthsOf, presentationFileUrl, presentationName } from './shareRules'

const SWIPE_PX = 50
const ARROWS_SHOWN_MS = 3_000
const MAX_DOTS = 10
const ZOOM = { least: 50, most: 200, step: 25 }

/** What there is to show: a PDF, or pictures. The slides of a PDF deck are its pages and no pictures. */
export function readSharedDeck(presentation: unknown): { pdfUrl: string; pictures: string[] } {
  const depths = depthsOf(presentation)
  const slides =
    depths
      .slice(1)
      .map((depth) => listOf(depth.slides))
      .find((list) => list.length > 0) ?? []
  const pictures = slides.map((slide) => firstText(slide, 'imageUrl', 'url', 'thumbnailUrl'))
  const hasPages = slides.some((slide) => recordOf(slide).isPDF)
  if (pictures.length > 1 && !hasPages) return { pdfUrl: '', pictures }
  const address = presentationFileUrl(presentation) || pictures[0] || ''
  const fileType = depths.map((depth) => firstText(depth, 'fileType')).find(Boolean) ?? 'pdf'
  return hasPages || fileType === 'pdf'
    ? { pdfUrl: address, pictures: [] }
    : { pdfUrl: '', pictures: address ? [address] : [] }
}

function ViewerButton({
  icon: Icon,
  label,
  className,
  ...props
}: { icon: LucideIcon; label: string } & ComponentProps<'button'>) {
  return (
    <Button
      variant="ghost"
      size="icon"
      title={label}
      aria-label={label}
      className={cn('rounded-full', className)}
      {...props}
    >
      <Icon aria-hidden className="size-5" />
    </Button>
  )
}

function ZoomGroup({ zoom, onZoom }: { zoom: number; onZoom: (zoom: number) => void }) {
  const t = useTranslation()
  return (
    <div className="flex items-center tabular-nums">
      <ViewerButton
        icon={ZoomOut}
        label={t('Zoom out')}
        disabled={zoom <= ZOOM.least}
        onClick={() => onZoom(zoom - ZOOM.step)}
      />
      <span className="w-11 text-center">{zoom}%</span>
      <ViewerButton
        icon={ZoomIn}
        label={t('Zoom in')}
        disabled={zoom >= ZOOM.most}
        onClick={() => onZoom(zoom + ZOOM.step)}
      />
    </div>
  )
}

function SlideBar({ page, total, onTurn }: { page: number; total: number; onTurn: (page: number) => void }) {
  const t = useTranslation()
  if (total > MAX_DOTS) {
    return (
      <>
        <Button variant="ghost" disabled={page === 1} onClick={() => onTurn(page - 1)}>
          {t('Previous')}
        </Button>
        <span className="px-3">{`${page} / ${total}`}</span>
        <Button variant="ghost" disabled={page === total} onClick={() => onTurn(page + 1)}>
          {t('Next')}
        </Button>
      </>
    )
  }
  return Array.from({ length: total }, (_, index) => index + 1).map((number) => (
    <button
      key={number}
      type="button"
      aria-label={t('Slide {number}', { number })}
      aria-current={number === page}
      className="focus-ring grid h-11 w-7 place-items-center rounded-full"
      onClick={() => onTurn(number)}
    >
      <span
        className={cn(
          'rounded-full transition-all',
          number === page ? 'size-3 bg-white' : 'size-2 bg-white/40',
        )}
      />
    </button>
  ))
}

/** Arrow keys and swipes turn the pages, and Escape closes. Spread the returned props on what can be swiped. */
function usePaging(step: (by: number) => void, onClose: () => void) {
  const onKey = useEffectEvent(({ key }: KeyboardEvent) => {
    if (key === 'ArrowLeft') step(-1)
    if (key === 'ArrowRight') step(1)
    if (key === 'Escape') onClose()
  })
  useEffect(() => {
    const listening = new AbortController()
    window.addEventListener('keydown', (event) => onKey(event), { signal: listening.signal })
    return () => listening.abort()
  }, [])
  const startX = useRef(0)
  const xOf = ({ changedTouches }: TouchEvent) => changedTouches[0]?.clientX ?? 0
  return {
    onTouchStart: (event: TouchEvent) => void (startX.current = xOf(event)),
    onTouchEnd(event: TouchEvent) {
      const travel = startX.current - xOf(event)
      if (Math.abs(travel) > SWIPE_PX) step(Math.sign(travel))
    },
  }
}

function useArrowsShown() {
  const [isShown, setShown] = useState(true)
  useEffect(() => {
    if (!isShown) return undefined
    const timer = setTimeout(() => setShown(false), ARROWS_SHOWN_MS)
    return () => clearTimeout(timer)
  }, [isShown])
  return [isShown, () => setShown(true)] as const
}

const LAYER = 'dark fixed inset-0 z-200 flex flex-col bg-black text-sm text-white'

/** Shows a presentation over the whole window. */
export function TestPresentationViewer({
  presentation,
  onClose,
}: {
  presentation: unknown
  onClose: () => void
}) {
  const t = useTranslation()
  const { pdfUrl, pictures } = readSharedDeck(presentation)
  const name = presentationName(presentation) || t('Presentation')
  const [{ page, from }, setPlace] = useState({ page: 1, from: 1 })
  const [pdf, setPdf] = useState({ pages: 0, error: '' })
  const [zoom, setZoom] = useState(100)
  const [areArrowsShown, showArrows] = useArrowsShown()
  const total = pdfUrl ? pdf.pages : pictures.length
  const turnTo = (wanted: number) => wanted >= 1 && wanted <= total && setPlace({ page: wanted, from: page })
  const swiping = usePaging((by) => turnTo(page + by), onClose)
  const hasPages = !!pdfUrl || total > 1
  const arrow = cn(
    'absolute top-1/2 size-12 -translate-y-1/2 bg-black/60 ring-1 ring-white/25 transition-opacity focus-visible:opacity-100',
    !areArrowsShown && 'opacity-0 disabled:opacity-0',
  )

  if (!pdfUrl && total === 0) {
    return (
      <div className={cn(LAYER, 'justify-center')}>
        <NoticePanel title={t('No file found')} message={t('No file found for this presentation.')}>
          <Button variant="outline" onClick={onClose}>
            {t('Close')}
          </Button>
        </NoticePanel>
      </div>
    )
  }
  return (
    <div className={LAYER} onPointerMove={showArrows} onPointerDown={showArrows}>
      <header className="flex h-14 shrink-0 items-center gap-3 pr-2 pl-4">
        <h1 className="max-w-75 truncate text-base font-semibold">{name}</h1>
        <span aria-live="polite" className="mr-auto whitespace-nowrap text-white/60 tabular-nums">
          {total > 1 && `${page} / ${total}`}
        </span>
        {!pdfUrl && <ZoomGroup zoom={zoom} onZoom={setZoom} />}
        <ViewerButton icon={X} label={t('Close (Esc)')} onClick={onClose} />
      </header>
      <div className="relative min-h-0 flex-1 overflow-hidden" {...swiping}>
        <div className="absolute inset-0 sm:inset-x-20">
          {pdfUrl && (
            <PdfCanvasViewer
              drawsAhead
              fileUrl={safeLink(pdfUrl) ?? ''}
              pageNumber={page}
              ariaLabel={name}
              onLoaded={(pages) => setPdf({ pages, error: '' })}
              onError={(message) =>
                setPdf({ pages: 0, error: message || text('Failed to load presentation PDF.') })
              }
            />
          )}
          {pdf.error && (
            <p
              role="alert"
              className="absolute inset-0 m-auto grid aspect-video max-h-full max-w-2xl place-items-center rounded-lg bg-white p-6 text-center text-black"
            >
              {t(pdf.error)}
            </p>
          )}
          {!pdfUrl && (
            <img
              key={page}
              src={safeLink(pictures[page - 1]) ?? undefined}
              alt={`${name} - ${t('Slide {number}', { number: page })}`}
              draggable={false}
              className={cn(
                'size-full object-contain duration-200 motion-safe:transition-all starting:opacity-0',
                page > from && 'starting:translate-x-12',
                page < from && 'starting:-translate-x-12',
              )}
              style={{ scale: zoom / 100 }}
            />
          )}
        </div>
        {hasPages && (
          <>
            <ViewerButton
              icon={ChevronLeft}
              label={t('Previous slide')}
              className={cn(arrow, 'left-4')}
              disabled={page === 1}
              onClick={() => turnTo(page - 1)}
            />
            <ViewerButton
              icon={ChevronRight}
              label={t('Next slide')}
              className={cn(arrow, 'right-4')}
              onClick={() => turnTo(page + 1)}
            />
          </>
        )}
      </div>
      {hasPages && (
        <footer className="flex h-14 shrink-0 items-center justify-center text-white/70 tabular-nums">
          {pdfUrl ? (
            t('Page {value}', { value: page })
          ) : (
            <SlideBar page={page} total={total} onTurn={turnTo} />
          )}
        </footer>
      )}
    </div>
  )
}
