/*
 * Holds the draft of a support ticket written during a call and sends it. Edits to fields and
 * files clear the last message; submit checks the draft, sends it with an idempotency key, and
 * then either claims the files or leaves a remark in the state. The running request serves as lock
 * and identity: while it is set, field edits and further submits are ignored, and an answer to a
 * request that is no longer current is dropped. Closing aborts what is running and resets
 * everything, unless the outcome of a request is unknown.
 */
import { statusOf } from '@/lib/api/ApiError'
import { authApi } from '@/lib/api/authApi'
import { isRetryableUploadError } from '@/lib/api/integrations/uploads'
import { createRequestKeys } from '@/lib/api/requestKeys'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import { getAuthToken } from '@/lib/session/tokenStore'
import { SupportAttachments } from '../attachments/SupportAttachments'
import { type CreatedTicket, createSupportTicket, type TicketDraft } from '../supportApi'
import { type TicketErrors, type TicketForm, trimTicketForm, validateTicketFields } from '../ticketForm'

const IN_CALL_SUPPORT_DEFAULTS: TicketForm = { category: 'technical', subject: '', description: '' }
export const SUPPORT_SUBMIT_TIMEOUT_MS = 20_000
const SUPPORT_SUBMIT_WITH_FILES_TIMEOUT_MS = 110_000

/**
 * watchSignIn recognises this message and the next by comparing text, so they must be set from
 * these constants.
 */
const SUPPORT_SIGN_IN_REQUIRED_MESSAGE = text('Please sign in to submit a support ticket from this room.')
const SUPPORT_SIGN_IN_STILL_MISSING_MESSAGE = text('We still do not see an active sign-in in this call.')
const SIGN_IN_EXPIRED = text('Your sign-in has expired. Verify an active sign-in to submit this ticket.')
const STILL_CONFIRMING = text(
  'We are still confirming your support request. You can retry safely without creating a duplicate ticket.',
)

/** Messages about the draft. They are dropped when the panel closes. */
interface Remarks {
  /** An English sentence. */
  message: string
  errors: TicketErrors
  showsFallback: boolean
  /**
   * Set by a 401 for the token still in use, or by a failed recheck. A new token alone doesn't
   * lift it: that takes a successful recheck or closing the panel.
   */
  isExpired: boolean
  isChecking: boolean
}

/**
 * Leaves out the form and isUnconfirmed, so patching this in on close can't lose a draft that must
 * be kept.
 */
const NO_REMARKS: Remarks = {
  message: '',
  errors: {},
  showsFallback: false,
  isExpired: false,
  isChecking: false,
}

/**
 * The ticket that somebody writes during a call. If the answer to a request was lost, the draft
 * outlives the panel. It is sent under the same key until it is edited.
 */
export class InCallTicket {
  readonly attachments = new SupportAttachments()
  readonly state = createLiveRecord({
    ...NO_REMARKS,
    form: IN_CALL_SUPPORT_DEFAULTS,
    hasToken: getAuthToken() !== '',
    isSubmitting: false,
    /** The answer to the last request was lost. The draft then outlives the panel. */
    isUnconfirmed: false,
  })
  readonly #signInChecks = createStillWanted()
  /**
   * Replaced only when the draft is reset, so resending an unconfirmed draft asks the same source
   * for its key.
   */
  #keys = createRequestKeys('support')
  /**
   * Not null exactly while a request is running.
   */
  #request: AbortController | null = null

