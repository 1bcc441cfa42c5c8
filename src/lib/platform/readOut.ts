/** How long a sentence stays, for screen readers that come back to read it. */
const STAYS_MS = 3_000

/** Screen readers only notice changes in a live region that was there before. */
function addRegion(): HTMLElement {
  const region = document.createElement('div')
  region.setAttribute('aria-live', 'polite')
  region.className = 'sr-only'
  document.body.append(region)
  return region
}

const region = typeof document === 'undefined' ? null : addRegion()

/**
 * Lets screen readers read a sentence about something that everybody else sees happen. One that has just been
 * read is left out.
 */
export function readOut(sentence: string): void {
  if (Array.from(region?.children ?? []).some(({ textContent }) => textContent === sentence)) return
  const line = document.createElement('p')
  line.textContent = sentence
  region?.append(line)
  setTimeout(() => line.remove(), STAYS_MS)
}

/** Screen readers need a moment to know a new region. */
const KNOWN_AFTER_MS = 100

/**
 * The `ref` of a status that appears together with its words. These are shown a moment later, because only a
 * change is read.
 */
export function readOutWhenShown(status: HTMLElement | null): void {
  const parts = Array.from(status?.children ?? []).filter((part) => part instanceof HTMLElement)
  for (const { style } of parts) style.visibility = 'hidden'
  setTimeout(() => {
    for (const { style } of parts) style.visibility = ''
  }, KNOWN_AFTER_MS)
}
