import { createSignal } from '@/lib/live/Live'
import { loadHumanVerificationConfig } from './humanVerificationConfig'
import { HumanVerificationError, isHumanVerificationError } from './HumanVerificationError'
import { loadCheckRenderer, type CheckOptions, type VerificationTheme } from './verificationService'
import type { VerifiedFetch } from './VerifiedFetch'

const TOKEN_TIMEOUT_MS = 20_000
const NARROW_SLOT_PX = 300
const FRESH_TOKEN_CODES: readonly unknown[] = ['turnstile_required', 'turnstile_invalid', 'turnstile_expired']

/**
 * "interactive": the service wants a click. "error": the check failed or did not load. "unavailable": the platform
 * cannot reach the service. "idle": nothing to show.
 */
type HumanVerificationStatus = 'idle' | 'interactive' | 'error' | 'unavailable'

export interface HumanCheckState {
  /** Undefined until it is known, null where verification is off. */
  readonly siteKey: string | null | undefined
  readonly status: HumanVerificationStatus
  /** Rises each time a request fails because no token could be had. */
  readonly nudge: number
}

interface Waiter {
  readonly resolve: (token: string) => void
  readonly reject: (reason: unknown) => void
}

async function readCode(response: Response): Promise<unknown> {
  try {
    return ((await response.clone().json()) as { code?: unknown } | null)?.code
  } catch {
    return ''
  }
}

/** One door's human check: renders the outside service's check and spends one fresh token on each request. */
export class HumanCheck {
  readonly #action: string
  readonly #theme: VerificationTheme
  readonly #changed = createSignal()
  readonly #waiters: Waiter[] = []
  #state: HumanCheckState = { siteKey: undefined, status: 'idle', nudge: 0 }
  #slot: HTMLElement | null = null
  /** A token that arrived while no request waited for one. */
  #spareToken = ''
  /** The current rendering of the check. Callbacks of earlier ones are ignored. */
  #rendering: AbortController | null = null
  #removeRendered: (() => void) | null = null

  constructor(action: string, theme: VerificationTheme) {
    this.#action = action
    this.#theme = theme
  }

  readonly get = (): HumanCheckState => this.#state

  readonly subscribe = this.#changed.subscribe

  /** Prepares the check. The returned function ends it. */
  readonly start = (): (() => void) => {
    this.#loadSiteKey().catch(() => undefined)
    return () => {
      this.#clear()
      this.#rejectWaiters()
    }
  }

  readonly setSlot = (slot: HTMLElement | null): void => {
    this.#slot = slot
    this.#render()
  }

  /** Renders the check anew. */
  readonly retry = (): void => {
    this.#change({ status: 'idle' })
    if (this.#state.siteKey) this.#render()
    else this.#loadSiteKey({ fresh: true }).catch(() => this.#change({ status: 'error' }))
  }

  /** Sends a request with a fresh token. */
  readonly fetch: VerifiedFetch = async (url, init = {}, fetchImpl = fetch) => {
    try {
      return await this.#send(url, init, fetchImpl)
    } catch (error) {
      if (isHumanVerificationError(error)) this.#change({ nudge: this.#state.nudge + 1 })
      throw error
    }
  }

  #change(change: Partial<HumanCheckState>): void {
    this.#state = { ...this.#state, ...change }
    this.#changed.emit()
  }

  async #loadSiteKey(options?: { fresh: boolean }): Promise<void> {
    const siteKey = await loadHumanVerificationConfig(options)
    if (siteKey === this.#state.siteKey) return
    this.#change({ siteKey })
    this.#render()
  }

