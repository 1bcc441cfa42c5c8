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

/** Copies a text and returns whether it worked. */
export async function copyTextWithFallback(text: string): Promise<boolean> {
  if (!text) return false
  if (await fallbackCopyText(text)) return true
  const writing = getClipboard()
    ?.writeText(text)
    .then(
      () => true,
      () => false,
    )
  return (await writing) ?? false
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
