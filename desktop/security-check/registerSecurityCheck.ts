/*
 * Runs each check from the page's request to the token, or to an empty text if it fails. A valid
 * request opens a hidden window and leaves a promise waiting; reports from the check's page then
 * reveal the window, pass on its state or end the check. The map of open checks is shared by
 * solving, cancelling and reporting. Tokens, errors, time limits, closed windows and departing
 * pages all lead to finish, which settles the promise once.
 */
import type { BuildSettings } from '@protocol/buildSettings'
import { CANCEL_CHANNEL, REPORT_CHANNEL, SOLVE_CHANNEL, STATE_CHANNEL } from '@protocol/desktopChannels'
import type { SecurityCheckState } from '@/lib/platform/desktopBridge'
import type { Channels, FindOwner } from '../channels/createChannels'
import { parseUrl } from '../policies/addresses'
import type { OpenExternalUrl } from '../policies/openExternalUrl'
import type { Page, Runtime, ShellWindow } from '../runtime/Runtime'
import type { ShellFiles } from '../shellFiles'
import { toText } from '../toText'
import type { StudioWindow } from '../windows/StudioWindow'
import { type CheckPageRequest, checkPageHtml, checkPageUrl } from './checkPage'
import { openCheckWindow } from './openCheckWindow'

/**
 * Applies while the check works unseen. Once the person has to act, the longer limit below
 * replaces it.
 */
const HIDDEN_TIMEOUT_MS = 45_000
const VISIBLE_TIMEOUT_MS = 180_000
/**
 * Both patterns cover the whole text, so quotes, blanks and markup are refused. The action sign_in
 * would pass, but Sign-In would not.
 */
const SITE_KEY = /^[\w-]{1,128}$/
const ACTION = /^[a-z_]{1,32}$/
const MAX_TOKEN_LENGTH = 2048
const ABORTED = -3

interface OpenSecurityCheck {
  key: string
  id: number
  owner: Page
  parent: ShellWindow
  win: ShellWindow
  /**
   * Belongs to the page that runs the check, not to the owner. Reports are matched by it.
   */
  contentsId: number
  resolve: (token: string) => void
  done: boolean
  stopTimer: () => void
  shown: boolean
}

interface SecurityCheckServices {
  runtime: Runtime
  files: ShellFiles
  settings: BuildSettings
  channels: Channels
  findAppWindow: FindOwner<StudioWindow>
  openExternalUrl: OpenExternalUrl
}

interface SecurityCheckRequest extends CheckPageRequest {
  id: number
}

function readRequest(value: unknown): SecurityCheckRequest | null {
  const request = (value ?? {}) as Record<string, unknown>
  // A missing id becomes NaN and is refused below, while the text "7" counts as 7.
  const id = Number(request.id)
  const siteKey = toText(request.siteKey)
  const action = toText(request.action)
  if (!Number.isSafeInteger(id) || !SITE_KEY.test(siteKey) || !ACTION.test(action)) return null
  return { id, siteKey, action, theme: request.theme === 'light' ? 'light' : 'dark' }
}

function refuse(): never {
  throw new Error('This security check cannot run.')
}

/**
 * Runs the human checks for sign-in and sign-up. The outside service only works on a web page, so
 * each check gets a small window with the address of the platform's website. The app only gets the
 * resulting token.
 */
