/** The element that has the focus while a dialog opens, so that closing the dialog can give it back. */
export function lastFocusedElement(): HTMLElement | null {
  const element = typeof document === 'undefined' ? null : document.activeElement
  return element instanceof HTMLElement && element !== document.body ? element : null
}
