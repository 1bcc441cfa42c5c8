import { isPhoneShellHost } from '../platform/hostKind'
import { saveTextFile } from '../platform/saveFiles'

/** Without it spreadsheets read the file in the computer's old code page. */
const BYTE_ORDER_MARK = '\uFEFF'
const DOWNLOAD_START_MS = 10_000

/** Hands a CSV text to the person as a file. */
export async function saveCsv(csv: string, fileName: string): Promise<void> {
  const content = BYTE_ORDER_MARK + csv
  if (isPhoneShellHost()) {
    await saveTextFile(content, fileName)
    return
  }
  const href = URL.createObjectURL(new Blob([content], { type: 'text/csv' }))
  Object.assign(document.createElement('a'), { href, download: fileName }).click()
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_START_MS)
}
