import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { MAIN_PAGE, PAGE_KEYS, segmentsOf } from '@protocol/addressBook'
import { appLogsApi } from '@/lib/api/appLogsApi'
import { getPublicAppOrigin } from '@/lib/links/publicAppUrl'
import { useAuth } from '@/lib/session/AuthProvider'
import { getUserId } from '@/lib/session/user'

const REPEAT_AFTER_MS = 30_000

interface PageViewMemory {
  userId: string
  page: string
  at: number
}

let memory: PageViewMemory = { userId: '', page: '', at: 0 }

/** The registry page behind a path; rooms, recordings and the like have none. */
export function pageKeyOfPath(pathname: string): string | undefined {
  const [first] = segmentsOf(pathname) ?? ['']
  if (first === undefined) return MAIN_PAGE
  return PAGE_KEYS.find((key) => key.toLowerCase() === first.toLowerCase())
}

/** Whether a page view counts: another page, or the same one after a while. */
export function isNewPageView(last: PageViewMemory, page: string, now: number): boolean {
  return page !== last.page || now - last.at >= REPEAT_AFTER_MS
}

/**
 * Tells an embedding page of ours where this page is. Addresses carry tokens of invites and recordings, so no other
 * site may hear them.
 */
export function postAddressToParent(page: Window = window): void {
  if (page.parent === page) return
  const { origin, href, ancestorOrigins } = page.location
  const ownOrigins = [...new Set([origin, getPublicAppOrigin()])].filter(Boolean)
  // Where the browser names the parent, foreign ones are not even tried: each refusal would be an error in its log.
  const parentOrigin = ancestorOrigins?.[0]
  for (const target of ownOrigins) {
    if (parentOrigin && parentOrigin !== target) continue
    page.parent.postMessage({ type: 'app_changed_url', url: href }, target)
  }
}

/** Notes which pages signed-in people open, and keeps an embedding page of ours informed. */
export function AppUsageTracker() {
  const location = useLocation()
  const { isAuthenticated, user } = useAuth()
  const userId = getUserId(user)
  const { pathname } = location

  useEffect(() => postAddressToParent(), [location])
  useEffect(() => {
    // Staff who look at an account must not leave traces in it.
    if (/^\/dashboard\/view-as\//i.test(pathname)) return
    const page = pageKeyOfPath(pathname)
    if (!isAuthenticated || !page || !userId) return
    if (memory.userId !== userId) memory = { userId, page: '', at: 0 }
    if (!isNewPageView(memory, page, Date.now())) return
    memory = { userId, page, at: Date.now() }
    void appLogsApi.logUserInApp(page)
  }, [pathname, isAuthenticated, userId])
  return null
}
