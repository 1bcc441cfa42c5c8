import { preloadablePage } from '@/lib/lazy/lazyPage'
import { importSpare } from '@/lib/lazy/loadFailure'
import { preloadPdfEngine } from '@/lib/pdf/loadPdfDocument'

const { Page, preload } = preloadablePage(() => import('./CopyScreen'))

/** The document with its dialog: the steps before it need none of that code. */
export const CopyScreen = Page

/** Fetches all that shows a document, ahead of its bytes. */
export function preloadDocument(): void {
  importSpare(preload).catch(() => {})
  preloadPdfEngine()
}