export function registerSecurityCheck(services: SecurityCheckServices): void {
  const { runtime, files, settings, channels, findAppWindow, openExternalUrl } = services
  const { clock } = runtime
  const checks = new Map<string, OpenSecurityCheck>()
  // Pages choose their ids themselves, so two of them may use the same one. Page 4 and page 5 with
  // id 1 get the keys 4:1 and 5:1.
  const keyOf = (owner: Page, id: number) => `${owner.id}:${id}`

  /** Ends a check once. Without a token, the page gets an empty text. */
  function finish(check: OpenSecurityCheck, token = ''): void {
    if (check.done) return
    // Set before the window is destroyed, because its closed event calls finish again.
    check.done = true
    check.stopTimer()
    checks.delete(check.key)
    check.resolve(token)
    if (!check.win.isDestroyed()) check.win.destroy()
  }

  function sendState({ owner, id }: OpenSecurityCheck, state: SecurityCheckState): void {
    if (!owner.isDestroyed()) owner.send(STATE_CHANNEL, id, state)
  }

  function reveal(check: OpenSecurityCheck): void {
    const { win, parent } = check
    // The service may ask for the person more than once. Only the first time swaps the timer, so
    // repeated reports cannot extend the limit of 180 seconds.
    if (!check.shown) {
      check.shown = true
      check.stopTimer()
      check.stopTimer = clock.after(VISIBLE_TIMEOUT_MS, () => finish(check))
    }
    if (win.isDestroyed()) return
    if (!parent.isDestroyed()) {
      // Set only now, because on macOS a hidden child window may appear together with its parent.
      win.setParentWindow(parent as Electron.BaseWindow)
      placeOver(win, parent)
    }
    win.show()
    win.focus()
    sendState(check, 'interactive')
  }

  function openCheck(owner: Page, parent: ShellWindow, request: SecurityCheckRequest): Promise<string> {
    const { win, page } = openCheckWindow(runtime, files, request.theme, openExternalUrl)
    return new Promise((resolve) => {
      const check: OpenSecurityCheck = {
        key: keyOf(owner, request.id),
        id: request.id,
        owner,
        parent,
        win,
        contentsId: page.id,
        resolve,
        done: false,
        stopTimer: clock.after(HIDDEN_TIMEOUT_MS, () => finish(check)),
        shown: false,
      }
      checks.set(check.key, check)
      // Listens before the load starts, so that an early failure is noticed.
      endWithPages(check, page)
      const html = checkPageHtml(request, settings)
      const address = `data:text/html;charset=utf-8,${encodeURIComponent(html)}`
      // The HTML comes from the data address, but the page runs under the website's address
      // without requesting it. A rejected load needs no handling here, as the did-fail-load
      // listener ends the check.
      page.loadURL(address, { baseURLForDataURL: checkPageUrl(settings) }).catch(() => {})
    })
  }

  /** A check lives no longer than its window, its page, and the page that asked. */
  function endWithPages(check: OpenSecurityCheck, page: Page): void {
    const { owner, win } = check
    const end = () => finish(check)
    const endOnNavigation = (details: { isMainFrame: boolean; isSameDocument: boolean }) => {
      // A move within the same document, such as a change of route, leaves the check running.
      if (details.isMainFrame && !details.isSameDocument) end()
    }
    page.on('render-process-gone', end)
    page.on('did-fail-load', (_event, code, _description, _url, isMainFrame) => {
      // Failures in inner frames do not count, and neither does a load that was merely aborted.
      if (isMainFrame && code !== ABORTED) end()
    })
    owner.on('destroyed', end)
    owner.on('did-start-navigation', endOnNavigation)
    win.on('closed', () => {
      end()
      // Destroying a window does not destroy the page of a view inside it, so the page is closed
      // separately.
      if (!page.isDestroyed()) page.close()
      if (owner.isDestroyed()) return
      // The asking page can outlive many checks and would otherwise collect listeners from each of
      // them.
      owner.removeListener('destroyed', end)
      owner.removeListener('did-start-navigation', endOnNavigation)
    })
  }

  channels.answer(SOLVE_CHANNEL, findAppWindow, refuse, ({ owner, page }, value) => {
    const request = readRequest(value)
    if (!request) return refuse()
    // A second entry under the same key would push the first check out of the map, where
    // cancelling could no longer find it.
    if (checks.has(keyOf(page, request.id))) throw new Error('This security check is already running.')
    return openCheck(page, owner.win, request)
  })

  channels.hear(CANCEL_CHANNEL, findAppWindow, ({ page }, id) => {
    const check = checks.get(keyOf(page, Number(id)))
    if (check) finish(check)
  })

  const findCheck = (page: Page, frameUrl: string) => {
    // The frame may name either its data address or the base address it was loaded with. The page
    // id must match an open check as well.
    const isCheckPage = frameUrl.startsWith('data:') || parseUrl(frameUrl)?.href === checkPageUrl(settings)
    return (isCheckPage && [...checks.values()].find(({ contentsId }) => contentsId === page.id)) || null
  }
  channels.hear(REPORT_CHANNEL, findCheck, ({ owner: check }, type, value) => {
    if (type === 'interactive') return reveal(check)
    if (type === 'idle') return sendState(check, 'idle')
    const isToken = type === 'token' && typeof value === 'string' && value.length <= MAX_TOKEN_LENGTH
    // Any other report ends the check too: an error, an unknown type, or a token longer than 2048
    // characters gives an empty text.
    finish(check, isToken ? value : '')
  })
}

/**
 * Centers the window across its parent and leaves a third of the free height above it. For a
 * window of 340 by 110 over a parent of 1200 by 800 at 100, 100, x is 100 + 860 / 2 = 530 and y is
 * 100 + 690 / 3 = 330. If the parent is lower than the window, the free height counts as 0 and the
 * top edges align.
 */
function placeOver(win: ShellWindow, parent: ShellWindow): void {
  const own = win.getBounds()
  const over = parent.getBounds()
  win.setPosition(
    Math.round(over.x + (over.width - own.width) / 2),
    Math.round(over.y + Math.max(0, over.height - own.height) / 3),
  )
}
