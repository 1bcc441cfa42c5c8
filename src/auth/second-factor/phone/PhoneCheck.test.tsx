/*
 * Tests PhoneCheck without drawing a panel: each test calls its methods and reads the outcome with
 * get(). The helper open() leaves every request for a text pending until the test answers it, so
 * the state in between can be examined too. Fake timers hold the clock still, and stubCodeReader
 * plays the browser's part in handing over a received code.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { HumanVerificationError } from '../../human-verification/HumanVerificationError'
import { PhoneCheck, type PhoneCheckProps, type SendOutcome } from './PhoneCheck'
import { PhoneFailure } from './phoneFailure'

const SENT: SendOutcome = { ok: true }
const UNSURE: SendOutcome = { ok: false, unconfirmed: true }
const TOO_EARLY = new PhoneFailure('too-early', '')

/** Calls whose answers a test gives when it wants. */
function open(props: Partial<PhoneCheckProps> = {}) {
  const sends: { phone: string | null; answer: (outcome: SendOutcome | Error) => Promise<void> }[] = []
  const onRequestCode: PhoneCheckProps['onRequestCode'] = (phone) =>
    new Promise((resolve, reject) => {
      // An Error rejects the request, anything else resolves it. Advancing by 0 ms lets the
      // waiting promise callbacks run, so the new state can be read right after the await.
      const answer = async (outcome: SendOutcome | Error) => {
        if (outcome instanceof Error) reject(outcome)
        else resolve(outcome)
        await vi.advanceTimersByTimeAsync(0)
      }
      sends.push({ phone, answer })
    })
  // The resend time is already past, so another text may be requested as soon as the first is
  // confirmed. A test's own props come last and win.
  const given = { mode: 'challenge', onRequestCode, resendAfter: Date.now() - 1, ...props } as const
  return { check: new PhoneCheck(given), sends, given }
}

async function openWithCode(props?: Partial<PhoneCheckProps>) {
  const opened = open(props)
  opened.check.submitPhone()
  await opened.sends[0]!.answer(SENT)
  return opened
}

/** A phone that hands the code of its next text message to the page. */
function stubCodeReader() {
  // Does nothing until the reader calls get(), so a text must have been requested before a code
  // can be received.
  let receive: (credential: { code: string }) => void = () => {}
  const get = () => new Promise((resolve) => (receive = resolve))
  vi.stubGlobal('isSecureContext', true)
  vi.stubGlobal('OTPCredential', class {})
  vi.stubGlobal('navigator', { credentials: { get } })
  return async (code: string) => {
    receive({ code })
    await vi.advanceTimersByTimeAsync(0)
  }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('asks for one more text for each time that the platform names', async () => {
  const { check, sends, given } = await openWithCode()
  check.resend()
  await sends[1]!.answer(SENT)
  check.resend()
  // The second text used up the resend time, so this press sends nothing. Only the later time
  // given to follow() opens a new chance.
  expect(sends).toHaveLength(2)
  check.follow({ ...given, resendAfter: Date.now() })
  check.resend()
  expect(sends).toHaveLength(3)
})

it.each([
  ['a rate limit', new PhoneFailure('rate-limited', '')],
  ['a press that came too early', TOO_EARLY],
  ['the human check', new HumanVerificationError()],
])('gives the chance of another text back after %s, and keeps what was typed', async (_, failure) => {
  const { check, sends } = await openWithCode()
  check.typeCode('123')
  check.resend()
  await sends[1]!.answer(failure)
  expect(check.get()).toMatchObject({ step: 'code', code: '123', busyWith: null })
  // This goes through only because the failed send restored the earlier usedResendTime.
  check.resend()
  expect(sends).toHaveLength(3)
})

it.each([
  ['nobody confirmed it', UNSURE],
  ['its answer got lost', TOO_EARLY],
])('takes a code where a text may have gone out although %s', async (_, outcome) => {
  // No code step is open yet, so even "too early" means that some earlier text may exist.
  const { check, sends } = open()
  check.submitPhone()
  await sends[0]!.answer(outcome)
  expect(check.get()).toMatchObject({ step: 'code', alert: 'sendUnconfirmed' })
})

it('fills in the code of the text message once the text is known to be sent', async () => {
  const receive = stubCodeReader()
  const { check, sends } = open()
  check.submitPhone()
  await receive('123456')
  expect(check.get().code).toBe('')
  await sends[0]!.answer(SENT)
  expect(check.get().code).toBe('123456')
})

it('never replaces what somebody types by the code of the text message', async () => {
  const receive = stubCodeReader()
  const { check } = await openWithCode()
  // Typing stops the reader. The stub ignores the abort signal, so the code still arrives and the
  // reader has to drop it.
  check.typeCode('98')
  await receive('123456')
  expect(check.get().code).toBe('98')
})

it('sends to the number in its full form, and to no other', () => {
  const { check, sends } = open({ mode: 'enroll' })
  for (const typed of ['201 555 0123', '+0 201 555 0123', '+44 20', '']) {
    check.typePhone(typed)
    check.submitPhone()
    expect(check.get().fieldError).not.toBe('')
  }
  check.typePhone('+44 (0)20 7946-0958')
  check.submitPhone()
  // One entry proves that the four refused inputs sent nothing.
  expect(sends.map(({ phone }) => phone)).toEqual(['+442079460958'])
})

it('forgets an answer that comes after closing', async () => {
  const onCancel = vi.fn()
  const { check, sends } = open({ mode: 'enroll', onCancel })
  check.typePhone('+12015550123')
  check.submitPhone()
  check.close()
  await sends[0]!.answer(SENT)
  expect(onCancel).toHaveBeenCalledOnce()
  expect(check.get()).toMatchObject({ step: 'phone', isSent: false, busyWith: null })
})
