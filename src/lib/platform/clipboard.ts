import { copyWithHiddenTextArea } from '@/lib/platform/copyWithHiddenTextArea'
import { getDesktopBridge } from '@/lib/platform/desktopBridge'

/** The page's own clipboard; browsers offer none on pages without https. */
const getClipboard = (): Clipboard | undefined => navigator.clipboard

/** Copies without a permission: by a hidden text field, else through the desktop shell. */
async function fallbackCopyText(text: string): Promise<boolean> {
  if (copyWithHiddenTextArea(text)) return true
  return (
    (await getDesktopBridge()
      ?.writeClipboardText?.(text)
      .catch(() => false)) ?? false
  )
}

/** Copies by the page's own clipboard, else without it; rejects when nothing works. */
export async function copyToClipboard(text: string): Promise<void> {
  try {
    const clipboard = getClipboard()
    if (!clipboard) throw new Error('Clipboard is unavailable')
    await clipboard.writeText(text)
  } catch (error) {
    if (!(await fallbackCopyText(text))) throw error
  }
}

/**
 * Copies a text and returns whether it worked. Screens use this one: it begins with the hidden field,
 * which needs no permission and works inside dialogs.
 */
export async function copyTextWithFallback(text: string): Promise<boolean> {
  if (!text) return false
  if (copyWithHiddenTextArea(text)) return true
  return copyToClipboard(text).then(
    () => true,
    () => false,
  )
}

let isFallbackInstalled = false

/** In the desktop shell lets every write to the clipboard fall back on the shell, also writes of libraries. */
export function installDesktopClipboardFallback(): void {
  const clipboard = getClipboard()
  if (isFallbackInstalled || !clipboard || !getDesktopBridge()?.writeClipboardText) return
  isFallbackInstalled = true
  const write = clipboard.writeText.bind(clipboard)
  const writeText = (text: string) =>
    write(text).catch(async (error: unknown) => {
      if (!(await fallbackCopyText(text))) throw error
    })
  try {
    Object.defineProperty(clipboard, 'writeText', { configurable: true, value: writeText })
  } catch {
    // Some engines lock the clipboard object; copying then works as it does without the shell.
  }
}
