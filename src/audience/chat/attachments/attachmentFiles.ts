/*
 * Decides whether a picked file may go into the chat, copies it into memory and writes its size
 * for display. The copy is a new File built from the bytes read, so later steps no longer depend
 * on the one on disk. Refusals and read errors come out as translated sentences that can be shown
 * as they are.
 */
import { CHAT_FILE_LIMIT_BYTES, CHAT_FILE_LIMIT_MB, chatFileTypeOf } from '@protocol/room/chatFiles'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'

const READ_LIMIT_MS = 30_000

/** Why the chat does not take a file, in words for whoever picked it; null when it does. */
export function refusalOfFile({ name, size }: File): string | null {
  // The type is judged by the name alone, before the size, so a file that fails both tests is told
  // about its type. A file of exactly the limit is accepted.
  if (!chatFileTypeOf(name)) {
    const types = translate('JPG, PNG, GIF, WebP, PDF, Word, Excel, PowerPoint, text and CSV files')
    return translate('Chat uploads support {types} only.', { types })
  }
  return size > CHAT_FILE_LIMIT_BYTES
    ? translate('Chat attachments must be {size}MB or smaller.', { size: CHAT_FILE_LIMIT_MB })
    : null
}

/** The whole file in memory. Rejects with a sentence for the person. */
export function readAttachmentCopy(file: File): Promise<File> {
  const { name, lastModified } = file
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    // Aborting fires loadend but not load, so the promise is settled by the reject below.
    const timer = setTimeout(() => {
      reader.abort()
      logger.error('Timed out reading chat attachment')
      reject(
        new Error(
          translate(
            'That file is taking too long to open. Save a copy on your computer and attach it again. Your message is still here.',
          ),
        ),
      )
    }, READ_LIMIT_MS)
    // The loadend event follows success, error and abort alike, so the timer is cleared whichever
    // way the read ends.
    reader.addEventListener('loadend', () => clearTimeout(timer))
    reader.addEventListener('load', () =>
      resolve(
        new File([reader.result ?? ''], name, { lastModified, type: chatFileTypeOf(name) ?? file.type }),
      ),
    )
    reader.addEventListener('error', () => {
      logger.error('Failed to read chat attachment:', reader.error)
      reject(
        new Error(
          translate("That file couldn't be opened. Save it somewhere on your computer and attach it again."),
        ),
      )
    })
    reader.readAsArrayBuffer(file)
  })
}

/** "12 KB", "1.4 MB"; empty when the size is not known. */
export function fileSizeLabel(bytes: number | null | undefined): string {
  // Zero and negative sizes count as unknown too.
  if (!bytes || bytes < 0) return ''
  // Rounding up keeps a one-byte file from reading "0 KB". 1,500,000 bytes become 1465 KB and then
  // "1.4 MB"; 1,048,000 bytes round up to 1024 KB and so read "1 MB".
  const kilobytes = Math.ceil(bytes / 1024)
  if (kilobytes < 1024) return `${kilobytes} KB`
  return `${(kilobytes / 1024).toLocaleString(getIntlLocale(), { maximumFractionDigits: 1 })} MB`
}
