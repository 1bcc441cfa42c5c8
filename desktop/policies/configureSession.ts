import type { DownloadItem } from 'electron'
import type { ShellModes } from '../readModes'
import type { Page, Runtime, ShellSession } from '../runtime/Runtime'
import type { ScreenShares } from '../screen-share/createScreenShares'
import { getOrigin, type AppAddresses } from './addresses'
import { sanitizeDownloadFilename, uniqueDownloadPath } from './downloadNames'

/** The permissions of the app's own pages. All others are refused, and other origins get none. */
const MEDIA_PERMISSIONS = ['media', 'camera', 'microphone', 'display-capture']
const ORIGIN_PERMISSIONS = [
  'clipboard-sanitized-write',
  'display-capture',
  'fullscreen',
  'media',
  // A meeting without a playing picture keeps the screen on by this alone.
  'screen-wake-lock',
]
/** Pages of the app scheme that talk to an API on this machine are asked for these. */
const LOOPBACK_PERMISSIONS = ['local-network-access', 'loopback-network']

interface SessionServices {
  runtime: Runtime
  modes: ShellModes
  addresses: AppAddresses
  screenShares: ScreenShares
  isStudioPage: (pageId: number) => boolean
  hasLoopbackApi: boolean
}

/** Sets, once, what all app pages may do: permissions, screen capture and downloads. */
export function configureSession(services: SessionServices): void {
  const session = services.runtime.session()
  guardPermissions(session, services)
  guardScreenCapture(session, services)
  saveDownloads(session, services.runtime)
  if (services.modes.shouldLogDiagnostics) logFailedRequests(session, services.isStudioPage)
}

function guardPermissions(
  session: ShellSession,
  { addresses, modes, hasLoopbackApi }: SessionServices,
): void {
  const extra = hasLoopbackApi ? LOOPBACK_PERMISSIONS : []
  const checked = new Set([...ORIGIN_PERMISSIONS, ...extra])
  const requested = new Set([...MEDIA_PERMISSIONS, ...ORIGIN_PERMISSIONS, ...extra])
  const log = (kind: string, permission: string, origin: string) => {
    if (!modes.shouldLogDiagnostics || !permission.startsWith('clipboard')) return
    const facts = `permission=${permission} origin=${origin || '(empty)'} appOrigin=${addresses.getAppOrigin()}`
    console.info(`[desktop:permission-${kind}] ${facts}`)
  }
  session.setPermissionCheckHandler((page, permission, requestingOrigin, details) => {
    const pageUrl = details.isMainFrame ? details.embeddingOrigin || page?.getURL() : ''
    const origin = requestingOrigin || details.securityOrigin || details.requestingUrl || pageUrl || ''
    log('check', permission, origin)
    return addresses.isAllowedRequestOrigin(origin) && checked.has(permission)
  })
  session.setPermissionRequestHandler((page, permission, answer, details) => {
    const securityOrigin = 'securityOrigin' in details ? details.securityOrigin : ''
    // A frame whose address has no origin (`data:`, `about:srcdoc`) must not borrow that of the page around it.
    const pageUrl = details.isMainFrame ? page.getURL() : ''
    const origin = getOrigin(details.requestingUrl || securityOrigin || pageUrl)
    log('request', permission, origin)
    answer(origin === addresses.getAppOrigin() && requested.has(permission))
  })
}

function guardScreenCapture(session: ShellSession, services: SessionServices): void {
  const { addresses, runtime, screenShares } = services
  session.setDisplayMediaRequestHandler(
    (request, answer) => {
      const { frame, securityOrigin, userGesture } = request
      const isAsked = addresses.isAllowedRequestOrigin(securityOrigin) && userGesture
      const page: Page | undefined =
        isAsked && frame && frame.parent === null ? runtime.pageOfFrame(frame) : undefined
      if (!frame || !page || page.isDestroyed()) return answer(null)
      void screenShares.askRendererForScreenShare(
        { frame, audioRequested: request.audioRequested },
        page.id,
        answer,
      )
    },
    { useSystemPicker: true },
  )
}

function saveDownloads(session: ShellSession, { app, clock }: Runtime): void {
  // A download writes its file late, so its path counts as taken from the start.
  const running = new Set<string>()
  session.on('will-download', (_event, item: DownloadItem) => {
    const path = uniqueDownloadPath(app.getPath('downloads'), sanitizeDownloadFilename(item.getFilename()), {
      isRunning: (candidate) => running.has(candidate),
      now: clock.now,
    })
    running.add(path)
    item.once('done', () => running.delete(path))
    item.setSavePath(path)
  })
}

function logFailedRequests(session: ShellSession, isStudioPage: (pageId: number) => boolean): void {
  session.webRequest.onErrorOccurred(({ webContentsId, method, url, error }) => {
    if (webContentsId === undefined || !isStudioPage(webContentsId)) return
    console.warn(`[desktop:request-failed] ${method || 'GET'} ${url} :: ${error}`)
  })
}
