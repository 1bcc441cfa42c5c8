/*
 * Offers a drop zone and a file button, and once there is a document also its summary and page
 * thumbnails. The outer element handles dragging for the whole area, so a file can be dropped on
 * the thumbnails as well. A dropped file goes out through `onFile`; the buttons only ask the
 * parent to open its chooser. The bytes are opened once, and all thumbnails share the resulting
 * PDF.
 */
import { Check, FileText, FileUp } from 'lucide-react'
import { type DragEvent, useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { ContractDraft } from '../../core/document/contractDraft'
import { useContractPdf } from '../../core/pdf/useContractPdf'
import { ContractPageThumbnail } from './ContractPageThumbnail'

interface ContractUploadPreviewProps {
  bytes: Uint8Array | null
  document: ContractDraft['document']
  fileName: string
  /**
   * Blocks the buttons and drops. `loading` changes only the texts and the spinner, so the parent
   * has to set both to stop input during an upload.
   */
  disabled: boolean
  loading: boolean
  onChooseFile: () => void
  onFile: (file: File) => void
  onPage: (index: number) => void
}

function Summary({ bytes, document, fileName, disabled, onChooseFile }: ContractUploadPreviewProps) {
  const t = useTranslation()
  // Zero pages use the plural text, as only exactly 1 gets the singular. The file size beside it
  // is rounded up, so 1025 bytes read as 2 KB, and it is left out while there are no bytes.
  const count = document?.pages.length ?? 0
  return (
    <div className="flex flex-wrap items-center gap-3 rounded-xl border bg-card p-3">
      <FileText aria-hidden className="size-10 shrink-0 rounded-lg bg-primary/15 p-2.5 text-highlight" />
      <div className="min-w-0 flex-1 basis-40">
        <p className="truncate font-medium">{fileName || 'Contract.pdf'}</p>
        <p className="text-xs text-muted-foreground tabular-nums">
          {count === 1 ? t('1 page') : t('{count} pages', { count })}
          {bytes && `, ${Math.ceil(bytes.length / 1024)} KB`}
        </p>
      </div>
      <Badge variant="success">
        <Check aria-hidden />
        {t('Ready')}
      </Badge>
      <Button type="button" variant="outline" size="sm" disabled={disabled} onClick={onChooseFile}>
        {t('Replace PDF')}
      </Button>
    </div>
  )
}

/**
 * Large and inviting while there is no document, then a slim strip for a replacement. The drag
 * highlight comes from the `data-dragging` attribute of an ancestor, so no prop carries it.
 */
function DropZone({ document, loading, disabled, onChooseFile }: ContractUploadPreviewProps) {
  const t = useTranslation()
  const invitation = document ? t('Drag a different PDF here, or') : t('Drag your PDF here, or')
  return (
    <div
      className={cn(
        'flex flex-col items-center justify-center gap-1.5 rounded-xl border border-dashed border-control p-5 text-center transition-colors in-data-dragging:border-ring in-data-dragging:bg-primary/10',
        !document && 'min-h-56 flex-1',
      )}
    >
      {!document && (
        <FileUp
          aria-hidden
          className="mb-3 size-14 rounded-2xl bg-primary/15 stroke-[1.5] p-3.5 text-highlight"
        />
      )}
      <p
        className={cn(
          'flex flex-wrap items-center justify-center gap-x-1.5 font-medium',
          !document && 'text-base',
        )}
      >
        {loading && <Spinner />}
        {loading ? t('Loading PDF…') : invitation}
        <button
          type="button"
          disabled={disabled}
          className="focus-ring rounded-sm text-highlight underline underline-offset-4 disabled:opacity-50 pointer-coarse:py-2.5"
          onClick={onChooseFile}
        >
          {t('browse files')}
        </button>
      </p>
      <p className="text-xs text-muted-foreground">
        {loading
          ? t('Its pages are prepared for signing. A long document can take a few minutes.')
          : t('PDF only · Up to 10 MiB · 100 pages')}
      </p>
    </div>
  )
}

/** Takes a PDF by drop or by the file chooser, and shows its pages. */
export function ContractUploadPreview(props: ContractUploadPreviewProps) {
  const { document, disabled } = props
  const t = useTranslation()
  // A failed preview only adds an alert. The summary and the page frames depend on `document`, so
  // they stay, and their pages can still be chosen.
  const { pdf, hasFailed } = useContractPdf(props.bytes)
  // Written to the attribute as true or not at all: the style tests for its presence, so an
  // attribute that reads "false" would still highlight the zone.
  const [isDragging, setIsDragging] = useState(false)
  const dropTarget = {
    onDragOver(event: DragEvent) {
      // Dragged text or links are left to the browser, as they carry no `Files` type.
      if (disabled || !event.dataTransfer.types.includes('Files')) return
      // Without this the browser does not accept the element as a drop target, and `onDrop` would
      // not fire.
      event.preventDefault()
      setIsDragging(true)
    },
    // This event also bubbles up when the pointer crosses from one child to another. The highlight
    // stays if the element being entered is still inside, and goes if it is outside or unknown, as
    // when the pointer leaves the window.
    onDragLeave: ({ currentTarget, relatedTarget }: DragEvent) =>
      setIsDragging(isDragging && relatedTarget instanceof Node && currentTarget.contains(relatedTarget)),
    onDrop(event: DragEvent) {
      // Keeps the browser from opening the dropped file in place of the page. This comes before
      // the test of `disabled`, so a drop at that time is swallowed without effect.
      event.preventDefault()
      event.stopPropagation()
      setIsDragging(false)
      // Only the first of several files is taken. A drop without files gives undefined and is
      // ignored.
      const [file] = event.dataTransfer.files
      if (file && !disabled) props.onFile(file)
    },
  }
  return (
    <div
      {...dropTarget}
      data-dragging={isDragging || undefined}
      className="flex flex-col gap-4 overflow-y-auto bg-secondary/50 p-4 @2xl:p-6"
    >
      {document && <Summary {...props} />}
      {hasFailed && <Alert>{t('Could not preview this PDF. Reopen the contract to try again.')}</Alert>}
      <DropZone {...props} />
      {document && (
        <div className="flex flex-wrap items-end gap-3 @max-2xl:justify-center">
          {document.pages.map((size, index) => (
            <ContractPageThumbnail
              key={`${document.sha256}:${index}`}
              pdf={pdf}
              size={size}
              index={index}
              onChoose={props.onPage}
            />
          ))}
        </div>
      )}
    </div>
  )
}
