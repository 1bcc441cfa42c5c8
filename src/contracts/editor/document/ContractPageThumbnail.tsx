/*
 * Draws one PDF page into a small canvas inside a button that chooses the page. The canvas is
 * watched until it comes near the view; only then does the drawing hook get the PDF, so a long
 * document is not drawn all at once. The frame has its final size from the start, so nothing
 * shifts when the picture arrives.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { useState } from 'react'
import type { ContractPageSize } from '@protocol/contracts/records'
import { useTranslation } from '@/lib/language/translate'
import { useIsNearView, usePagePicture } from '../../core/viewer/usePagePicture'

const WIDTH_PX = 208
const NEAR_VIEW_PX = 200

interface ContractPageThumbnailProps {
  pdf: PDFDocumentProxy | null
  size: ContractPageSize
  index: number
  onChoose: (index: number) => void
}

/** A small picture of a page, drawn once it comes near the view. */
export function ContractPageThumbnail({ pdf, size, index, onChoose }: ContractPageThumbnailProps) {
  const t = useTranslation()
  // Kept in state, not in a ref, so that mounting the canvas renders again and hands it to both
  // hooks.
  const [canvas, setCanvas] = useState<HTMLCanvasElement | null>(null)
  // Never reset here. The parent keys thumbnails by file hash and page, so a replaced PDF gets new
  // ones.
  const [outcome, setOutcome] = useState<'painted' | 'failed'>()
  const isNear = useIsNearView(outcome ? null : canvas, null, NEAR_VIEW_PX)
  // The scale fits the page to the fixed width: a page 416 wide is drawn at 208 / 416 = 0.5.
  usePagePicture({
    canvas,
    pdf: isNear ? pdf : null,
    index,
    scale: WIDTH_PX / size.width,
    onPainted: () => setOutcome('painted'),
    onFailure: () => setOutcome('failed'),
  })
  const number = { value: index + 1 }
  return (
    <button
      type="button"
      aria-label={t('Add fields on page {value}', number)}
      className="focus-ring group grid gap-2 rounded-xl p-2 text-xs text-muted-foreground transition-colors hover:bg-accent hover:text-foreground"
      onClick={() => onChoose(index)}
    >
      <span
        className="relative grid place-items-center overflow-hidden rounded-sm bg-white text-slate-500 shadow-md ring ring-slate-900/10"
        style={{ width: WIDTH_PX, aspectRatio: size.width / size.height }}
      >
        <canvas ref={setCanvas} width={0} height={0} className="absolute inset-0 size-full" />
        {outcome === 'failed' && t('Preview unavailable')}
      </span>
      {t('Page {value}', number)}
    </button>
  )
}
