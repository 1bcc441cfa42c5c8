import type { Page, Response } from '@playwright/test'

const POLL_MS = 50
const SETTLE_MS = 8_000
/** A part that is loaded by a click may stay hidden for 300 ms after loading, without any sign. */
const PRESS_SHOWS_MS = 400

/** Runs in the page: whether it has drawn what it was opened for, and no loader is left. */
async function isDrawn(): Promise<boolean> {
  // On a busy machine a page may not even have begun to draw what it was told to.
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 100 }))
  const isVisible = (element: Element) =>
    element.checkVisibility({ visibilityProperty: true, opacityProperty: true })
  return (
    document.readyState === 'complete' &&
    document.fonts.status === 'loaded' &&
    document.body.innerText.trim() !== '' &&
    ![...document.querySelectorAll('.sl, [data-skeleton], [class*=animate-spin]')].some(isVisible)
  )
}

async function describeFailure(response: Response): Promise<string | null> {
  const status = response.status()
  if (status < 400) return null
  const body = await response.text().catch(() => '')
  const isFault = status === 404 || status >= 500 || body.includes('not_available')
  const { pathname } = new URL(response.url())
  return isFault
    ? `${response.request().method()} ${pathname} answered ${status} ${body.slice(0, 120)}`
    : null
}

/** Watches a page's requests and errors, and tells when it has finished loading. */
export function watchPage(page: Page) {
  const open = new Set<object>()
  let checks: Promise<string | null>[] = []
  let errors: string[] = []
  /** All answers of the API. Words in them come from people, not from the interface. */
  const answers = new Set<string>()

  page.on('request', (request) => {
    if (['fetch', 'xhr', 'script', 'stylesheet', 'document'].includes(request.resourceType()))
      open.add(request)
  })
  page.on('requestfailed', (request) => open.delete(request))
  page.on('requestfinished', (request) => open.delete(request))
  page.on('response', (response) => {
    checks.push(describeFailure(response))
    if (response.url().includes('/api/') && response.headers()['content-type']?.includes('json'))
      void response.text().then(
        (body) => answers.add(body),
        () => {},
      )
  })
  page.on('console', (line) => {
    // The browser's own message about a refused request is ignored, because `describeFailure` has a
    // better one.
    if (line.type() === 'error' && !line.text().startsWith('Failed to load resource'))
      errors.push(line.text())
  })
  page.on('pageerror', (error) => errors.push(error.message))

  return {
    answers,

    /** Waits until nothing is loading. A page that never finishes is accepted as it is. */
    async settles({ afterPress = false } = {}) {
      const end = Date.now() + SETTLE_MS
      const enough = afterPress ? PRESS_SHOWS_MS / POLL_MS : 3
      for (let calm = 0; calm < enough && Date.now() < end;) {
        const isCalm = open.size === 0 && (await page.evaluate(isDrawn).catch(() => false))
        calm = isCalm ? calm + 1 : 0
        await new Promise((resolve) => setTimeout(resolve, POLL_MS))
      }
      // Some requests never report their end. They are waited for only once, not on each later
      // screen.
      if (Date.now() >= end) open.clear()
    },

    /** What went wrong since the last call. */
    async takeFaults(refused?: RegExp): Promise<string[]> {
      const failures = (await Promise.all(checks)).filter((failure) => failure !== null)
      const faults = [...new Set([...failures.filter((failure) => !refused?.test(failure)), ...errors])]
      checks = []
      errors = []
      return faults
    },
  }
}

export type PageWatch = ReturnType<typeof watchPage>
