/*
 * Shows one stored file over the stage, as a picture or as a PDF drawn page by page. The viewer
 * reads the record, checks the address and picks one of the two inner components, each of which
 * has its own fallback for a file that can't be shown. Page, zoom and failure are local state and
 * are shared with nobody; closing is the one action handed to the caller.
 */
import { ExternalLink, X } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import { readImageElement } from '../../records/media/image'
import { MediaFailurePanel } from '../playback/barControls'
import { SlideView } from '../presentation/SlideView'
import { PresentationControlBar } from '../presentation/toolbar/presentationBars'
import { useSlideZoom } from '../presentation/useSlideZoom'

interface FileProps {
  address: string
  name: string
}

/**
 * The failure is never reset here. The viewer keys this part by address, so another file starts
 * afresh.
 */
function Picture({ address, name }: FileProps) {
  const t = useTranslation()
  const [hasFailed, setFailed] = useState(false)
  if (hasFailed) return <MediaFailurePanel message={t("This image couldn't load.")} />
  return (
    <img
      src={address}
      alt={name}
      draggable={false}
      className="absolute inset-0 m-auto max-h-full max-w-full rounded-lg object-contain"
      onError={() => setFailed(true)}
    />
  )
}

/** Each person turns their own pages. Drawn here, since phones and recorders can't show PDFs. */
function PdfDocument({ address, name, isBare }: FileProps & { isBare: boolean }) {
  // Pages count from 1. The page count stays 0 until SlideView reports it, and until then the
  // control bar is hidden, so nobody can turn pages of a document that has not been read.
  const t = useTranslation()
  const [page, setPage] = useState(1)
  const [pageCount, setPageCount] = useState(0)
  const zoom = useSlideZoom(page)
  // Handed to SlideView for the case that the PDF can't be drawn; the link still leads to the
  // file.
  const fallback = (
    <p className="max-w-sm text-xs text-white/65">
      {t("Your browser can't preview this PDF inline.")}{' '}
      <a
        href={address}
        target="_blank"
        rel="noreferrer"
        className="focus-ring inline-flex items-center gap-1 rounded-sm text-white underline"
      >
        {t('Open PDF in a new tab')}
        <ExternalLink aria-hidden className="size-3" />
      </a>
    </p>
  )
  return (
    <div role="group" aria-label={name} className="absolute inset-0 flex flex-col gap-3">
      <SlideView
        deck={{ name, pdfUrl: address, images: [], transition: 'none' }}
        page={page}
        zoom={zoom}
        onPageCount={setPageCount}
        fallback={fallback}
      />
      {pageCount > 0 && !isBare && (
        <PresentationControlBar
          name={name}
          isDocumentLike
          only={['nav', 'zoom']}
          currentPage={page}
          totalPages={pageCount}
          zoomCluster={zoom.cluster}
          onPrevious={() => setPage(page - 1)}
          onNext={() => setPage(page + 1)}
        />
      )}
    </div>
  )
}

interface FileStageViewerProps {
  /** The element. */
  image: unknown
  /**
   * True when left out, so a caller that shows the file to others must pass false.
   */
  isHost?: boolean
  /** Without page controls, for a recording. */
  isBare?: boolean
  /**
   * Without it there is no way to close, not even for a host.
   */
  onClose?: () => void
}

/** A picture or a PDF over the whole stage, with its name. A host closes it for everybody. */
export function FileStageViewer({ image, isHost = true, isBare = false, onClose }: FileStageViewerProps) {
  const t = useTranslation()
  const file = readImageElement(image)
  const address = safeLink(file.file_url)
  // An address that safeLink refuses shows nothing at all, not even the dark backdrop.
  if (!address) return null
  const name = file.name || t('File')
  // One value decides on both the backdrop click and the button, so they appear and vanish
  // together.
  const close = isHost ? onClose : undefined

  // The figure lets clicks through, so that one beside the content reaches the closing layer
  // behind it. Content and caption take clicks again. The key on the address remounts the content
  // when the file changes, which resets page, page count and failure.
  return (
    <div className="pointer-events-auto absolute inset-0 flex animate-fade-in items-center justify-center bg-black/95 pb-(--hv-control-shelf)">
      {close && <div role="presentation" className="absolute inset-0" onClick={close} />}
      <figure className="pointer-events-none relative flex size-[90%] flex-col items-center gap-3">
        <div key={address} className="relative min-h-0 w-full flex-1 *:pointer-events-auto">
          {file.isPdf ? <PdfDocument {...{ address, name, isBare }} /> : <Picture {...{ address, name }} />}
        </div>
        <figcaption className="pointer-events-auto max-w-full truncate text-sm font-medium text-white/85">
          {name}
        </figcaption>
      </figure>
      {close && (
        <button
          type="button"
          onClick={close}
          className="hv-stage-pill focus-ring absolute top-3 right-3 min-h-11 hover:bg-stage"
        >
          <X aria-hidden className="size-5" />
          {t('Close')}
        </button>
      )}
    </div>
  )
}
