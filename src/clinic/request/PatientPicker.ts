import type { HandoffPatient, HandoffPatients, WarmHandoff } from '@protocol/clinic'
import { askAgain } from '@/lib/async/askAgain'
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import {
  failureOf,
  listHandoffPatients,
  requestWarmHandoff,
  SOMETHING_WENT_WRONG,
  type SpecialistWish,
  warmHandoffErrorMessage,
} from '../handoffApi'

const POLL_MS = 16_000
const RECONNECT_POLL_MS = 8_000
const LONGEST_POLL_MS = 30_000
const SENDING_WINDOW_MS = 60_000
const ATTEMPT_MS = 8_000
const RETRY_PAUSE_MS = 500

const CALL_NOT_READY = ['room_not_live', 'doctor_not_present']
const SELECTION_FAILURES = ['patient_name_ambiguous', 'patient_selection_changed']
const MAIL_FAILURES = ['handoff_receipt_unavailable', 'handoff_email_failed']

interface PickerState extends HandoffPatients {
  /** `isAutomatic`: selected because nobody else was there. It ends when another person comes. */
  selection: { participantId: string; isAutomatic: boolean } | null
  isBusy: boolean
  /** An English sentence. */
  notice: string
}

const NOBODY = { patients: [], sessionId: '', selection: null }
const RESTING: PickerState = { ...NOBODY, isBusy: false, notice: '' }

function holds({ selection, sessionId }: PickerState, now: HandoffPatients): boolean {
  const patient = now.patients.find(({ participantId }) => participantId === selection?.participantId)
  return (
    now.sessionId === sessionId &&
    patient?.ambiguous === false &&
    !(selection?.isAutomatic && now.patients.length > 1)
  )
}

const pollPeriodOf = (patients: readonly HandoffPatient[]) =>
  patients.some(({ ambiguousReason }) => ambiguousReason === 'reconnecting') ? RECONNECT_POLL_MS : POLL_MS

/**
 * The doctor's choice of the patient, which follows the people in the call, and the request for a
 * specialist. The request goes on when its dialog closes; `tell` then says why it has failed.
 */
export class PatientPicker {
  readonly state = createLiveRecord<PickerState>(RESTING)
  readonly #visitId: string
  readonly #tell: (message: string) => void
  #isSending = false
  #isHidden = false
  /** Reading the list and sending a request abort each other. */
  readonly #work = createStillWanted()
  /** A selection has become invalid. From then on nobody is selected automatically. */
  #isStale = false
  #isLinkDown = false
  #readNow = () => {}

  constructor(visitId: string, tell: (message: string) => void) {
    this.#visitId = visitId
    this.#tell = tell
  }

  /** Reads who is in the call, again and again. `notice` appears with the first answer. */
  loadHandoffPatients(notice = '') {
    this.#isHidden = false
    const signal = this.#work.begin()
    this.state.set({ ...NOBODY, isBusy: true, notice: '' })
    this.#pollHandoffPatients(signal, notice)
  }

  /** To be called when the page comes back into view, or when somebody has joined or left. */
  readNow = () => this.#readNow()

  select(participantId: string) {
    this.state.patch({ selection: { participantId, isAutomatic: false }, notice: '' })
  }

