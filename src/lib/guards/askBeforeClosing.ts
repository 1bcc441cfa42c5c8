/**
 * Runs work of several requests, which would stop half way with the page: meanwhile, the browser
 * asks before it closes the page.
 */
export async function askBeforeClosing<Result>(work: () => Promise<Result>): Promise<Result> {
  const ask = (event: Event) => event.preventDefault()
  window.addEventListener('beforeunload', ask)
  try {
    return await work()
  } finally {
    window.removeEventListener('beforeunload', ask)
  }
}
