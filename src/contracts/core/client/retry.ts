import type { ContractRecipientView } from '@protocol/contracts/records'
import { statusOf } from '@/lib/api/ApiError'
import { limitSignal } from '@/lib/async/limitSignal'
import { wait } from '@/lib/async/wait'
import type { CallOptions } from './contractRequest'
import { contractErrorCode, contractsError } from './errors'

/** Between the tries. */
const PAUSES_MS = [800, 2500]
const TRY_LIMIT_MS = 30_000

const UNCONFIRMED_CODES = [
  'request_unconfirmed',
  'transport_unavailable',
  'invalid_response',
  'invalid_command_receipt',
  'invalid_signature_receipt',
]

/** Whether the request may have reached the server: its outcome is unconfirmed, and the same request may be sent again. */
export function isRetryableContractError(error: unknown): boolean {
  const code = contractErrorCode(error)
  const status = statusOf(error)
  return !code || status >= 500 || status === 408 || UNCONFIRMED_CODES.includes(code)
}

/**
 * Tries a request once. On a connection that hangs, a signer would wait for ever: then its outcome
 * is unconfirmed.
 */
export async function tryInTime<T>(
  operation: (signal?: AbortSignal) => Promise<T>,
  { signal }: CallOptions = {},
): Promise<T> {
  const limited = limitSignal(signal, TRY_LIMIT_MS)
  return operation(limited).catch((error: unknown) => {
    signal?.throwIfAborted()
    throw limited?.aborted ? contractsError('request_unconfirmed') : error
  })
}

/** Repeats a request while its outcome is unconfirmed. The operation must send the same key each time. */
export async function retryContractRequest<T>(
  operation: (signal?: AbortSignal) => Promise<T>,
  { signal }: CallOptions = {},
): Promise<T> {
  for (let attempt = 0; ; attempt += 1) {
    signal?.throwIfAborted()
    try {
      return await tryInTime(operation, { signal })
    } catch (error) {
      const pauseMs = PAUSES_MS[attempt]
      if (pauseMs === undefined || !isRetryableContractError(error)) throw error
      await wait(pauseMs, signal)
    }
  }
}

type ReadView = (copyId: string, options: CallOptions) => Promise<ContractRecipientView>

/** What `saveRecipientEmailWithRetry` needs of a client. */
export interface RecipientEmailApi {
  saveRecipientEmail: (
    copyId: string,
    revision: number,
    email: string,
    requestKey: string,
    options: CallOptions,
  ) => Promise<{ email: string }>
  getRecipientStatus?: ReadView
  getRecipientView: ReadView
}

/** Saves a signer's address. When one is there already, as after a lost answer, that one is the result. */
export async function saveRecipientEmailWithRetry(
  api: RecipientEmailApi,
  copyId: string,
  revision: number,
  email: string,
  requestKey: string,
  { signal }: CallOptions = {},
): Promise<{ email: string }> {
  try {
    const save = (limited?: AbortSignal) =>
      api.saveRecipientEmail(copyId, revision, email, requestKey, { signal: limited })
    return await retryContractRequest(save, { signal })
  } catch (error) {
    const mayBeSaved = ['recipient_email_already_set', 'copy_locked'].includes(contractErrorCode(error))
    if (signal?.aborted || !mayBeSaved) throw error
    const view = await (api.getRecipientStatus ?? api.getRecipientView)(copyId, { signal })
    if (view.id !== copyId || view.revision !== revision) throw contractsError('revision_changed', 409)
    const signer = view.recipients.find(({ roleId }) => roleId === view.recipientRoleId)
    if (!signer?.email) throw error
    return { ...signer, email: signer.email }
  }
}
