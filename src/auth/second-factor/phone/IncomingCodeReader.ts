const LISTENING_MS = 5 * 60_000

interface OneTimeCodeRequest extends CredentialRequestOptions {
  readonly otp: { readonly transport: readonly ['sms'] }
}

/** What a received code may do to the field: replace its content, or fill it only while it is empty. */
type Filling = 'always' | 'if-empty'

const canRead = (): boolean =>
  window.isSecureContext && 'OTPCredential' in window && typeof navigator.credentials?.get === 'function'

/** Reads the code out of the text message where the browser offers it, so that nobody has to type it. */
export class IncomingCodeReader {
  readonly #fill: (code: string, filling: Filling) => void
  #listening: AbortController | null = null
  #code = ''
  /** Null until the platform has confirmed the text. A code that arrives before has to wait. */
  #filling: Filling | null = null

  constructor(fill: (code: string, filling: Filling) => void) {
    this.#fill = fill
  }

  start(): void {
    this.stop()
    if (!canRead()) return
    const listening = new AbortController()
    const timer = setTimeout(() => listening.abort(), LISTENING_MS)
    listening.signal.addEventListener('abort', () => clearTimeout(timer))
    this.#listening = listening
    const request: OneTimeCodeRequest = { otp: { transport: ['sms'] }, signal: listening.signal }
    navigator.credentials.get(request).then(
      (credential) => {
        if (!listening.signal.aborted) this.#receive((credential as { code?: unknown } | null)?.code)
      },
      // Refused or not possible here: the code is typed.
      () => undefined,
    )
  }

  stop(): void {
    this.#listening?.abort()
    this.#listening = null
    this.#code = ''
    this.#filling = null
  }

  /** From now on a code goes into the field. */
  release(filling: Filling): void {
    if (!this.#listening) return
    this.#filling = filling
    if (this.#code) this.#fill(this.#code, filling)
  }

  #receive(code: unknown): void {
    if (typeof code !== 'string' || !/^\d{6}$/.test(code)) return
    this.#code = code
    if (this.#filling) this.#fill(code, this.#filling)
  }
}
