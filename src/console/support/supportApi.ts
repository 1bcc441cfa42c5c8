/*
 * Sends the support section's requests: creating and listing tickets, reading limits, storing and
 * deleting attachments. The JSON calls share one helper, which turns the options into headers and
 * a token and returns the server's wrapper; its callers mostly unwrap the data. Uploads go their
 * own way through XMLHttpRequest and therefore set the token, read the answer and build their
 * errors themselves. An upload yields addresses, while a ticket draft takes full attachment
 * records, so the caller has to put those together.
 */
import { listOf, recordOf, textOf } from '@protocol/fields'
import type { SupportAttachment, SupportTicket } from '@protocol/support'
import { ApiError } from '@/lib/api/ApiError'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { getAuthToken } from '@/lib/session/tokenStore'
import { API_BASE_URL } from '@/lib/settings/appParams'

const ATTACHMENTS_PATH = '/support/attachments'

/**
 * Either part may be missing. That is why creating a ticket can yield undefined and listing falls
 * back to an empty array.
 */
interface SupportAnswer<Data> {
  data?: Data
  warning?: string
}

export interface SupportRequestOptions extends Pick<JsonRequest, 'signal' | 'keepalive' | 'timeoutMs'> {
  /** A retry with the same key makes no second ticket. */
  idempotencyKey?: string
  /** Instead of the current token. */
  authToken?: string
}

/**
 * The key and the token are taken out of the options because they travel under other names; the
 * rest passes through unchanged. Without a key, or with an empty one, no key header is sent.
 */
const supportRequest = <Data>(
  method: string,
  path: string,
  body?: unknown,
  { idempotencyKey, authToken, ...options }: SupportRequestOptions = {},
) =>
  requestJson<SupportAnswer<Data>>(path, {
    ...options,
    method,
    body,
    token: authToken,
    headers: idempotencyKey ? { 'Idempotency-Key': idempotencyKey } : {},
  })

export interface TicketDraft {
  category: string
  subject: string
  description: string
  surface?: string
  room_slug?: string
  attachments?: readonly SupportAttachment[]
}

/** `_syncWarning`: the ticket is saved, but the help desk does not have it yet. */
export type CreatedTicket = SupportTicket & { _syncWarning?: string }

export async function createSupportTicket(
  { category, subject, description, surface, room_slug, attachments = [] }: TicketDraft,
  options?: SupportRequestOptions,
): Promise<CreatedTicket | undefined> {
  // Spreading an empty string, undefined or false adds nothing, so optional fields without content
  // are left out of the body altogether.
  const body = {
    category,
    subject,
    description,
    ...(surface && { surface }),
    ...(room_slug && { room_slug }),
    ...(attachments.length > 0 && { attachments }),
  }
  // A warning beside the data is still a success: the ticket comes back as a copy that carries the
  // warning. Without data the result is undefined, even if there was a warning.
  const { data, warning } = await supportRequest<SupportTicket>('POST', '/support/tickets', body, options)
  return data && warning ? { ...data, _syncWarning: warning } : data
}

/** The user's own tickets, newest first. */
export const listSupportTickets = async (): Promise<SupportTicket[]> =>
  (await supportRequest<SupportTicket[]>('GET', '/support/tickets')).data ?? []

export const fetchSupportLimits = async () => recordOf((await supportRequest('GET', '/support/limits')).data)

export const deleteSupportAttachment = (url: string, options?: SupportRequestOptions) =>
  supportRequest('DELETE', ATTACHMENTS_PATH, { url }, options)

interface UploadOptions {
  signal: AbortSignal
  /** From 0 to 1. */
  onProgress: (progress: number) => void
}

/**
 * Returns the addresses of the stored files. Not `fetch`: only this kind of request tells of its
 * progress.
 */
export function uploadSupportAttachments(
  files: readonly File[],
  { signal, onProgress }: UploadOptions,
): Promise<string[]> {
  return new Promise((resolve, reject) => {
    // Bears the same error name as a cancelled fetch, so callers can tell a cancellation from a
    // failure.
    const cancel = () => reject(new DOMException('Upload cancelled.', 'AbortError'))
    // A signal that is already aborted fires no further event, so the listener below would miss it
    // and the upload would run.
    if (signal.aborted) return cancel()
    const request = new XMLHttpRequest()
    const fail = (message: string) =>
      reject(new ApiError(message, { status: request.status, path: ATTACHMENTS_PATH, method: 'POST' }))
    // Aborting a running request fires its own abort event, and that one rejects the promise
    // through cancel.
    signal.addEventListener('abort', () => request.abort())
    request.upload.addEventListener('progress', ({ lengthComputable, loaded, total }) => {
      // Without a known length the total is 0, and the division would give no usable share.
      if (lengthComputable) onProgress(loaded / total)
    })
    request.addEventListener('abort', cancel)
    request.addEventListener('error', () =>
      fail(text('Network error during upload. Please check your connection and try again.')),
    )
    // Load fires for refusals such as 400 or 500 too, so the status has to be checked here. A good
    // status is not enough either: the body must say success as well.
    request.addEventListener('load', () => {
      const { success, data, message } = recordOf(request.response)
      if (request.status < 300 && success === true)
        resolve(listOf(data).map((one) => textOf(recordOf(one).url)))
      else fail(textOf(message) || text('Upload failed ({status})'))
    })
    const form = new FormData()
    for (const file of files) form.append('files', file)
    // Headers can be set only after open. Content-Type is left to the browser, which must add the
    // boundary that separates the form's parts.
    request.open('POST', API_BASE_URL + ATTACHMENTS_PATH)
    request.responseType = 'json'
    request.setRequestHeader('Authorization', `Bearer ${getAuthToken()}`)
    request.setRequestHeader('X-Support-File-Count', String(files.length))
    request.send(form)
  })
}
