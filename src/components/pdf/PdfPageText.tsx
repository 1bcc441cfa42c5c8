import type { PDFDocumentProxy } from 'pdfjs-dist'
import { useEffect, useState } from 'react'
import { wait } from '@/lib/async/wait'

/** The pictures of the pages in view come first. */
const PICTURES_FIRST_MS = 500

async function readLines(pdf: PDFDocumentProxy, page: number): Promise<string[]> {
  const { items } = await (await pdf.getPage(page)).getTextContent()
  const words = items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : ''))
  return words
    .join('')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
}

/** The words of a page for screen readers, which can't read its picture. `page` counts from 1. */
export function PdfPageText({ pdf, page }: { pdf: PDFDocumentProxy | null; page: number }) {
  const [read, setRead] = useState<{ pdf: PDFDocumentProxy; page: number; lines: string[] }>()
  useEffect(() => {
    const shown = new AbortController()
    const show = async () => {
      if (!pdf || !(await wait(PICTURES_FIRST_MS, shown.signal))) return
      const lines = await readLines(pdf, page)
      if (!shown.signal.aborted) setRead({ pdf, page, lines })
    }
    // A page that can't be read can't be drawn either, and the viewer says so.
    show().catch(() => {})
    return () => shown.abort()
  }, [pdf, page])
  if (!read || read.pdf !== pdf || read.page !== page) return null
  return (
    <div className="sr-only">
      {read.lines.map((line, index) => (
        // Lines never change places.
        <p key={index}>{line}</p>
      ))}
    </div>
  )
}
