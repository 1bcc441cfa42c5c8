import type { SigningApi } from '../session/signingApi'
import type { RecoveryContent } from '../session/signingState'
import type { SigningPageControls } from './EmailCodeGate'

interface LinkSetup {
  api: SigningApi
  copyId: string
  token: string
}

/** What a link can still do after it has expired or been replaced: say who sent it, and ask them for a new one. */
export class SigningLink {
  readonly #setup: LinkSetup
  readonly #page: SigningPageControls

  constructor(setup: LinkSetup, page: SigningPageControls) {
    this.#setup = setup
    this.#page = page
  }

  /** Null where the server offers no recovery. */
  async readRecovery(): Promise<RecoveryContent | null> {
    const { api, copyId, token } = this.#setup
    const link = await api.getLinkRecovery?.(copyId, { token }).catch(() => null)
    return link ? { at: 'recovery', link, request: 'none' } : null
  }

  async requestNewLink(): Promise<void> {
    const { api, copyId, token } = this.#setup
    const { content } = this.#page.state.get()
    if (content.at !== 'recovery' || content.request === 'sending') return
    const show = (change: Partial<RecoveryContent>) =>
      this.#page.patch({ content: { ...content, ...change } })
    show({ request: 'sending' })
    const answer = await api.requestNewLink?.(copyId, { token }).catch(() => null)
    if (!answer) show({ request: 'failed' })
    else
      show({
        link: { ...content.link, requestedAt: answer.requestedAt },
        request: answer.alreadyRequested ? 'none' : 'sent',
      })
  }
}
