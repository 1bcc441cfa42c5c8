/*
 * Renders one PDF page as a sheet, with its text, its fields, the outline of a field about to be
 * placed, and the shared marks stacked over the canvas. The sheet's measured width gives the
 * scale, which together with nearness to the view drives `usePagePicture`; whether that has
 * painted decides if fields can be placed. A click or a drop leads through `place` to the parent's
 * `onPlace`, as the page itself stores no fields.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { type CSSProperties, lazy, type MouseEvent, Suspense, useEffect, useState } from 'react'
import type { ContractFieldType, ContractPageSize, ContractViewField } from '@protocol/contracts/records'
import { PdfPageText } from '@/components/pdf/PdfPageText'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useElementSize } from '@/lib/look/useElementSize'
import { isContractFieldType } from '../document/fields'
import { FieldOutline } from './FieldOutline'
import { PageEntries } from './PageEntries'
import { PageField, type PageFieldProps } from './PageField'
import { useIsNearView, usePagePicture } from './usePagePicture'
import type { PageRegistry } from './usePageRegistry'
import { pointOn } from './viewPosition'

/**
 * `lazy` needs a module with a default export, so the named one is wrapped. The code is first
 * requested when a page that takes marks comes near the view.
 */
const ContractMarksLayer = lazy(async () => ({
  default: (await import('./marks/ContractMarksLayer')).ContractMarksLayer,
}))

/** The kind of drag data that carries a field's type from the palette to a page. */
export const FIELD_DRAG_TYPE = 'application/x-contract-field'
/**
 * The widest a sheet gets at zoom 1. The section also takes `zoom` times the column's width: at
 * zoom 1.5, a 600 px column gives 900 px, below the cap of 1275.
 */
const PAGE_WIDTH_PX = 850

/** What the viewer hands to every page. */
export interface PageContentProps extends Omit<PageFieldProps, 'field'> {
  /**
   * In the viewer's props these are the fields of the whole contract; the viewer narrows them to
   * one page before handing them on.
   */
  fields?: readonly ContractViewField[]
  /** Shows the room's marks and laser, where a `ContractShareMarksContext` provides them. */
  annotatable?: boolean
  /** The type that a click places, for `activeRoleId`. */
  activeType?: ContractFieldType | null
  activeRoleId?: string | null
  /**
   * `page` counts from zero, and the point is passed on as `pointOn` gives it, without clamping.
   */
  onPlace?: (type: ContractFieldType, page: number, x: number, y: number) => void
  /** With a translated sentence. */
  onError?: (message: string) => void
  onPagePainted?: (index: number) => void
}

interface ContractPageCanvasProps extends PageContentProps, Pick<PageRegistry, 'registerPage'> {
  pdf: PDFDocumentProxy | null
  geometry: ContractPageSize
  /**
   * Counts from zero, while labels and `PdfPageText` get one more.
   */
  index: number
  scrollRoot: Element | null
  zoom?: number
}

/** One page with its fields. It holds pixels only while it is near the view. */
export function ContractPageCanvas(props: ContractPageCanvasProps) {
  const { geometry, index, registerPage, editable, activeType, zoom = 1 } = props
  const t = useTranslation()
  // Both elements are state, so that the hooks below run again once the elements are mounted.
  const [section, setSection] = useState<HTMLElement | null>(null)
  const [canvas, setCanvas] = useState<HTMLCanvasElement | null>(null)
  const [{ width }, sheetRef] = useElementSize()
  // Pixels on the screen for each unit of the page's own width: a sheet 750 px wide for a page of
  // 600 gives 1.25. The style sheet receives it as `--point`.
  const scale = width / geometry.width
  // No section is handed over until the scroll root exists, so nearness is not judged without the
  // root.
  const isNear = useIsNearView(props.scrollRoot && section, props.scrollRoot)
  // Passing null for the document when the page is far away is what lets its pixels go.
  const isPainted = usePagePicture({
    canvas,
    pdf: isNear ? props.pdf : null,
    index,
    scale,
    onPainted: () => props.onPagePainted?.(index),
    onFailure: () => props.onError?.(t('This PDF page could not be displayed.')),
  })
  // The cleanup takes the element out of the registry, so that nothing scrolls to a page that has
  // been removed or has changed its index.
  useEffect(() => {
    registerPage(index, section)
    return () => registerPage(index, null)
  }, [registerPage, index, section])

  // `type` is unknown because drag data can be any string, and is empty for a foreign drag. A
  // click counts only on the bare canvas, so clicking a field does not place another on top; a
  // drop has no such condition. The point is measured on `currentTarget`, the sheet, whichever
  // child was hit. Drops arrive here because the viewer cancels `dragover`.
  const place = (type: unknown, event: MouseEvent) => {
    if (!editable || !isPainted || !props.activeRoleId || !isContractFieldType(type)) return
    const { x, y } = pointOn(event.currentTarget, event)
    props.onPlace?.(type, index, x, y)
  }
  const activeRole = props.recipients?.find(({ roleId }) => roleId === props.activeRoleId)
  const number = { value: index + 1 }
  return (
    <section
      ref={setSection}
      aria-label={t('PDF page {value}', number)}
      // With this height, a short last page can also be scrolled to the top of the view.
      className="mx-auto last:min-h-full"
      style={{ width: `${zoom * 100}%`, maxWidth: PAGE_WIDTH_PX * zoom }}
    >
      <p className="pt-4 pb-2 text-xs text-muted-foreground tabular-nums low:h-2 low:overflow-hidden low:py-0 low:text-transparent">
        {t('Page {value}', number)}
      </p>
      <div
        ref={sheetRef}
        role="presentation"
        data-painted={isPainted || undefined}
        className={cn('hv-contract-sheet', editable && activeType && 'cursor-crosshair')}
        style={{ aspectRatio: geometry.width / geometry.height, '--point': `${scale}px` } as CSSProperties}
        onClick={(event) => event.target === canvas && place(activeType, event)}
        onDrop={(event) => place(event.dataTransfer.getData(FIELD_DRAG_TYPE), event)}
      >
        <canvas
          ref={setCanvas}
          width={0}
          height={0}
          role="img"
          aria-label={t('Contract document, page {value}', number)}
          className="absolute inset-0 size-full"
        />
        <PdfPageText pdf={props.pdf} page={index + 1} />
        {!isPainted && (
          <p className="hv-contract-unpainted">{isNear ? t('Rendering page…') : t('Page preview')}</p>
        )}
        {props.fields?.map((field) => (
          <PageField {...props} key={field.id} field={field} />
        ))}
        {editable && activeType && isPainted && canvas && (
          <FieldOutline canvas={canvas} geometry={geometry} type={activeType} color={activeRole?.color} />
        )}
        {props.annotatable && isNear && (
          <Suspense>
            <ContractMarksLayer index={index} />
          </Suspense>
        )}
      </div>
      <PageEntries fields={props.fields} signatures={props.signatures} />
    </section>
  )
}
