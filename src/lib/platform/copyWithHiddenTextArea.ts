const DIALOG_LIKE = '[role="dialog"], [role="menu"], [role="listbox"], dialog[open]'

type TextControl = HTMLInputElement | HTMLTextAreaElement

const isTextControl = (element: Element | null): element is TextControl =>
  element instanceof HTMLTextAreaElement || element instanceof HTMLInputElement

/** Notes focus and selection, and returns the function that restores them. */
function rememberSelection(page: Document): () => void {
  const focused = page.activeElement
  const control = isTextControl(focused) ? focused : null
  const { selectionStart = null, selectionEnd = null, selectionDirection = null } = control ?? {}
  const selection = page.getSelection()
  const ranges = Array.from({ length: selection?.rangeCount ?? 0 }, (_, index) =>
    selection?.getRangeAt(index),
  )
  return () => {
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
    if (selectionStart !== null) {
      control?.setSelectionRange(selectionStart, selectionEnd, selectionDirection ?? undefined)
    }
    selection?.removeAllRanges()
    for (const range of ranges) if (range) selection?.addRange(range)
  }
}

function createHiddenField(page: Document, text: string): HTMLTextAreaElement {
  const field = page.createElement('textarea')
  field.value = text
  field.readOnly = true
  field.setAttribute('aria-hidden', 'true')
  Object.assign(field.style, { position: 'fixed', top: '0', left: '-9999px', opacity: '0' })
  return field
}

const ignoreFailure = (step: () => void): void => {
  try {
    step()
  } catch {
    // Focus and selection are a courtesy; the answer is whether the text was copied.
  }
}

/**
 * Copies by selecting a hidden field: the way that works without clipboard rights. Returns whether
 * it copied.
 */
export function copyWithHiddenTextArea(
  text: string,
  page: Document | undefined = typeof document === 'undefined' ? undefined : document,
): boolean {
  if (!page?.body) return false
  const restoreSelection = rememberSelection(page)
  let field: HTMLTextAreaElement | undefined
  try {
    field = createHiddenField(page, text)
    // An open dialog takes the focus back from everything outside of it.
    const host = page.activeElement?.closest(DIALOG_LIKE) ?? page.body
    host.append(field)
    field.focus({ preventScroll: true })
    field.select()
    field.setSelectionRange(0, text.length)
    return page.execCommand('copy')
  } catch {
    return false
  } finally {
    field?.remove()
    ignoreFailure(restoreSelection)
  }
}
