/** Runs in the page: what makes it scroll sideways, what is cut off, and what sticks out. */
export function inspectLayout(): string[] {
  // Sets, so that the same message from several alike elements is told once. The two are separate
  // so that sideways scrolling comes first in the result and survives the limit at the end.
  const sideways = new Set<string>()
  const problems = new Set<string>()
  const describe = (element: Element) => {
    const name = (element.getAttribute('aria-label') ?? element.textContent ?? '').trim().replace(/\s+/g, ' ')
    const classes = [...element.classList].slice(0, 4).join('.')
    return `<${element.tagName.toLowerCase()}${classes && `.${classes}`}> "${name.slice(0, 60)}"`
  }
  const clips = (style: CSSStyleDeclaration) => ['hidden', 'clip'].includes(style.overflowX)
  const screenWidth = document.documentElement.clientWidth

  /** The first frame around an element that scrolls or cuts it; null when the page itself must. */
  function frameOf(element: Element): { box: DOMRect; scrolls: boolean } | null {
    for (let frame = element.parentElement; frame && frame !== document.body; frame = frame.parentElement) {
      const style = getComputedStyle(frame)
      // Tested before the fixed position, since a fixed frame can itself cut or scroll what it
      // holds. Past a fixed frame, outer ones no longer matter, and the screen's edge counts.
      if (style.overflowX !== 'visible') return { box: frame.getBoundingClientRect(), scrolls: !clips(style) }
      if (style.position === 'fixed') return null
    }
    return null
  }

  const root = document.scrollingElement ?? document.documentElement
  const pageExcess = root.scrollWidth - root.clientWidth
  // One pixel is tolerated here and below, because these sizes are rounded to whole numbers.
  if (pageExcess > 1) sideways.add(`The page scrolls sideways by ${pageExcess} px`)

  for (const element of document.body.querySelectorAll('*')) {
    if (!element.checkVisibility({ visibilityProperty: true, opacityProperty: true })) continue
    if (element.closest('[aria-hidden=true], svg, canvas, .sr-only')) continue
    const style = getComputedStyle(element)
    const box = element.getBoundingClientRect()
    if (box.width < 2 || box.height < 2) continue

    // A table may scroll sideways in a frame of its own; whatever scrolls down may not.
    const scrollsDown =
      ['auto', 'scroll'].includes(style.overflowY) &&
      (element.matches('main') || element.scrollHeight > element.clientHeight + 1)
    const excess = element.scrollWidth - element.clientWidth
    if (scrollsDown && element !== root && excess > 1)
      sideways.add(`Scrolls sideways by ${excess} px: ${describe(element)}`)

    // Node type 3 is text. Only an element's own words count, so wrappers around it don't repeat
    // the finding.
    const hasWords = [...element.childNodes].some((node) => node.nodeType === 3 && node.textContent?.trim())
    if (!hasWords) continue
    const isLabel = element.closest('button, a, [role=tab], h1, h2, h3, th, label, legend, dt') !== null
    // An ellipsis is accepted in running text, but not in labels and headings, which must be
    // readable in full.
    if (clips(style) && excess > 1 && (isLabel || style.textOverflow !== 'ellipsis'))
      problems.add(`Cut off: ${describe(element)}`)
    const frame = frameOf(element)
    const edge = frame?.box.right ?? screenWidth
    // With a screen of 390 px and a cutting frame that ends at 400, the edge is 390: a box from
    // 300 to 410 sticks out by 20 px. A box that starts beyond the edge is not reported, nor is
    // one in a frame that scrolls.
    if (
      !frame?.scrolls &&
      box.left < Math.min(edge, screenWidth) - 2 &&
      box.right > Math.min(edge, screenWidth) + 2
    )
      problems.add(
        `Sticks out by ${Math.round(box.right - Math.min(edge, screenWidth))} px: ${describe(element)}`,
      )
  }
  return [...sideways, ...problems].slice(0, 12)
}
