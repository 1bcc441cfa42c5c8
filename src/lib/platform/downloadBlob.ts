import { recordOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { importSpare } from '@/lib/lazy/loadFailure'
import { toast } from '@/lib/toasts/toast'
import { isNativeApp } from './device'

/** How long the browser may take to start reading the file. */
const DOWNLOAD_START_MS = 1000

async function saveInPhone(content: Blob, fileName: string): Promise<void> {
  try {
    const { saveMadeFile } = await importSpare(() => import('./saveFiles'))
    await saveMadeFile(content, fileName)
  } catch (error) {
    const needsUpdate = recordOf(error).code === 'NATIVE_SAVE_UPDATE_REQUIRED'
    toast.error(
      needsUpdate
        ? translate('Update the app to save this file.')
        : translate('Download not completed. Please try again.'),
    )
  }
}

/** Hands a file that the page made to the person: a browser downloads it, the phone app saves it. */
export function downloadBlob(content: Blob, fileName: string): void {
  if (isNativeApp()) {
    void saveInPhone(content, fileName)
    return
  }
  const href = URL.createObjectURL(content)
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_START_MS)
  const link = document.body.appendChild(
    Object.assign(document.createElement('a'), { href, download: fileName }),
  )
  link.click()
  link.remove()
}

/** The same for a text. */
export const downloadText = (content: string, fileName: string, type = 'text/plain'): void =>
  downloadBlob(new Blob([content], { type: `${type};charset=utf-8` }), fileName)