  constructor() {
    // Fires on every change of the list, upload progress included, so any of these also ends the
    // unconfirmed state.
    this.attachments.entries.subscribe(() => this.#edited())
  }

  change(field: keyof TicketForm, value: string) {
    // Ignoring edits keeps the visible draft equal to what was sent, which matters if it has to be
    // sent again.
    if (this.#request) return
    const { form, errors } = this.state.get()
    this.state.patch({ form: { ...form, [field]: value }, errors: { ...errors, [field]: undefined } })
    this.#edited()
  }

  /** Returns the ticket once the server has confirmed it, and null in every other case. */
  async submit(roomSlug: string): Promise<Partial<CreatedTicket> | null> {
    // Read once, so the check, the request and the later comparison after a 401 all concern the
    // same token.
    const authToken = getAuthToken()
    if (this.#request || !this.#mayBeSent(authToken)) return null
    const attachments = this.attachments.uploaded()
    const fields: TicketDraft = {
      ...trimTicketForm(this.state.get().form),
      surface: 'in_call',
      room_slug: roomSlug,
      attachments,
    }
    // Set before the first await, so a second submit finds it and returns null.
    const request = (this.#request = new AbortController())
    const limitMs = attachments.length > 0 ? SUPPORT_SUBMIT_WITH_FILES_TIMEOUT_MS : SUPPORT_SUBMIT_TIMEOUT_MS
    // With one file attached the abort comes after 110 seconds, without files after 20. The timer
    // leaves #request in place, so the catch block still reports the result; close clears it, and
    // the late answer is ignored.
    const timer = setTimeout(() => request.abort(), limitMs)
    this.state.patch({ isSubmitting: true, message: '', errors: {}, showsFallback: false })
    try {
      const options = {
        signal: request.signal,
        timeoutMs: null,
        idempotencyKey: this.#keys.keyFor(fields),
        authToken,
      }
      const ticket = await createSupportTicket(fields, options)
      // The panel was closed in the meantime. Going on would claim files and change the state of a
      // draft that this answer no longer concerns.
      if (this.#request !== request) return null
      this.state.patch({ isUnconfirmed: false })
      // Must happen before the caller closes the panel, because close discards unclaimed files and
      // would delete those the ticket now owns.
      this.attachments.claimAttachments()
      // Null means failure to the caller, so a success without content becomes an empty object.
      return ticket ?? {}
    } catch (error) {
      if (this.#request !== request) return null
      if (isRetryableUploadError(error)) this.#keepDraft()
      // Only the timer can have aborted at this point, since a request aborted by close has
      // already returned above.
      this.state.patch(request.signal.aborted ? { message: STILL_CONFIRMING } : remarkOn(error, authToken))
      return null
    } finally {
      clearTimeout(timer)
      // After close, the field may already hold a newer request, which this one must not end.
      if (this.#request === request) this.#endRequest()
    }
  }

  /** Notices a sign-in or sign-out in another tab. */
  watchSignIn() {
    const hasToken = getAuthToken() !== ''
    const { message, isExpired } = this.state.get()
    const asksForSignIn = [SUPPORT_SIGN_IN_REQUIRED_MESSAGE, SUPPORT_SIGN_IN_STILL_MISSING_MESSAGE].some(
      (one) => one === message,
    )
    // Only the two requests to sign in are cleared once a token appears; other messages stay.
    // Spreading false adds nothing.
    this.state.patch({ hasToken, ...(hasToken && !isExpired && asksForSignIn && { message: '' }) })
  }

  async recheckSupportSignIn() {
    const check = this.#signInChecks.begin()
    const authToken = getAuthToken()
    if (!authToken) {
      if (!this.state.get().isExpired) this.state.patch({ message: SUPPORT_SIGN_IN_STILL_MISSING_MESSAGE })
      return
    }
    this.state.patch({ isChecking: true })
    const isExpired = await authApi.me({ authToken }).then(
      () => false,
      () => true,
    )
    // Closing the panel ends the check, and it has already reset isChecking.
    if (check.aborted) return
    const message = isExpired
      ? text(
          'Your sign-in is still expired. To protect this call, sign in after the meeting and then contact support.',
        )
      : ''
    // The verdict holds only for the token that was asked about. If another was stored meanwhile,
    // just the waiting state ends.
    this.state.patch({ isChecking: false, ...(getAuthToken() === authToken && { isExpired, message }) })
  }

  /** The panel has closed. */
  close() {
    this.#signInChecks.end()
    if (this.#request) {
      this.#request.abort()
      // The request may have reached the server before the abort, so the draft and its files are
      // kept.
      this.#keepDraft()
      this.#endRequest()
    }
    this.state.patch(NO_REMARKS)
    // Unconfirmed drafts stop here with their form, files and key source intact.
    if (this.state.get().isUnconfirmed) return
    this.#keys = createRequestKeys('support')
    this.attachments.discard()
    this.state.patch({ form: IN_CALL_SUPPORT_DEFAULTS })
  }

  #mayBeSent(authToken: string): boolean {
    const { form, isExpired } = this.state.get()
    // Returns false so that a check can refuse in one expression. The default empty errors also
    // clear marks left by an earlier attempt.
    const refuse = (message: string, errors: TicketErrors = {}) => {
      this.state.patch({ message, errors })
      return false
    }
    if (isExpired) return refuse(SIGN_IN_EXPIRED)
    if (!authToken) return refuse(SUPPORT_SIGN_IN_REQUIRED_MESSAGE)
    // Validates the trimmed form, the same shape that submit sends.
    const errors = validateTicketFields(trimTicketForm(form))
    if (Object.keys(errors).length > 0) return refuse(text('Please correct the highlighted fields.'), errors)
    return (
      this.attachments.areAllUploaded() ||
      refuse(text('Please wait for uploads to finish and remove any failed attachments, then submit again.'))
    )
  }

  #edited() {
    // An edited draft is no longer the one whose answer was lost, so closing the panel now resets
    // it.
    this.state.patch({ message: '', isUnconfirmed: false })
  }

  #keepDraft() {
    // The flag makes close keep the draft, while preserveAttachments forgets the uploaded URLs so
    // that a later discard doesn't delete them. That call leaves the entries alone, so #edited
    // isn't triggered and the flag survives.
    this.state.patch({ isUnconfirmed: true })
    this.attachments.preserveAttachments()
  }

  #endRequest() {
    this.#request = null
    this.state.patch({ isSubmitting: false })
  }
}

/**
 * Turns a failed request into a change of the remarks. A 503 shows the fallback notice without a
 * message. A 401 means an expired sign-in only if the token sent is still the stored one: if A was
 * sent and B is stored now, the user is asked to try again.
 */
function remarkOn(error: unknown, sentToken: string): Partial<Remarks> {
  const status = statusOf(error)
  if (status === 503) return { showsFallback: true }
  if (status === 401) {
    return getAuthToken() === sentToken
      ? { isExpired: true, message: SIGN_IN_EXPIRED }
      : {
          message: text('Your sign-in changed while we submitted. Please try again with the active sign-in.'),
        }
  }
  const reason = error instanceof Error ? error.message : ''
  // An error with an empty message, or a thrown value that isn't an Error, gets the general
  // sentence.
  return { message: reason || text('Unable to submit your support ticket. Please try again.') }
}
