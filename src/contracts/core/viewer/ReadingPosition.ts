import { type PageNodes, readPosition, scrollToPosition, type ViewPosition } from './viewPosition'

const layoutOf = ({ scrollHeight, clientHeight }: Element) => `${scrollHeight} ${clientHeight}`

/**
 * The place in the document that a viewer shows: the leader's, until the reader scrolls. Pages
 * change their size with the window, the zoom and each signature. The view returns to the place, so
 * that people sign the page that is being talked about.
 */
export class ReadingPosition {
  readonly #pageNodes: PageNodes
  #place: ViewPosition | undefined
  #layout = ''
  /** How far the area is scrolled to show the place; absent after the reader's own scrolling. */
  #top: number | undefined

  constructor(pageNodes: PageNodes) {
    this.#pageNodes = pageNodes
  }

  placeOn(area: Element): ViewPosition | undefined {
    return this.#place ?? readPosition(area, this.#pageNodes)
  }

  moveTo(area: Element, place: ViewPosition): void {
    this.#place = place
    scrollToPosition(area, this.#pageNodes, place, 'jump')
    this.#layout = layoutOf(area)
    this.#top = area.scrollTop
  }

  /** Returns the place where the reader has scrolled; nothing when the area was scrolled for them. */
  noteScroll(area: Element): ViewPosition | undefined {
    if (this.noteLayout(area)) return undefined
    if (this.#top !== undefined && Math.abs(area.scrollTop - this.#top) < 1) return undefined
    this.#top = undefined
    this.#place = readPosition(area, this.#pageNodes)
    return this.#place
  }

  /**
   * Stays at the place when the pages or the window have changed their size, and returns whether
   * they have.
   */
  noteLayout(area: Element): boolean {
    const layout = layoutOf(area)
    if (layout === this.#layout) return false
    this.#layout = layout
    const place = this.#place
    const stood = readPosition(area, this.#pageNodes)
    if (place && (stood?.page !== place.page || Math.abs(stood.offset - place.offset) > 0.001))
      this.moveTo(area, place)
    return true
  }
}
