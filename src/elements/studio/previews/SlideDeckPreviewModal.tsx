/*
 * Previews a slide deck in a dialog, with one large slide, a strip of thumbnails and buttons for
 * the previous and next page. The current page and the total are state here and feed the title,
 * the slide, the strip and the limits of the buttons. The total starts from the deck's own record
 * and is replaced once SlideView reports a page count.
 */
import { ChevronLeft, ChevronRight, FileText } from 'lucide-react'
import { useState } from 'react'
import { listOf, firstText } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import { readDeck } from '../../records/media/presentation'
import { SlideView } from '../../stage/presentation/SlideView'
import { useSlideZoom } from '../../stage/presentation/useSlideZoom'
import { PreviewDialog, type PreviewProps } from './previewParts'

/**
 * Stands outside the component so that the ref stays the same function between renders. React then
 * calls it only when a thumbnail becomes or stops being the current one, with null in the latter
 * case. An inline function would run at each render and pull the strip back while the host scrolls
 * it. "nearest" moves nothing if the thumbnail is already in view.
 */
const keepInSight = (thumbnail: HTMLElement | null) =>
  thumbnail?.scrollIntoView({ block: 'nearest', inline: 'nearest' })

function Thumbnail({
  number,
  address,
  isCurrent,
  onClick,
}: {
  number: number
  /**
   * Null shows the number with an icon in place of a picture.
   */
  address: string | null
  isCurrent: boolean
  onClick: () => void
}) {
  const t = useTranslation()
  return (
    <button
      ref={isCurrent ? keepInSight : undefined}
      type="button"
      aria-label={t('Thumbnail {number}', { number })}
      aria-current={isCurrent}
      className="focus-ring flex h-11 w-18 shrink-0 items-center justify-center gap-1 overflow-hidden rounded-md border bg-muted text-xs text-muted-foreground ring-highlight first:ml-auto last:mr-auto aria-[current=true]:ring-2"
      onClick={onClick}
    >
      {address ? (
        <img src={address} alt="" loading="lazy" className="size-full object-cover" />
      ) : (
        <>
          <FileText aria-hidden className="size-3.5" />
          {number}
        </>
      )}
    </button>
  )
}

/** Lets the host page through a deck before anybody else sees it. */
export default function SlideDeckPreviewModal(props: PreviewProps) {
  const t = useTranslation()
  const deck = readDeck(props.element)
  const slides = listOf(props.element.data?.slides)
  const [page, setPage] = useState(1)
  // At least 1, so that a deck with no known count still opens on "Slide 1 of 1" with one
  // thumbnail.
  const [total, setTotal] = useState(Math.max(1, deck.slideCount))
  const zoom = useSlideZoom(page)
  // Pages count from 1 and the arrays from 0, so page 3 takes its picture from index 2. A slide's
  // own thumbnail comes before the deck's image, and a PDF deck shows numbers only. With a total
  // of 5, Previous is off on page 1 and Next on page 5, which keeps the page in range.
  return (
    <PreviewDialog
      {...props}
      note={t('Slide {current} of {total}', { current: page, total })}
      className="max-w-5xl"
    >
      <div className="flex aspect-video max-h-[62dvh] w-full rounded-xl bg-black">
        <SlideView deck={deck} page={page} zoom={zoom} onPageCount={setTotal} />
      </div>
      <div className="flex items-center gap-3">
        <Button variant="outline" disabled={page <= 1} onClick={() => setPage(page - 1)}>
          <ChevronLeft aria-hidden />
          <span className="max-sm:sr-only">{t('Previous')}</span>
        </Button>
        <div className="flex min-w-0 flex-1 gap-2 overflow-x-auto p-1">
          {Array.from({ length: total }, (_, index) => (
            <Thumbnail
              key={index}
              number={index + 1}
              address={
                deck.pdfUrl ? null : safeLink(firstText(slides[index], 'thumbnailUrl') || deck.images[index])
              }
              isCurrent={index + 1 === page}
              onClick={() => setPage(index + 1)}
            />
          ))}
        </div>
        <Button variant="outline" disabled={page >= total} onClick={() => setPage(page + 1)}>
          <span className="max-sm:sr-only">{t('Next')}</span>
          <ChevronRight aria-hidden />
        </Button>
      </div>
    </PreviewDialog>
  )
}