  #hasFailed(): boolean {
    return this.#state.status === 'error' || this.#state.status === 'unavailable'
  }

  #clear(): void {
    this.#rendering?.abort()
    this.#rendering = null
    this.#spareToken = ''
    this.#removeRendered?.()
    this.#removeRendered = null
  }

  #render(): void {
    this.#clear()
    const slot = this.#slot
    const { siteKey } = this.#state
    if (!siteKey || !slot || this.#hasFailed()) return
    this.#rendering = new AbortController()
    const { signal } = this.#rendering
    const whileCurrent = (act: () => void) => () => {
      if (!signal.aborted) act()
    }
    const fail = whileCurrent(() => this.#fail())
    loadCheckRenderer()
      .then((renderCheck) => {
        if (signal.aborted) return
        const remove = renderCheck(slot, this.#optionsFor(siteKey, slot, whileCurrent))
        // The service may have failed before it gave the check back.
        if (signal.aborted) remove()
        else this.#removeRendered = remove
      })
      .catch(fail)
  }

  #optionsFor(
    sitekey: string,
    slot: HTMLElement,
    whileCurrent: (act: () => void) => () => void,
  ): CheckOptions {
    const fail = whileCurrent(() => this.#fail())
    return {
      sitekey,
      action: this.#action,
      theme: this.#theme,
      appearance: 'interaction-only',
      size: slot.clientWidth > 0 && slot.clientWidth < NARROW_SLOT_PX ? 'compact' : 'flexible',
      language: 'auto',
      retry: 'never',
      'refresh-expired': 'auto',
      'refresh-timeout': 'auto',
      callback: (token) => whileCurrent(() => this.#takeIn(token))(),
      'expired-callback': whileCurrent(() => {
        this.#spareToken = ''
      }),
      'before-interactive-callback': whileCurrent(() => this.#change({ status: 'interactive' })),
      'after-interactive-callback': whileCurrent(() => this.#change({ status: 'idle' })),
      'error-callback': () => {
        fail()
        return true
      },
      'unsupported-callback': fail,
    }
  }

  #takeIn(token: string): void {
    this.#change({ status: 'idle' })
    const waiter = this.#waiters.shift()
    if (waiter) waiter.resolve(token)
    else this.#spareToken = token
  }

  #fail(status: 'error' | 'unavailable' = 'error'): void {
    this.#clear()
    this.#change({ status })
    this.#rejectWaiters()
  }

  #rejectWaiters(): void {
    for (const waiter of this.#waiters.splice(0)) waiter.reject(new HumanVerificationError())
  }

  async #takeToken(signal: AbortSignal | null | undefined): Promise<string> {
    // If the site key can't be loaded, the request goes without a token, and the platform decides.
    if (this.#state.siteKey === undefined) await this.#loadSiteKey().catch(() => undefined)
    signal?.throwIfAborted()
    if (!this.#state.siteKey) return ''
    if (this.#spareToken) {
      const token = this.#spareToken
      this.#spareToken = ''
      return token
    }
    if (this.#hasFailed()) this.retry()
    else if (!this.#rendering) this.#render()
    return this.#waitForToken(signal)
  }

  #waitForToken(signal: AbortSignal | null | undefined): Promise<string> {
    return new Promise((resolve, reject) => {
      let timer: ReturnType<typeof setTimeout>
      const settle = () => {
        clearTimeout(timer)
        signal?.removeEventListener('abort', giveUp)
      }
      const waiter: Waiter = {
        resolve: (token) => {
          settle()
          resolve(token)
        },
        reject: (reason) => {
          settle()
          reject(reason as Error)
        },
      }
      const giveUp = () => {
        this.#waiters.splice(this.#waiters.indexOf(waiter), 1)
        waiter.reject(signal?.reason)
      }
      const startTimer = () => {
        timer = setTimeout(() => {
          // Somebody who is being asked to click may take all the time they need.
          if (this.#state.status === 'interactive') startTimer()
          else this.#fail()
        }, TOKEN_TIMEOUT_MS)
      }
      startTimer()
      signal?.addEventListener('abort', giveUp)
      this.#waiters.push(waiter)
    })
  }

  async #sendOnce(url: string, init: RequestInit, fetchImpl: typeof fetch): Promise<Response> {
    const token = await this.#takeToken(init.signal)
    const headers = new Headers(init.headers)
    if (token) {
      headers.set('X-Turnstile-Token', token)
      headers.set('X-Turnstile-Site-Key', this.#state.siteKey ?? '')
    }
    const answer = fetchImpl(url, { ...init, headers })
    if (!token) return answer
    // A token is good for one request only, so the next check loads now. If the request didn't get
    // through, the check would not load either. It then waits for the next request.
    answer.then(
      () => this.#render(),
      () => this.#clear(),
    )
    return answer
  }

  async #send(url: string, init: RequestInit, fetchImpl: typeof fetch): Promise<Response> {
    for (let attempt = 0; ; attempt++) {
      const response = await this.#sendOnce(url, init, fetchImpl)
      if (response.status !== 403 && response.status !== 503) return response
      const code = await readCode(response)
      if (response.status === 503 && code === 'turnstile_unavailable') throw this.#refuse('unavailable')
      if (response.status === 503 || !FRESH_TOKEN_CODES.includes(code)) return response
      if (attempt > 0) throw this.#refuse('error')
      await this.#loadSiteKey({ fresh: true }).catch(() => {
        if (!this.#state.siteKey) throw this.#refuse('error')
      })
    }
  }

  #refuse(status: 'error' | 'unavailable'): HumanVerificationError {
    this.#fail(status)
    return new HumanVerificationError()
  }
}
