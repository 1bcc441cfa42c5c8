/*
 * Shows a PDF with a download link, a pager for several pages, and a retry when loading fails.
 * PdfCanvasViewer reports the page count or an error; PdfBox turns that into its own state and
 * passes it on through onShown, which ContractSheet uses to tell whether the document can be seen.
 * Retry and a new address both work by changing the key of PdfBox, which discards its state as a
 * whole.
 */
import { ChevronLeft, ChevronRight, Download, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { PdfCanvasViewer } from '@/components/pdf/PdfCanvasViewer'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

interface ContractPdfPreviewProps {
  /** Has passed `safeLink`. */
  url: string
  /**
   * Names both the header and the viewer's label; a translated general title is used without it.
   */
  title?: string
  /** Gives it its height. */
  className?: string
  /** Tells whether the document is on the screen. */
  onShown?: (isShown: boolean) => void
}

/**
 * The buttons stop at the ends, which keeps the page within 1 to count: with 3 pages, Previous is
 * disabled on page 1 and Next on page 3.
 */
function Pager({ page, count, onTurn }: { page: number; count: number; onTurn: (page: number) => void }) {
  const t = useTranslation()
  return (
    <div className="flex items-center justify-center gap-2 border-t py-1 text-xs tabular-nums">
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('Previous page')}
        disabled={page <= 1}
        onClick={() => onTurn(page - 1)}
      >
        <ChevronLeft aria-hidden />
      </Button>
      {t('Page {page} of {count}', { page, count })}
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('Next page')}
        disabled={page >= count}
        onClick={() => onTurn(page + 1)}
      >
        <ChevronRight aria-hidden />
      </Button>
    </div>
  )
}

/**
 * The viewer stays mounted under the loading and failure messages, since its callbacks are what
 * ends the loading state. The messages are laid over it instead of replacing it.
 */
function PdfBox({
  url,
  title,
  className,
  onShown,
  onRetry,
}: ContractPdfPreviewProps & { onRetry: () => void }) {
  const t = useTranslation()
  const [page, setPage] = useState(1)
  // Loading, failure and the page count share one value, so a count cannot exist beside a failure.
  const [pages, setPages] = useState<number | 'loading' | 'failed'>('loading')
  // While loading or after a failure this is 0, which hides the pager and leaves the page number
  // out of the label.
  const count = typeof pages === 'number' ? pages : 0
  const name = title ?? t('Contract Document')
  // Shared by the download link and the link in the failure message, so the document can still be
  // opened when the viewer cannot draw it. noreferrer keeps the opened page from getting the
  // referrer or a handle on this window.
  const link = { href: url, target: '_blank', rel: 'noreferrer' }
  return (
    <div className={cn('flex h-150 flex-col overflow-hidden rounded-xl border bg-black/25', className)}>
      <div className="flex items-center justify-between gap-3 border-b py-1 pr-1 pl-3">
        <p className="truncate text-xs font-medium">{name}</p>
        <Button asChild variant="ghost" size="sm">
          <a {...link} download>
            <Download aria-hidden />
            {t('Download')}
          </a>
        </Button>
      </div>
      <div className="relative m-2 min-h-0 flex-1">
        <PdfCanvasViewer
          fileUrl={url}
          pageNumber={page}
          className="absolute inset-0"
          ariaLabel={count > 1 ? t('{title}, page {page} of {count}', { title: name, page, count }) : name}
          onLoaded={(loaded) => {
            // A reported count of 0 becomes 1, so a loaded document has at least one page.
            setPages(Math.max(1, loaded))
            onShown?.(true)
          }}
          onError={() => {
            // Also reached if an error follows a successful load: the message replaces the count,
            // and the parent is told that the document is no longer shown.
            setPages('failed')
            onShown?.(false)
          }}
        />
        {pages === 'loading' && (
          <p
            role="status"
            className="absolute inset-0 flex items-center justify-center gap-2 text-sm text-muted-foreground"
          >
            <Spinner />
            {t('Loading document...')}
          </p>
        )}
        {pages === 'failed' && (
          <EmptyState
            icon={TriangleAlert}
            title={t('We could not display this contract here.')}
            className="absolute inset-0 justify-center py-0"
          >
            <div className="flex flex-wrap justify-center gap-2">
              <Button variant="outline" onClick={onRetry}>
                {t('Try again')}
              </Button>
              <Button asChild variant="outline">
                <a {...link}>{t('Open document in a new tab')}</a>
              </Button>
            </div>
          </EmptyState>
        )}
      </div>
      {count > 1 && <Pager page={page} count={count} onTurn={setPage} />}
    </div>
  )
}

/** A contract's PDF, one page at a time. Another address starts it afresh. */
export function ContractPdfPreview(props: ContractPdfPreviewProps) {
  // The first retry changes the key from '0 <url>' to '1 <url>'. React then mounts a new PdfBox,
  // which starts on page 1 in the loading state and loads again.
  const [tries, setTries] = useState(0)
  return <PdfBox key={`${tries} ${props.url}`} {...props} onRetry={() => setTries(tries + 1)} />
}
