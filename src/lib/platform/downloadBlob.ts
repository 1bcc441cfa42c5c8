/** How long the browser may take to start reading the file. */
const DOWNLOAD_START_MS = 1000

/** Has the browser download a file that the page made. */
export function downloadBlob(content: Blob, fileName: string): void {
  const href = URL.createObjectURL(content)
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_START_MS)
  const link = document.body.appendChild(
    Object.assign(document.createElement('a'), { href, download: fileName }),
  )
  link.click()
  link.remove()
}
