/*
 * Shows a contract's pages in one scrolling column below a toolbar, or a message where there are
 * no pages or no bytes. `useContractPdf` turns the bytes into a document, which goes to the scroll
 * hook and to each page. Page choices in the toolbar go through `goToPage`, while scrolling of the
 * section goes to `report`. The current page and the zoom belong to the parent: they arrive as
 * props and are not stored here.
 */
import { FileText } from 'lucide-react'
import { type DragEvent, useState } from 'react'
import type { ContractPageSize } from '@protocol/contracts/records'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useContractPdf } from '../pdf/useContractPdf'
import { ContractPageCanvas, type PageContentProps } from './ContractPageCanvas'
import { DocumentToolbar } from './DocumentToolbar'
import { useViewerScroll, type ViewerScrollProps } from './useViewerScroll'
import './viewer.css'

/**
 * Hooks cannot run at module level, so these sentences are put through `t` only when the viewer
 * renders. Both audiences need the same keys, because the viewer picks one set and reads it
 * blindly.
 */
const WORDS = {
  signer: {
    failed: text('The document could not be displayed. Refresh to try again.'),
    emptyTitle: text('Your contract'),
    empty: text('Loading your document.'),
    noBytes: text('The document is unavailable. Refresh to try again.'),
  },
  editor: {
    failed: text('PDF preview unavailable. Upload the document again.'),
    emptyTitle: text('Your contract goes here'),
    empty: text('Upload a PDF to preview its pages and place fields.'),
    noBytes: text('PDF preview is unavailable. Provide the source PDF to edit fields.'),
  },
}

export interface ContractDocumentViewerProps extends ViewerScrollProps, PageContentProps {
  /**
   * Null leaves out the page canvases altogether; if there are pages, a message stands in for
   * them, chosen by `sourceLoading`.
   */
  bytes: Uint8Array | null
  /**
   * This list, not the PDF, decides how many pages are laid out and counted in the toolbar. A
   * position in it is the zero-based page number that a field's `page` is compared with.
   */
  pages: readonly ContractPageSize[]
  /** The bytes are still being verified. */
  sourceLoading?: boolean
  /** Speaks to a signer, not to an editor. */
  recipientMode?: boolean
  /**
   * Leaving this out shows the toolbar; only an explicit false hides it.
   */
  toolbar?: boolean
  /**
   * Without this callback, or with fewer than two `zoomSteps`, the toolbar has no zoom controls.
   */
  onZoomChange?: (zoom: number) => void
  zoomSteps?: readonly number[]
  /** Only `followView` moves the view. */
  locked?: boolean
  /** Only this many leading pages take marks. */
  markPages?: number
  className?: string
}

/**
 * An `output` element has the implicit role of a status, so assistive technology can announce the
 * message without moving the focus.
 */
function Absence({ title, children }: { title?: string; children: string }) {
  return (
    <output className="flex h-full flex-col items-center justify-center gap-1 p-8 text-center">
      <FileText aria-hidden className="mb-2 size-8 stroke-[1.5] text-muted-foreground" />
      {title && <strong className="text-base font-semibold">{title}</strong>}
      <span className="max-w-xs text-muted-foreground">{children}</span>
    </output>
  )
}

/** A file that is dropped here would otherwise replace the whole page. */
const absorb = (event: DragEvent) => event.preventDefault()

/** A contract as a column of pages with its fields: to edit, to sign, to follow a leader or to read. Give it a height. */
export function ContractDocumentViewer(props: ContractDocumentViewerProps) {
  // The pages get `zoom` through the spread props and default it themselves, so the 1 here must
  // match the 1 in `ContractPageCanvas`. With `markPages` at 2, the pages at index 0 and 1 can
  // take marks; Infinity leaves out none.
  const { bytes, pages, fields, onError, onZoomChange, locked, zoom = 1, markPages = Infinity } = props
  const t = useTranslation()
  const words = props.recipientMode ? WORDS.signer : WORDS.editor
  // Kept as state instead of a ref, because the scroll hook and the pages need another render once
  // the element exists.
  const [area, setArea] = useState<HTMLElement | null>(null)
  // A failure is told twice: to the parent through `onError`, and to the reader through
  // `hasFailed`, which shows an alert above the pages.
  const { pdf, hasFailed } = useContractPdf(bytes, () => onError?.(t('PDF preview unavailable.')))
  const { report, goToPage } = useViewerScroll(area, pdf, props)

  return (
    <div
      className={cn('@container flex size-full min-h-0 min-w-0 flex-col bg-secondary', props.className)}
      onDragOver={absorb}
      onDrop={absorb}
    >
      {props.toolbar !== false && (
        <DocumentToolbar
          page={props.currentPage}
          pageCount={pages.length}
          onPage={goToPage}
          zoom={zoom}
          zoomSteps={props.zoomSteps ?? []}
          onZoom={onZoomChange}
        />
      )}
      <section
        ref={setArea}
        aria-label={t('Contract preview')}
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- keyboards scroll it
        tabIndex={locked ? undefined : 0}
        className={cn(
          'focus-ring relative min-h-0 flex-1 px-3 pb-6 -outline-offset-2! [overflow-anchor:none] @md:px-6',
          locked ? 'overflow-hidden' : 'overflow-auto',
        )}
        onScroll={report}
      >
        {hasFailed && (
          <p role="alert" className="mt-4 rounded-lg border bg-card p-3 text-center text-destructive">
            {t(words.failed)}
          </p>
        )}
        {pages.length === 0 && <Absence title={t(words.emptyTitle)}>{t(words.empty)}</Absence>}
        {pages.length > 0 && !bytes && (
          <Absence>{props.sourceLoading ? t('Verifying source PDF…') : t(words.noBytes)}</Absence>
        )}
        {bytes &&
          pages.map((geometry, index) => (
            <ContractPageCanvas
              {...props}
              key={index}
              pdf={pdf}
              geometry={geometry}
              index={index}
              scrollRoot={area}
              fields={fields?.filter(({ page }) => page === index)}
              annotatable={props.annotatable && index < markPages}
            />
          ))}
      </section>
    </div>
  )
}
