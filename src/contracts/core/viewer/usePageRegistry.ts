import { useState } from 'react'
import type { PageNodes } from './viewPosition'

/** What the owner of a viewer holds, so that it can find pages and knows which one is current. */
export interface PageRegistry {
  pageNodes: PageNodes
  registerPage: (index: number, section: HTMLElement | null) => void
  currentPage: number
  setCurrentPage: (index: number) => void
}

/** The page registry of one viewer: `<ContractDocumentViewer {...registry} />`. */
export function usePageRegistry(firstPage = 0): PageRegistry {
  const [currentPage, setCurrentPage] = useState(firstPage)
  const [nodes] = useState(() => {
    const pageNodes: PageNodes = new Map()
    const registerPage: PageRegistry['registerPage'] = (index, section) => {
      if (section) pageNodes.set(index, section)
      else pageNodes.delete(index)
    }
    return { pageNodes, registerPage }
  })
  return { ...nodes, currentPage, setCurrentPage }
}
