/** Brings a style sheet from another site; the page shows itself without waiting for it. */
export function addStyleSheet(address: string): void {
  const link = document.createElement('link')
  link.rel = 'stylesheet'
  link.href = address
  document.head.append(link)
}
