import { text as sentence } from '@/lib/language/translate'
import { copyWithHiddenTextArea } from '@/lib/platform/copyWithHiddenTextArea'
import { getDesktopBridge } from '@/lib/platform/desktopBridge'

type WriteText = (text: string) => Promise<void>

type Copyable = string | number | null | undefined

const textOf = (value: Copyable): string => (value === undefined || value === null ? '' : String(value))

/** The page's own way to write to the clipboard; browsers offer none on pages without https. */
function getClipboardWriter(): WriteText | null {
  const clipboard =
    typeof navigator === 'undefined' ? undefined : (navigator.clipboard as Clipboard | undefined)
  return typeof clipboard?.writeText === 'function' ? (text) => clipboard.writeText(text) : null
}

/** Copies where the page's own clipboard refuses: through the desktop shell, else by a hidden text field. */
async function fallbackCopyText(text: string): Promise<boolean> {
  try {
    if (await getDesktopBridge()?.writeClipboardText?.(text)) return true
  } catch {
    // A shell that does not answer is no reason to give up.
  }
  return copyWithHiddenTextArea(text)
}

async function writeWithFallback(write: WriteText, text: string): Promise<void> {
  try {
    await write(text)
  } catch (error) {
    if (!(await fallbackCopyText(text))) throw error
  }
}

/** Copies a text and resolves to true; rejects when it could not be copied. */
export async function copyToClipboard(value: Copyable): Promise<true> {
  const text = textOf(value)
  const write = getClipboardWriter()
  if (write) await writeWithFallback(write, text)
  else if (!(await fallbackCopyText(text))) throw new Error(sentence('Clipboard is unavailable'))
  return true
}

/**
 * Copies a text and returns whether it worked. It tries the hidden field first, which needs no
 * permission and works inside dialogs.
 */
export async function copyTextWithFallback(text: string): Promise<boolean> {
  if (!text) return false
  if (copyWithHiddenTextArea(text)) return true
  return copyToClipboard(text).catch(() => false)
}

let isFallbackInstalled = false

/** In the desktop shell lets every write to the clipboard fall back on the shell, also writes of libraries. */
export function installDesktopClipboardFallback(): void {
  const write = getClipboardWriter()
  if (isFallbackInstalled || !write || !getDesktopBridge()?.writeClipboardText) return
  isFallbackInstalled = true
  const original = navigator.clipboard.writeText.bind(navigator.clipboard)
  try {
    Object.defineProperty(navigator.clipboard, 'writeText', {
      configurable: true,
      value: (value: Copyable) => writeWithFallback(original, textOf(value)),
    })
  } catch {
    // Some engines lock the clipboard object; copying then works as it does without the shell.
  }
}
