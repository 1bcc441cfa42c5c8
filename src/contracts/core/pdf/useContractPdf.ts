/*
 * Opens a PDF when its bytes arrive and destroys it when other bytes come or the component
 * unmounts.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { useEffect, useEffectEvent, useState } from 'react'
import { loadContractPdf } from './loadContractPdf'

/** Keeps the bytes of a PDF open for drawing. Without a `pdf` it is still opening, unless it `hasFailed`. */
export function useContractPdf(bytes: Uint8Array | null | undefined, onFailure?: () => void) {
  const [opened, setOpened] = useState<{ bytes: Uint8Array; pdf: PDFDocumentProxy | null }>()
  const tellFailure = useEffectEvent(() => onFailure?.())
  useEffect(() => {
    if (!bytes) return undefined
    let isWanted = true
    const loading = loadContractPdf(bytes)
    const settle = (pdf: PDFDocumentProxy | null) => {
      // Loading may settle after the cleanup; without this check a destroyed document would become
      // state.
      if (!isWanted) return
      setOpened({ bytes, pdf })
      if (!pdf) tellFailure()
    }
    loading.promise.then(settle, () => settle(null))
    return () => {
      isWanted = false
      setOpened(undefined)
      void loading.destroy()
    }
  }, [bytes])
  // In the first render with new bytes the state still belongs to the old ones, so comparing them
  // hides that document.
  const current = opened?.bytes === bytes ? opened : undefined
  return { pdf: current?.pdf ?? null, hasFailed: current?.pdf === null }
}
