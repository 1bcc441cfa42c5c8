/*
 * Fetches a registrant's join link, copies it and has it mailed, and keeps the progress in a live
 * record for a dialog to render. `open` gets the link and goes straight on to `copy`; `mail` is a
 * separate request. `open` and `copy` each begin a step and drop their result once its signal is
 * aborted, and `close` ends the steps. Failures of the link, and refusals while mailing, end in
 * showFailure.
 */
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { translate } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import type { RegistrantActionResult } from '../model/outcomes'
import { displayNameOf, type Registrant } from '../model/registrant'
import { joinLinkEmailErrorMessage, joinLinkErrorMessage, readLinkFailure } from './joinLinkErrors'

/**
 * Two waits allow three requests at most: a lasting 503 is asked again after 500 ms and after
 * another 1,500 ms, then thrown.
 */
const RETRY_DELAYS_MS = [500, 1_500]

export interface JoinLinkOptions {
  webinarId: string
  registrant: Registrant
  /** A link that is known already. */
  initialJoinUrl?: string
  /** The browser has already refused to copy without a press. */
  clipboardBlocked?: boolean
  onCopied?: (email: string) => void
  onRefused?: (email: string) => void
  onEmailed?: (email: string, isQueued: boolean) => void
}

export type MailState =
  | { at: 'idle' | 'sending' | 'queued' | 'captured' }
  | { at: 'sent'; time: Date }
  | { at: 'error'; message: string }

interface JoinLinkState {
  /**
   * 'error' may be tried again, 'refused' is final.
   */
  link: { at: 'loading' } | { at: 'ready'; url: string } | { at: 'error' | 'refused'; message: string }
  clipboard: 'untried' | 'copied' | 'blocked'
  mail: MailState
}

/** Asks again after a network error or a fault of the server, for as long as the link is wanted. */
async function fetchLink(
  webinarId: string,
  email: string,
  signal: AbortSignal,
  attempt = 0,
): Promise<string> {
  try {
    const answer = await webinarsApi.getRegistrantJoinLink<{ joinUrl?: string; message?: string }>(
      webinarId,
      email,
    )
    // An answer without a link is a failure too, and takes the same path as a failed request.
    if (!answer.joinUrl) throw new Error(answer.message)
    return answer.joinUrl
  } catch (error) {
    const { isNetworkError, status } = readLinkFailure(error)
    // Undefined once the delays are used up, which ends the retries.
    const delayMs = RETRY_DELAYS_MS[attempt]
    const mayPass = isNetworkError || status >= 500
    const isStillWanted = mayPass && delayMs !== undefined && (await wait(delayMs, signal))
    // Passes on the original error, also when the wait was cut short; `open` then checks its
    // signal before showing it.
    if (!isStillWanted) throw error
    return fetchLink(webinarId, email, signal, attempt + 1)
  }
}

/** One person's join link: getting it, copying it, and mailing it to them. */
export function createJoinLink(options: JoinLinkOptions) {
  const { webinarId, registrant, initialJoinUrl, clipboardBlocked } = options
  const email = registrant.email ?? ''
  const state = createLiveRecord<JoinLinkState>({
    link: { at: 'loading' },
    clipboard: 'untried',
    mail: { at: 'idle' },
  })
  // Shared by `open` and `copy`. `mail` begins no step, so its result is written whatever the
  // others do.
  const steps = createStillWanted()

  function showFailure(error: unknown) {
    const { isRefusal, status } = readLinkFailure(error)
    // Tells the caller that this person's link is out of reach, which is separate from whether the
    // message counts as final.
    if (isRefusal || [401, 403, 404, 409].includes(status)) options.onRefused?.(email)
    const { message, isFinal } = joinLinkErrorMessage(translate, error, displayNameOf(registrant))
    state.patch({ link: { at: isFinal ? 'refused' : 'error', message }, mail: { at: 'idle' } })
  }

  async function copy(url: string) {
    const signal = steps.begin()
    const isCopied = await copyTextWithFallback(url)
    // Checked before the state and the callback, so a copy that is no longer wanted reports
    // nothing.
    if (signal.aborted) return
    state.patch({ clipboard: isCopied ? 'copied' : 'blocked' })
    if (isCopied) options.onCopied?.(email)
  }

  async function open() {
    const signal = steps.begin()
    state.patch({ link: { at: 'loading' }, clipboard: 'untried', mail: { at: 'idle' } })
    try {
      // A link that is known already saves the request.
      const url = initialJoinUrl || (await fetchLink(webinarId, email, signal))
      if (signal.aborted) return
      state.patch({ link: { at: 'ready', url }, clipboard: clipboardBlocked ? 'blocked' : 'untried' })
      // Comes after the link is shown, so a blocked copy still leaves it on screen. If the browser
      // has refused before, no second attempt is made.
      if (!clipboardBlocked) await copy(url)
    } catch (error) {
      if (!signal.aborted) showFailure(error)
    }
  }

  async function mail() {
    state.patch({ mail: { at: 'sending' } })
    try {
      const answer = await webinarsApi.resendConfirmation<RegistrantActionResult>(webinarId, email)
      // A reply can arrive and still say no; throwing sends it through the same handling as a
      // failed request.
      if (answer.success === false) throw new Error(answer.message)
      state.patch({ mail: answer.queued ? { at: 'queued' } : { at: 'sent', time: new Date() } })
      options.onEmailed?.(email, answer.queued === true)
    } catch (error) {
      const { code, isRefusal } = readLinkFailure(error)
      // A refusal concerns the link itself, so it replaces the whole view; other failures stay
      // beside the mail button and leave the link usable.
      if (isRefusal) showFailure(error)
      else if (code === 'STUDIO_MAIL_CAPTURED') state.patch({ mail: { at: 'captured' } })
      else state.patch({ mail: { at: 'error', message: joinLinkEmailErrorMessage(translate, error) } })
    }
  }

  return { state, open, copy, mail, close: steps.end }
}