  /** The dialog is closed. */
  hide = () => {
    this.#isHidden = true
    if (!this.#isSending) this.close()
  }

  /** The doctor has left the call. */
  close = () => {
    this.#work.end()
    this.state.set(RESTING)
  }

  /** Returns the request once the server has it; null when it has not, and the notice says why. */
  async sendSpecialistRequest(): Promise<WarmHandoff | null> {
    const { selection, sessionId, patients, isBusy } = this.state.get()
    if (!selection || !sessionId || isBusy) return null
    const signal = this.#work.begin()
    this.#isSending = true
    this.state.patch({ isBusy: true, notice: '' })
    const wish = {
      patientParticipantId: selection.participantId,
      patientSessionId: sessionId,
      patientChoiceIds: patients.map(({ participantId }) => participantId),
      requestId: crypto.randomUUID(),
    }
    try {
      const { handoff } = await this.#sendUntilAnswered(wish, signal)
      if (handoff?.handoffId) {
        this.state.patch({ isBusy: false })
        return handoff
      }
      this.#explain(SOMETHING_WENT_WRONG, signal)
    } catch (error) {
      if (signal.aborted) return null
      const hasChanged = SELECTION_FAILURES.includes(failureOf(error).code ?? '')
      this.#isStale ||= hasChanged
      if (!hasChanged) this.#explain(warmHandoffErrorMessage(error), signal)
      else if (this.#isHidden) this.#explain(text('Request not sent. People in the call changed.'), signal)
      else this.loadHandoffPatients(text('People in the call changed. Please check and confirm again.'))
    } finally {
      this.#isSending = false
    }
    return null
  }

  /** Says why a request was not sent: in the dialog, or by `tell` when the dialog is closed. */
  #explain(notice: string, signal: AbortSignal) {
    if (this.#isHidden) {
      this.close()
      this.#tell(notice)
    } else {
      this.state.patch({ isBusy: false, notice })
      this.#pollHandoffPatients(signal)
    }
  }

  async #sendUntilAnswered(wish: SpecialistWish, signal: AbortSignal) {
    const endsAt = Date.now() + SENDING_WINDOW_MS
    for (;;) {
      try {
        const timeoutMs = Math.max(1, Math.min(ATTEMPT_MS, endsAt - Date.now()))
        return await requestWarmHandoff(this.#visitId, wish, { signal, timeoutMs })
      } catch (error) {
        const { status, code = '' } = failureOf(error)
        const mayPass =
          !MAIL_FAILURES.includes(code) && (status === 0 || status >= 500 || CALL_NOT_READY.includes(code))
        if (!mayPass || Date.now() >= endsAt || !(await wait(RETRY_PAUSE_MS, signal))) throw error
      }
    }
  }

  #pollHandoffPatients(signal: AbortSignal, firstNotice = '') {
    this.#readNow = askAgain({
      signal,
      ask: async () =>
        document.hidden && !this.state.get().isBusy ? null : listHandoffPatients(this.#visitId, signal),
      onAnswer: (now) => {
        if (now && this.state.get().isBusy) this.#start(now, firstNotice)
        else if (now) this.#follow(now)
        return pollPeriodOf(this.state.get().patients)
      },
      onFailure: (error, failures) =>
        this.#mayAskAgainAfter(error) ? Math.min(LONGEST_POLL_MS, POLL_MS * 2 ** failures) : null,
    })
  }

  #start({ patients, sessionId }: HandoffPatients, notice: string) {
    const [only] = patients
    const isObvious = only && patients.length === 1 && !only.ambiguous && !this.#isStale
    const selection = isObvious ? { participantId: only.participantId, isAutomatic: true } : null
    this.state.set({ patients, sessionId, selection, notice, isBusy: false })
  }

  #follow(now: HandoffPatients) {
    const before = this.state.get()
    const { patients, sessionId } = now
    this.state.patch({ patients, sessionId })
    if (this.#isLinkDown)
      this.state.patch({
        notice: this.#isStale ? text('Connection restored. Please choose the patient again.') : '',
      })
    this.#isLinkDown = false
    if (!before.selection || holds(before, now)) return
    this.#isStale = true
    this.state.patch({
      selection: null,
      notice: text('People in the call changed. Please choose the patient again.'),
    })
  }

  #mayAskAgainAfter(error: unknown): boolean {
    const { status, code = '', retryable } = failureOf(error)
    const { selection, isBusy } = this.state.get()
    const isRefused = status >= 400 && status < 500 && status !== 429 && !retryable
    if (!isRefused && !isBusy && !CALL_NOT_READY.includes(code)) return true
    this.#isLinkDown = true
    this.#isStale ||= selection !== null
    this.state.patch({
      sessionId: '',
      selection: null,
      isBusy: false,
      notice: warmHandoffErrorMessage(error),
    })
    if (code === 'room_not_live') this.state.patch({ patients: [] })
    return code === 'doctor_not_present' || (!isRefused && code !== 'room_not_live')
  }
}
