/*
 * Lays out a contract: a header with title, status and tools, then the document, then a side
 * column supplied by the caller. ContractDocument chooses between PDF, editable text, plain text
 * and an empty state. What the PDF preview reports travels up through onShown, is kept as the
 * address that was shown, and reaches the side column as a boolean. The signing controls there
 * depend on it.
 */
import { FileSignature, FileText } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { EmptyState } from '@/components/ui/EmptyState'
import {
  type ContractElement,
  type ContractElementStatus,
  contractStatusOf,
} from '@/elements/records/contract'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import { MoreBelow } from '../../core/viewer/MoreBelow'
import { ContractPdfPreview } from './ContractPdfPreview'

/**
 * The Record type demands an entry for each status, so a new status fails type checking until it
 * has a label and a badge here. The labels are translated at render, by t() on the badge.
 */
const STATUSES: Record<ContractElementStatus, { label: string; variant: BadgeProps['variant'] }> = {
  draft: { label: text('Draft'), variant: 'outline' },
  pending: { label: text('Awaiting signature'), variant: 'warning' },
  signed: { label: text('Partially signed'), variant: 'warning' },
  completed: { label: text('Fully Executed'), variant: 'success' },
}

/**
 * Shared by the textarea and the article, so the text looks the same when edited and when read.
 * pre-wrap keeps the line breaks of plain text. The paper scrolls by itself only in a wide
 * container; in a narrow one, document and side column scroll together.
 */
const PAPER =
  'min-h-40 w-full flex-1 rounded-xl bg-white px-5 py-4 font-serif text-[15px]/relaxed whitespace-pre-wrap wrap-anywhere text-slate-900 @2xl:overflow-y-auto @2xl:px-8 @2xl:py-6'

interface ContractSheetProps {
  contract: ContractElement
  /** The name, as a heading. */
  title: ReactNode
  /** Buttons at the end of the header. */
  tools: ReactNode
  /** Makes the text editable. */
  onTextChange?: (content: string) => void
  /** The column beside the document; under it where there is little room. Nobody signs a document that is not shown. */
  children: (isDocumentShown: boolean) => ReactNode
}

interface ContractDocumentProps extends Pick<ContractSheetProps, 'contract' | 'onTextChange'> {
  /** The address of the uploaded document. */
  url: string | null
  /**
   * Called with true after the PDF loads and with false when it fails; it is not called for a
   * contract without a PDF.
   */
  onShown: (isShown: boolean) => void
}

function ContractDocument({ contract, onTextChange, url, onShown }: ContractDocumentProps) {
  const t = useTranslation()
  // Text made only of spaces or line breaks counts as no text.
  const hasText = contract.content.trim() !== ''
  // An editor gets the textarea unless there is a PDF and no text. With a PDF and blank content,
  // just the PDF appears; with neither, an editor gets an empty textarea to start in, and a reader
  // gets the 'No content yet' state.
  const isEdited = onTextChange && (hasText || !url)
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-3 p-3 @2xl:p-4">
      {url && (
        <ContractPdfPreview
          url={url}
          title={contract.file_name || undefined}
          onShown={onShown}
          className="h-132 @2xl:h-auto @2xl:min-h-0 @2xl:flex-2"
        />
      )}
      {isEdited && (
        <textarea
          aria-label={t('Contract text')}
          placeholder={t('Paste or type your contract text here...')}
          value={contract.content}
          className={cn(PAPER, 'focus-ring resize-none @max-2xl:min-h-72')}
          onChange={({ target }) => onTextChange(target.value)}
        />
      )}
      {!isEdited && hasText && (
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls, also by keyboard
        <article tabIndex={0} className={cn(PAPER, 'focus-ring')}>
          {contract.content}
          <MoreBelow />
        </article>
      )}
      {!url && !hasText && !isEdited && (
        <EmptyState icon={FileText} title={t('No content yet')} className="m-auto" />
      )}
    </div>
  )
}

/** Header, document and side column of a contract element. It fills a flex column and lays itself out by its width. */
export function ContractSheet({ contract, title, tools, onTextChange, children }: ContractSheetProps) {
  const t = useTranslation()
  const status = STATUSES[contractStatusOf(contract)]
  // This checked address, not the raw file_url, is what the preview and the comparison below use.
  // Null means that no PDF is rendered.
  const url = safeLink(contract.file_url)
  // Keeps the address and not a boolean, so a change of document needs no reset. If A was shown
  // and the url becomes B, 'A' === 'B' is false in that same render, and the side column gets
  // false until B has loaded. Without a url there is no PDF to wait for, and it gets true.
  const [shownUrl, setShownUrl] = useState<string | null>(null)
  return (
    <div className="@container flex min-h-0 flex-1 flex-col">
      <header className="flex items-center gap-3 border-b py-2 pr-2 pl-3 @2xl:pl-4">
        <span className="grid size-9 shrink-0 place-items-center rounded-lg bg-primary/20 text-highlight @max-md:hidden">
          <FileSignature aria-hidden className="size-4.5" />
        </span>
        <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-3 gap-y-1">
          {title}
          <Badge variant={status.variant}>{t(status.label)}</Badge>
        </div>
        <div className="flex shrink-0 items-center gap-1">{tools}</div>
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain @2xl:flex @2xl:overflow-hidden">
        <ContractDocument
          {...{ contract, onTextChange, url }}
          onShown={(isShown) => setShownUrl(isShown ? url : null)}
        />
        <aside className="flex shrink-0 flex-col gap-4 p-3 empty:hidden @2xl:w-80 @2xl:overflow-y-auto @2xl:border-l @2xl:p-4">
          {children(!url || shownUrl === url)}
        </aside>
      </div>
    </div>
  )
}
