/** Calls back whenever something may have moved one of the elements, or scrolled inside it. */
export function watchLayout(elements: HTMLElement[], onChange: () => void): () => void {
  const view = elements[0]?.ownerDocument.defaultView
  const resizes = new ResizeObserver(onChange)
  for (const element of elements) resizes.observe(element)
  view?.addEventListener('scroll', onChange, { capture: true, passive: true })
  view?.addEventListener('resize', onChange)
  view?.visualViewport?.addEventListener('resize', onChange)
  return () => {
    resizes.disconnect()
    view?.removeEventListener('scroll', onChange, { capture: true })
    view?.removeEventListener('resize', onChange)
    view?.visualViewport?.removeEventListener('resize', onChange)
  }
}
