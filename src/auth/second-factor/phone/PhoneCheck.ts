/*
 * Holds the state behind the phone panel and the rules for moving between its steps. submitPhone
 * and resend both go through #requestCode, whose answer leads either to #expectCode, which opens
 * the code step, or to #keepStep, which gives back the chance to send. Sending and verifying share
 * #requests, and an answer whose signal was aborted meanwhile changes nothing. An
 * IncomingCodeReader runs beside each send and writes into the same code field, so typing a code,
 * verifying and goTo stop it first.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { serverNow } from '@/lib/time/serverNow'
import { CODE_TEXTS } from '../../doorTexts'
import { CODE_LENGTH } from '../shared/CodeInput'
import { StepModel } from '../shared/StepModel'
import { IncomingCodeReader } from './IncomingCodeReader'
import { reasonOf } from './phoneFailure'
import { readInternationalPhone } from './readInternationalPhone'
import { readSendWindow, type SendWindow } from './sendWindow'

/**
 * Longer input is cut to this length, not refused; that goes for the initial number too.
 */
export const LONGEST_PHONE = 32

type PhoneStep = 'send' | 'phone' | 'code' | 'done'
type PhoneFocus = PhoneStep | 'alert'
export type PhoneAlert =
  | 'rateLimited'
  | 'tooEarly'
  | 'sendUnconfirmed'
  | 'resendUnconfirmed'
  | 'sendFailed'
  | 'verifyFailed'
  | 'verifyRateLimited'

interface RequestOptions {
  readonly signal: AbortSignal
}

/** "unconfirmed": the text may have gone out. */
export type SendOutcome = { readonly ok: true } | { readonly ok: false; readonly unconfirmed: true }

export interface PhoneCheckProps {
  readonly mode: 'challenge' | 'enroll'
  /** When enrolling: a number to begin with. */
  readonly initialPhone?: string
  /**
   * A time in milliseconds that also stands for one chance: after a resend has used it, the same
   * value allows no other.
   */
  readonly resendAfter?: number
  readonly sendAfter?: number
  /** Sends a code; the phone is null where the platform knows it. */
  readonly onRequestCode?: (phone: string | null, options: RequestOptions) => Promise<SendOutcome>
  readonly onVerifyCode?: (
    answer: { readonly code: string; readonly phone?: string },
    options: RequestOptions,
  ) => Promise<{ readonly ok: boolean }>
  readonly onCancel?: () => void
  readonly onRecovery?: () => void
}

export interface PhoneCheckState {
  readonly step: PhoneStep
  readonly phone: string
  /** The number that got the code, if it was typed here. */
  readonly codePhone: string | null
  readonly code: string
  readonly busyWith: 'sending' | 'verifying' | null
  readonly isSent: boolean
  /** Whether to show the human check. Asking for a text needs it, a code alone doesn't. */
  readonly needsHumanCheck: boolean
  /**
   * The latest resendAfter that a resend has used, 0 before the first.
   */
  readonly usedResendTime: number
  readonly fieldError: string
  readonly alert: PhoneAlert | null
  readonly isResent: boolean
  /** What gets the focus next; a new record each time. */
  readonly focus: { readonly on: PhoneFocus } | null
}

type SendResult = 'sent' | 'unconfirmed' | ReturnType<typeof reasonOf>

/**
 * Reasons not listed become "sendFailed". "too-early" gets here only from the code step, as
 * #mayBringCode takes it for a possible text elsewhere.
 */
const ALERT_OF: Partial<Record<SendResult, PhoneAlert>> = {
  'rate-limited': 'rateLimited',
  'too-early': 'tooEarly',
}

const NO_MESSAGES = { fieldError: '', alert: null, isResent: false } as const

/**
 * Leaves out isSent and usedResendTime, so starting over doesn't forget a text that went out or a
 * chance already used.
 */
const firstStep = ({ mode, initialPhone = '' }: PhoneCheckProps) => ({
  step: mode === 'enroll' ? ('phone' as const) : ('send' as const),
  phone: initialPhone.trim().slice(0, LONGEST_PHONE),
  codePhone: null,
  code: '',
  busyWith: null,
  needsHumanCheck: true,
  ...NO_MESSAGES,
})

