/** Where the build keeps the PDF engine's own files; the version keeps caches apart. */
export function pdfEngineFilesPath(engineVersion: string): string {
  return `/assets/pdf-${engineVersion}/`
}
