import type { SignerIntro } from '@protocol/contracts/records'
import { text } from '@/lib/language/text'
import { createLive, type Live } from '@/lib/live/Live'
import { contractErrorCode } from '../../core/client/errors'
import type { RunAction } from '../session/SigningSession'
import { alertFor, isAtRest, type Notice, type SigningState } from '../session/signingState'

/** How far a signer has come with the code of one link. Times are in milliseconds. */
export interface CodeState {
  /** The masked address; empty before a code was sent. */
  codeSentTo: string
  code: string
  resendAt: number
  expiresAt: number
  /** The last code that the server refused. */
  rejectedCode: string
}

const NO_CODE: CodeState = { codeSentTo: '', code: '', resendAt: 0, expiresAt: 0, rejectedCode: '' }

/** By copy and token. It lives as long as the tab, and never enters the browser's storage. */
const codeStateStore = new Map<string, CodeState>()

const hasExpired = ({ expiresAt }: CodeState) => expiresAt > 0 && expiresAt <= Date.now()

export const isRejected = ({ code, rejectedCode }: CodeState): boolean => code !== '' && code === rejectedCode

/** Whether the typed code is worth sending. */
export const canVerify = (state: CodeState): boolean => state.code.length === 6 && !isRejected(state)

/** Says where a code was sent, and how many minutes it has left. */
export function describeSentCode(expiresInSeconds: number): { sentence: string; count: number } {
  const count = Math.max(1, Math.round(expiresInSeconds / 60))
  const sentence =
    count === 1
      ? text('We emailed a 6-digit code to {email}. It works once and expires in {count} minute.')
      : text('We emailed a 6-digit code to {email}. It works once and expires in {count} minutes.')
  return { sentence, count }
}

function sentNotice(email: string, expiresInSeconds: number): Notice {
  const { sentence, count } = describeSentCode(expiresInSeconds)
  return { message: { text: sentence, vars: { email, count } } }
}

/** What the steps before the document may do with their page. */
export interface SigningPageControls {
  state: Live<SigningState>
  patch: (members: Partial<SigningState>) => void
  run: RunAction
  load: () => Promise<boolean>
}

/** The code by email that a server may ask for before it shows a contract. */
export class EmailCodeGate {
  readonly #state = createLive(NO_CODE)
  readonly state: Live<CodeState> = this.#state
  readonly #key: string
  readonly #page: SigningPageControls

  constructor(key: string, page: SigningPageControls) {
    this.#key = key
    this.#page = page
  }

  /** Goes on where this link was left in this tab, and returns what to say about that. */
  enter(): Notice | null {
    const stored = codeStateStore.get(this.#key) ?? NO_CODE
    this.#store(hasExpired(stored) ? { ...NO_CODE, resendAt: stored.resendAt } : stored)
    return isRejected(this.#state.get()) ? alertFor('code_invalid') : null
  }

  /** A code that was sent before this page was loaded can still be entered: another one would end it. */
  goOn({ maskedEmail, sentCode }: SignerIntro): void {
    if (!sentCode || this.#state.get().codeSentTo) return
    const inMs = (seconds: number) => Date.now() + seconds * 1000
    const { expiresInSeconds, resendAfterSeconds } = sentCode
    this.#store({
      ...NO_CODE,
      codeSentTo: maskedEmail,
      resendAt: inMs(resendAfterSeconds),
      expiresAt: inMs(expiresInSeconds),
    })
  }

  forget(): void {
    this.#store(NO_CODE)
  }

  type(typed: string): void {
    this.#store({ ...this.#state.get(), code: typed.replace(/\D/g, '').slice(0, 6) })
  }

  async requestCode(): Promise<void> {
    if (this.#state.get().resendAt > Date.now()) return
    await this.#page.run(async (session) => {
      const { to, resendAfterSeconds, expiresInSeconds } = await session.requestCode()
      const resendAt = Date.now() + Math.max(1, Math.ceil(resendAfterSeconds)) * 1000
      this.#store({ ...NO_CODE, codeSentTo: to, resendAt, expiresAt: Date.now() + expiresInSeconds * 1000 })
      this.#page.patch({ notice: sentNotice(to, expiresInSeconds) })
    })
  }

  async verify(): Promise<void> {
    const state = this.#state.get()
    if (!canVerify(state) || !isAtRest(this.#page.state.get())) return
    const spent = { ...NO_CODE, resendAt: state.resendAt }
    if (hasExpired(state)) {
      this.#store(spent)
      this.#page.patch({ notice: alertFor('code_expired') })
      return
    }
    await this.#page.run(async (session) => {
      await session.verifyCode(state.code).catch((error: unknown) => {
        const code = contractErrorCode(error)
        if (code === 'code_invalid') this.#store({ ...state, rejectedCode: state.code })
        if (code === 'code_expired' || code === 'code_locked') this.#store(spent)
        throw error
      })
      this.#store(spent)
      this.#page.patch({ focus: null })
      void this.#page.load()
    })
  }

  #store(state: CodeState): void {
    if (state.codeSentTo || state.resendAt > Date.now()) codeStateStore.set(this.#key, state)
    else codeStateStore.delete(this.#key)
    this.#state.set(state)
  }
}
