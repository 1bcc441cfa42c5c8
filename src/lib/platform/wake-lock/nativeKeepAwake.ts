import { logger } from '@/lib/logging/logger'
import { isNativeApp } from '@/lib/platform/device'
import {
  callNativePlugin,
  getNativePluginMethods,
  isNativePluginAvailable,
} from '@/lib/platform/nativePlugins'
import { createRetrySchedule } from '@/lib/platform/wake-lock/retrySchedule'

const REPLY_TIMEOUT_MS = 3000
const ENABLE_RETRIES_MS = [1000, 3000, 8000]
const DISABLE_RETRIES_MS = [500, 1500, 3000]
const NOT_IMPLEMENTED = /\bnot implemented\b|\bno such method\b|doesn't exist/i

/** `token` names this document and `seq` the request, so that the phone can tell late requests from current ones. */
interface KeepAwakeRequest {
  enabled: boolean
  token: string
  seq: number
}

interface KeepAwakeAnswer {
  enabled?: boolean
}

interface KeepAwakePort {
  postMessage: (message: string) => void
  addEventListener: (type: 'message', listener: (event: MessageEvent) => void) => void
}

declare global {
  interface Window {
    halvoKeepAwake?: KeepAwakePort
    /** The phone app reads this, and ignores requests with another token. */
    __halvoKeepAwakeToken?: string
  }
}

function getPort(): KeepAwakePort | null {
  const port = window.halvoKeepAwake
  return typeof port?.postMessage === 'function' && isNativeApp() ? port : null
}

/** Whether the phone app can keep the screen on by itself. */
export function isNativeKeepAwakeAvailable(): boolean {
  if (getPort()) return true
  return isNativePluginAvailable('KeepAwake') && getNativePluginMethods('KeepAwake').includes('setKeepAwake')
}

function readPortMessage(data: unknown): { id: string; enabled: boolean } | null {
  try {
    const message = (typeof data === 'string' ? JSON.parse(data) : data) as {
      id?: unknown
      enabled?: unknown
    }
    return { id: String(message.id), enabled: message.enabled === true }
  } catch {
    return null
  }
}

/** Sends requests over the message port and matches the answers; only the newest request can be answered. */
function createPortChannel() {
  let pending: { id: string; settle: (answer: KeepAwakeAnswer) => void } | null = null
  let isListening = false

  const receive = ({ data }: MessageEvent) => {
    const answer = readPortMessage(data)
    if (!answer || answer.id !== pending?.id) return
    const { settle } = pending
    pending = null
    settle({ enabled: answer.enabled })
  }

  return {
    drop: () => void (pending = null),
    send(port: KeepAwakePort, request: KeepAwakeRequest): Promise<KeepAwakeAnswer> {
      if (!isListening) port.addEventListener('message', receive)
      isListening = true
      const id = `${request.token}:${request.seq}`
      return new Promise((settle) => {
        pending = { id, settle }
        port.postMessage(JSON.stringify({ id, ...request }))
      })
    },
  }
}

function newDocumentToken(): string {
  const token = crypto.randomUUID()
  window.__halvoKeepAwakeToken = token
  return token
}

function isNotImplemented(error: unknown): boolean {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown }
  return String(code).toUpperCase() === 'UNIMPLEMENTED' || NOT_IMPLEMENTED.test(String(message ?? error))
}

export interface KeepAwakeOwner {
  /** Whether the screen should stay on now. */
  isActive: () => boolean
  /** The phone refused or stays silent: the browser has to keep the screen on. */
  onUnconfirmed: () => void
  /** The phone keeps the screen on. */
  onConfirmed: () => void
}

/**
 * Keeps the screen on by the phone app. If the phone refuses a request or doesn't answer, it is
 * asked again a few times. If the app is too old to know the request, it isn't asked again.
 */
