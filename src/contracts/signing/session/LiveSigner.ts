import type { ContractRecipientView } from '@protocol/contracts/records'
import { saveRecipientEmailWithRetry } from '../../core/client/retry'
import type { LiveSigningApi } from './signingApi'
import { ownRecipientOf } from './viewRules'

/** Who last signed through a meeting's client: the next contract of that meeting starts with the same details. */
const rememberedLiveSigner = new WeakMap<LiveSigningApi, { name: string; email: string }>()

/** What only a participant of a live meeting has: a copy that may lack their address, and a next contract. */
export class LiveSigner {
  readonly #api: LiveSigningApi
  readonly #requestKeys = new Map<string, string>()

  constructor(api: LiveSigningApi) {
    this.#api = api
  }

  get remembered() {
    return rememberedLiveSigner.get(this.#api)
  }

  remember(name: string, email: string): void {
    rememberedLiveSigner.set(this.#api, { name, email })
  }

  /** Whether the copy has no address for this signer, and one can be given. */
  lacksEmail(view: ContractRecipientView): boolean {
    return Boolean(this.#api.saveRecipientEmail) && !ownRecipientOf(view)?.email
  }

  /** Returns the view with the address that the server holds now. */
  async saveEmail(
    view: ContractRecipientView,
    address: string,
    signal: AbortSignal,
  ): Promise<ContractRecipientView> {
    const { saveRecipientEmail } = this.#api
    if (!saveRecipientEmail) return view
    const request = `${view.revision}:${address}`
    const key = this.#requestKeys.get(request) ?? crypto.randomUUID()
    this.#requestKeys.set(request, key)
    const api = { ...this.#api, saveRecipientEmail }
    const { email } = await saveRecipientEmailWithRetry(api, view.id, view.revision, address, key, { signal })
    const own = ownRecipientOf(view)
    return { ...view, recipients: view.recipients.map((one) => (one === own ? { ...one, email } : one)) }
  }
}