/** Proves a phone with a code by text message: number, sending with its waits, code. It knows no endpoints. */
export class PhoneCheck extends StepModel<PhoneCheckProps, PhoneCheckState> {
  readonly #requests = createStillWanted()
  readonly #reader = new IncomingCodeReader((code, filling) => {
    if (filling === 'always' || !this.state.code) this.change({ code, fieldError: '' })
  })

  constructor(props: PhoneCheckProps) {
    super(props, { ...firstStep(props), isSent: false, usedResendTime: 0, focus: null })
  }

  /**
   * Leaves busyWith as it is; #startOver resets it afterwards.
   */
  readonly end = (): void => {
    this.#requests.end()
    this.#reader.stop()
  }

  readonly readWindow = (nowMs = serverNow()): SendWindow => {
    const { resendAfter = 0, sendAfter = 0 } = this.props
    return readSendWindow({ resendAfter, sendAfter, ...this.state }, nowMs)
  }

  readonly typePhone = (phone: string): void => {
    if (!this.state.busyWith) this.change({ phone: phone.slice(0, LONGEST_PHONE), fieldError: '' })
  }

  /**
   * Typing is allowed while a text is being sent. Stopping the reader keeps a code that arrives
   * later from replacing the typed one.
   */
  readonly typeCode = (code: string): void => {
    if (this.state.busyWith === 'verifying') return
    this.#reader.stop()
    this.change({ code, fieldError: '' })
  }

  /** Sends a code to the phone on file or to the typed number. */
  readonly submitPhone = (): void => {
    if (!this.#canSend()) return
    if (this.props.mode === 'challenge') return void this.#requestCode(null)
    const phone = readInternationalPhone(this.state.phone)
    if (phone) void this.#requestCode(phone)
    else this.change({ ...NO_MESSAGES, fieldError: CODE_TEXTS.invalidNumber, focus: { on: 'phone' } })
  }

  readonly resend = (): void => {
    const { codePhone, isSent } = this.state
    // When enrolling, codePhone is null after goTo('phone'), so there is no number to resend to
    // until a new one is submitted.
    if (isSent && this.#canSend() && (codePhone || this.props.mode === 'challenge')) {
      void this.#requestCode(codePhone)
    }
  }

  readonly verify = async (): Promise<void> => {
    const { step, code, codePhone, busyWith } = this.state
    const { onVerifyCode } = this.props
    if (busyWith || step !== 'code' || !onVerifyCode) return
    if (code.length !== CODE_LENGTH) {
      this.change({ ...NO_MESSAGES, fieldError: CODE_TEXTS.codeLength, focus: { on: 'code' } })
      return
    }
    // Otherwise a code arriving during the check could change the field under it.
    this.#reader.stop()
    const signal = this.#requests.begin()
    this.change({ ...NO_MESSAGES, busyWith: 'verifying' })
    // The phone goes along only if it was typed here; null means the platform knows it.
    const answer = codePhone === null ? { code } : { phone: codePhone, code }
    const failure = await onVerifyCode(answer, { signal }).then(
      ({ ok }) => (ok ? null : 'unknown'),
      (error: unknown) => reasonOf(error),
    )
    if (signal.aborted) return
    if (failure === null) {
      this.change({
        step: 'done',
        phone: '',
        codePhone: null,
        code: '',
        busyWith: null,
        focus: { on: 'done' },
      })
    } else {
      // A wrong code is reported at the field, without an alert. An answer with ok false counts as
      // "unknown" and ends as "verifyFailed". Each failure empties the code.
      const limited = failure === 'rate-limited' ? 'verifyRateLimited' : 'verifyFailed'
      this.change({
        fieldError: failure === 'wrong-code' ? CODE_TEXTS.wrongSmsCode : '',
        alert: failure === 'wrong-code' ? null : limited,
        code: '',
        busyWith: null,
        focus: { on: 'code' },
      })
    }
  }

  readonly goTo = (step: 'send' | 'phone' | 'code'): void => {
    if (this.state.busyWith) return
    this.#reader.stop()
    const codePhone = step === 'phone' ? null : this.state.codePhone
    this.change({
      ...NO_MESSAGES,
      step,
      codePhone,
      code: '',
      needsHumanCheck: step !== 'code',
      focus: { on: step },
    })
  }

  /** Closing never counts as passing: the page decides what it means. */
  readonly close = (): void => {
    this.#startOver()
    this.props.onCancel?.()
  }

  readonly recover = (): void => {
    this.#startOver()
    this.props.onRecovery?.()
  }

  #startOver(): void {
    this.end()
    // After success the step stays "done"; otherwise the panel returns to its first step.
    this.change(this.state.step === 'done' ? { busyWith: null } : firstStep(this.props))
  }

  #canSend(): boolean {
    return !this.state.busyWith && !!this.props.onRequestCode && this.readWindow().at === 'open'
  }

  async #requestCode(phone: string | null): Promise<void> {
    // Read before the change below overwrites it, because #keepStep needs the old value. With
    // usedResendTime 0 and resendAfter 5000, a resend stores 5000, and a refusal puts 0 back.
    const { isSent: isResend, usedResendTime } = this.state
    const { onRequestCode, resendAfter = 0 } = this.props
    if (!onRequestCode) return
    const signal = this.#requests.begin()
    // Set before the await, so a second press finds busyWith and sends nothing. A first send
    // empties the code; a resend keeps what was typed.
    this.change({
      ...NO_MESSAGES,
      busyWith: 'sending',
      needsHumanCheck: true,
      ...(isResend ? { usedResendTime: Math.max(usedResendTime, resendAfter) } : { code: '' }),
    })
    // Listening begins before the request, as the text can arrive before the answer does. The
    // reader holds such a code until release.
    this.#reader.start()
    const result = await onRequestCode(phone, { signal }).then(
      (outcome): SendResult => (outcome.ok ? 'sent' : 'unconfirmed'),
      (error: unknown) => reasonOf(error),
    )
    if (signal.aborted) return
    if (this.#mayBringCode(result, isResend)) {
      this.#expectCode(phone, { isResend, isSure: result === 'sent' })
    } else {
      this.#keepStep(result, { isResend, usedResendTime })
    }
  }

  #mayBringCode(result: SendResult, isResend: boolean): boolean {
    // The server knows of an earlier text that this page doesn't, so the answer to that was lost.
    if (result === 'too-early') return this.state.step !== 'code'
    // A resend that fails for an unknown reason may still have sent a text. On a first send the
    // same reason counts as a failure.
    return result === 'sent' || result === 'unconfirmed' || (isResend && result === 'unknown')
  }

  /** A text is on its way, or may be: its code can be entered. */
  #expectCode(phone: string | null, { isResend, isSure }: { isResend: boolean; isSure: boolean }) {
    const doubt = isResend ? 'resendUnconfirmed' : 'sendUnconfirmed'
    this.change({
      step: 'code',
      codePhone: phone,
      isSent: true,
      busyWith: null,
      needsHumanCheck: false,
      isResent: isSure && isResend,
      alert: isSure ? null : doubt,
      focus: { on: isSure ? 'code' : 'alert' },
    })
    // Replaces digits typed before the send. Typing during it has stopped the reader, and then
    // this does nothing.
    this.#reader.release('always')
  }

  /** No text went out. What was typed stays, and the chance to ask for a text comes back. */
  #keepStep(reason: SendResult, { isResend, usedResendTime }: { isResend: boolean; usedResendTime: number }) {
    // After a refused resend, the code of an earlier text may still come, but it may fill only an
    // empty field.
    if (isResend) this.#reader.release('if-empty')
    else this.#reader.stop()
    // In the code step the human check appears only if it was the reason; in the other steps it
    // stays.
    const needsHumanCheck = reason === 'human-check' || this.state.step !== 'code'
    this.change({ busyWith: null, usedResendTime, needsHumanCheck })
    if (reason === 'human-check') return
    // Only the phone step can show this at the number field. Elsewhere the same reason becomes the
    // "sendFailed" alert.
    if (reason === 'phone-rejected' && this.state.step === 'phone') {
      this.change({ fieldError: CODE_TEXTS.phoneRejected, focus: { on: 'phone' } })
      return
    }
    this.change({ alert: ALERT_OF[reason] ?? 'sendFailed', focus: { on: 'alert' } })
  }
}