export function createNativeKeepAwake({ isActive, onUnconfirmed, onConfirmed }: KeepAwakeOwner) {
  const channel = createPortChannel()
  let state: 'on' | 'off' | 'undecided' = 'undecided'
  let isUnusable = false
  let wasEnableSent = false
  let token = newDocumentToken()
  let seq = 0
  let replyTimer: ReturnType<typeof setTimeout> | undefined

  const isUsable = () => !isUnusable && isNativeKeepAwakeAvailable()

  const enableRetries = createRetrySchedule(ENABLE_RETRIES_MS, () => {
    if (isActive() && state !== 'on') setNativeKeepAwake(true)
  })
  const disableRetries = createRetrySchedule(DISABLE_RETRIES_MS, () => {
    if (!isActive() && state !== 'off') setNativeKeepAwake(false)
  })

  /** What to do while nobody knows whether the phone did as it was told. */
  function recover(enabled: boolean): void {
    state = 'undecided'
    if (enabled !== isActive()) return
    if (enabled) onUnconfirmed()
    if (!isUsable()) return
    if (enabled) enableRetries.schedule()
    else disableRetries.schedule()
  }

  function accept(enabled: boolean, answer: KeepAwakeAnswer | null | undefined): void {
    const isOn = answer?.enabled === true
    if (isOn !== enabled) return recover(enabled)
    state = enabled ? 'on' : 'off'
    if (enabled) {
      enableRetries.reset()
      onConfirmed()
    } else disableRetries.reset()
  }

  function fail(enabled: boolean, isFirstEnable: boolean, error: unknown): void {
    if (isFirstEnable && isNotImplemented(error)) {
      isUnusable = true
      wasEnableSent = false
    } else {
      const reason = error instanceof Error ? error.message : error
      logger.warn('[MeetingWakeLock] Native keep-awake update failed:', reason)
    }
    recover(enabled)
  }

  /** Tells the phone to keep the screen on, or to stop. The request leaves at once, also while the page closes. */
  function setNativeKeepAwake(enabled: boolean): void {
    if (!isUsable()) return
    seq += 1
    const request: KeepAwakeRequest = { enabled, token, seq }
    const isFirstEnable = enabled && !wasEnableSent
    if (enabled) wasEnableSent = true
    state = 'undecided'
    const [retries, opposite] = enabled ? [enableRetries, disableRetries] : [disableRetries, enableRetries]
    opposite.reset()
    retries.cancel()

    let isSettled = false
    /** Runs the outcome of this request, unless it had one or a newer request took its place. */
    const settle = (outcome: () => void) => {
      if (isSettled || request.token !== token || request.seq !== seq) return
      isSettled = true
      clearTimeout(replyTimer)
      outcome()
    }
    clearTimeout(replyTimer)
    replyTimer = setTimeout(() => {
      settle(() => {
        channel.drop()
        if (enabled && isActive()) {
          logger.warn('[MeetingWakeLock] Native keep-awake timed out; falling back to web wake lock')
        }
        recover(enabled)
      })
    }, REPLY_TIMEOUT_MS)

    const port = getPort()
    const answer = port
      ? channel.send(port, request)
      : callNativePlugin<KeepAwakeAnswer | null>('KeepAwake', 'setKeepAwake', request)
    answer.then(
      (received) => settle(() => accept(enabled, received)),
      (error: unknown) => settle(() => fail(enabled, isFirstEnable, error)),
    )
  }

  return {
    setNativeKeepAwake,
    isUsable,
    isOn: () => state === 'on',
    isOff: () => state === 'off',
    stopRetries() {
      enableRetries.reset()
      disableRetries.reset()
    },
    resetEnableRetries: () => enableRetries.reset(),
    /** For a page that the browser had stored: earlier requests belong to another document. */
    renewDocument() {
      token = newDocumentToken()
      seq = 0
      state = 'undecided'
      clearTimeout(replyTimer)
      enableRetries.reset()
      disableRetries.reset()
      channel.drop()
    },
  }
}
