import type { BrowserContext, Frame, Page, Request as PageRequest, Route } from 'playwright-core'
import { DESKTOP_APP_ORIGIN } from '../../policies/addresses'
import { Preventable } from '../Preventable'
import { STAND_IN_ORIGIN, toShellAddress } from './appAddresses'
import type { ChromiumPage } from './ChromiumPage'

interface RouteServices {
  findPage: (source: Page) => ChromiumPage | undefined
  /** Answers the app's private scheme. */
  serveApp: (request: Request) => Response | Promise<Response>
}

/** Lets the shell decide where its pages may navigate, and serves its private scheme. */
export async function routeRequests(context: BrowserContext, services: RouteServices): Promise<void> {
  await context.route('**/*', async (route) => {
    const request = route.request()
    const frame = frameOf(request)
    if (frame === null) return route.abort('aborted')
    const isDocument = request.isNavigationRequest() && frame.parentFrame() === null
    const page = isDocument ? services.findPage(frame.page()) : undefined
    if (page && !mayNavigate(page, request)) return route.abort('aborted')
    const ownDocument = page?.document
    if (page && ownDocument?.address === request.url()) {
      page.document = null
      return route.fulfill({ body: ownDocument.html, contentType: 'text/html; charset=utf-8' })
    }
    if (request.url().startsWith(`${STAND_IN_ORIGIN}/`)) return answerFromApp(route, services.serveApp)
    const isFromApp = request.headers().origin === STAND_IN_ORIGIN
    return isFromApp ? passForApp(route) : route.continue()
  })
}

/** Null for windows that the browser opens itself. The shell's pages open theirs in another way. */
function frameOf(request: PageRequest): Frame | null {
  try {
    return request.frame()
  } catch {
    return null
  }
}

function mayNavigate(page: ChromiumPage, request: PageRequest): boolean {
  const details = { url: toShellAddress(request.url()), isMainFrame: true, isSameDocument: false }
  const event = new Preventable(details)
  if (!page.isShellLoading) page.emit('will-navigate', event)
  if (!event.defaultPrevented) page.emit('did-start-navigation', details)
  return !event.defaultPrevented
}

async function answerFromApp(route: Route, serveApp: RouteServices['serveApp']): Promise<void> {
  const answer = await serveApp(new Request(toShellAddress(route.request().url())))
  if (answer.type === 'error') return route.abort('failed')
  const body = Buffer.from(await answer.arrayBuffer())
  return route.fulfill({ status: answer.status, headers: Object.fromEntries(answer.headers), body })
}

/** Servers know the app by its own origin, which the browser does not. */
async function passForApp(route: Route): Promise<void> {
  const request = route.request()
  try {
    const answer = await route.fetch({ headers: { ...request.headers(), origin: DESKTOP_APP_ORIGIN } })
    const headers = { ...answer.headers(), 'access-control-allow-origin': STAND_IN_ORIGIN }
    await route.fulfill({ response: answer, headers })
  } catch {
    await route.abort('failed').catch(() => {})
  }
}
