import { recordOf } from '@protocol/fields'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { onMediaTrace } from '@/realtime/local-media/surfaces/mediaTrace'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { isRealtimeDebugEnabled } from './isRealtimeDebugEnabled'
import { blankSecrets, serializeDebugValue } from './serializeDebugValue'

const FLUSH_PERIOD_MS = 3_000
/** Browsers refuse a beacon or a kept-alive request of more than 64 kB. */
const FLUSH_AT_CHARACTERS = 24_000
const LEVELS = ['log', 'info', 'warn', 'error', 'debug'] as const

type DebugLevel = (typeof LEVELS)[number]

/** Records what one page logs, and sends it in batches to the deployment's collector. It lasts as long as the page. */
export class RealtimeDebugBridge {
  readonly sessionId = crypto.randomUUID()
  /** Whose session it is; goes with every batch. */
  meta: object = {}
  readonly #endpoint: string
  #entries: object[] = []
  #characters = 0

  constructor(endpoint: string) {
    this.#endpoint = endpoint
  }

  logRealtimeDebug(level: DebugLevel, area: string, message: string, data?: unknown): void {
    const entry = {
      at: Date.now(),
      level,
      area,
      message: blankSecrets(message),
      data: serializeDebugValue(data),
    }
    this.#entries.push(entry)
    this.#characters += JSON.stringify(entry).length
    if (this.#characters >= FLUSH_AT_CHARACTERS) this.flushRealtimeDebug()
  }

  /** A batch that is lost is not sent again. */
  flushRealtimeDebug({ asBeacon = false } = {}): void {
    if (this.#entries.length === 0) return
    const body = JSON.stringify({
      sessionId: this.sessionId,
      ...this.meta,
      ua: navigator.userAgent,
      entries: this.#entries,
    })
    this.#entries = []
    this.#characters = 0
    const type = 'application/json'
    if (asBeacon && navigator.sendBeacon?.(this.#endpoint, new Blob([body], { type }))) return
    fetch(this.#endpoint, {
      method: 'POST',
      headers: { 'Content-Type': type },
      body,
      keepalive: true,
      credentials: 'omit',
    }).catch(() => {})
  }
}

/* oxlint-disable no-console -- the console itself is what is recorded */
function recordConsole(bridge: RealtimeDebugBridge) {
  for (const level of LEVELS) {
    const print = console[level].bind(console)
    console[level] = (...details: unknown[]) => {
      print(...details)
      const [first] = details
      const message =
        details.filter((detail) => typeof detail === 'string').join(' ') ||
        (first instanceof Error ? first.message : '')
      const isPlainText = details.length === 1 && typeof first === 'string'
      bridge.logRealtimeDebug(
        level,
        'console',
        message,
        isPlainText ? undefined : details.map(serializeDebugValue),
      )
    }
  }
}

function recordPage(bridge: RealtimeDebugBridge) {
  window.addEventListener('error', ({ message, filename, lineno, colno, error }) =>
    bridge.logRealtimeDebug('error', 'window.onerror', message || 'window error', {
      filename,
      lineno,
      colno,
      stack: recordOf(error).stack,
    }),
  )
  window.addEventListener('unhandledrejection', ({ reason }) =>
    bridge.logRealtimeDebug(
      'error',
      'unhandledrejection',
      errorMessageOf(reason) || 'unhandled rejection',
      reason,
    ),
  )
  const flushAtOnce = () => bridge.flushRealtimeDebug({ asBeacon: true })
  window.addEventListener('pagehide', flushAtOnce)
  document.addEventListener('visibilitychange', () => document.hidden && flushAtOnce())
  setInterval(() => bridge.flushRealtimeDebug(), FLUSH_PERIOD_MS)
}

let pageBridge: RealtimeDebugBridge | null | undefined

/** The page's bridge, set up at the first call. Null unless the browser is switched on and there is a collector. */
export function initRealtimeDebugBridge({
  endpoint = BUILD_ENV.DEBUG_COLLECTOR_URL,
} = {}): RealtimeDebugBridge | null {
  if (pageBridge !== undefined) return pageBridge
  if (!isRealtimeDebugEnabled() || !endpoint) return (pageBridge = null)
  const bridge = (pageBridge = new RealtimeDebugBridge(endpoint))
  recordConsole(bridge)
  recordPage(bridge)
  onMediaTrace((name, details) => bridge.logRealtimeDebug('debug', 'media', name, details))
  bridge.logRealtimeDebug('info', 'bridge', 'agora debug bridge active', {
    href: location.origin + location.pathname,
  })
  return bridge
}
