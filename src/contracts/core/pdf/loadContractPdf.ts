import { loadPdfDocument, type PdfLoading } from '@/lib/pdf/loadPdfDocument'

/** The one way in which contract screens open a PDF. The bytes stay the caller's. */
export const loadContractPdf = (bytes: Uint8Array): PdfLoading =>
  loadPdfDocument({ data: bytes, isEvalSupported: false })
