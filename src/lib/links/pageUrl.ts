/** Address of a page by its key in the page registry; a query behind the key is kept. */
export function createPageUrl(pageKey: string): string {
  return `/${pageKey}`
}
