import { useEffect } from 'react'
import { type PageNodes, readView, scrollToPosition, type ViewPosition } from './viewPosition'

/** Keeps the same line of the document at the top while its pages change their size, by a zoom or with the window. */
export function useKeptPlace(area: Element | null, pageNodes: PageNodes, isOpen: boolean) {
  useEffect(() => {
    const page = area?.querySelector('section')
    if (!area || !page || !isOpen) return undefined
    let width = page.clientWidth
    let place: ViewPosition | undefined
    // A scroll that the new size itself causes is not the reader's.
    const remember = () => {
      if (page.clientWidth === width) place = readView(area, pageNodes).position
    }
    const watcher = new ResizeObserver(() => {
      if (page.clientWidth === width) return
      width = page.clientWidth
      if (place) scrollToPosition(area, pageNodes, place, 'jump')
    })
    remember()
    watcher.observe(page)
    area.addEventListener('scroll', remember, { passive: true })
    return () => {
      watcher.disconnect()
      area.removeEventListener('scroll', remember)
    }
  }, [area, pageNodes, isOpen])
}
