/*
 * Exercises the state behind the signing page, again on a fake service but with fake timers, so
 * that polls, cool-downs and expiry can be traced to the millisecond. `open` starts a session,
 * lets its first load settle and reports the page as painted; `inMeeting` does the same with the
 * live API. Tests then move time with `pass`, announce changes through window events, and read the
 * outcome from `state()`, which fetches the current state at each call. The groups cover the link,
 * the mailed code and the meeting, and a last test covers the language of error messages.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { contractsError } from '../../core/client/errors'
import { localizedRecipientText, recipientErrorMessage } from '../messages'
import { COMPLETED, COPY_ID, detailsOf, fakeSigning, signatureBy, viewOf } from '../testing/fakeSigning'
import { createLiveSigningSession } from './createSigningSession'
import { SigningSession, type SigningSetup } from './SigningSession'
import { canSignNow, loadedCopyOf } from './signingState'

// `void` keeps the hook from returning the timer object.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The async variant also lets promises settle between timers. `pass()` without a time therefore
 * serves to finish requests that are already answered.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
/**
 * Without an id the event tells of a change without saying which copy it concerns.
 */
const tellChange = (copyId?: string) =>
  dispatchEvent(new CustomEvent('halvo:contracts-changed', { detail: { copyId } }))
const NO_ABORT = { signal: new AbortController().signal }

async function open(setup: SigningSetup) {
  const session = new SigningSession(setup)
  // Registered before the start, so the session is ended even if the test fails, and its timers
  // and listeners do not reach into the next test.
  onTestFinished(() => session.end())
  session.start()
  // The load has to be finished before painting is reported, or there would be no copy that the
  // report could refer to.
  await pass()
  session.notePainted()
  return { session, state: session.state.get }
}

/**
 * `more` comes last in the API, so a test can add an operation or replace one.
 */
const inMeeting = ({ setup, liveApi }: ReturnType<typeof fakeSigning>, more = {}) =>
  open({ ...setup, api: { ...liveApi, ...more }, createSession: createLiveSigningSession })

describe('by link', () => {
  it('allows no signing after a page could not be drawn, until a refresh has drawn it', async () => {
    const { session, state } = await open(fakeSigning().setup)
    session.noteDisplayFailed()
    // A later report of painting does not undo the failure; it takes a refresh and a new painting.
    session.notePainted()
    expect(canSignNow(state())).toBe(false)
    session.refresh()
    await pass()
    session.notePainted()
    expect(canSignNow(state())).toBe(true)
  })

  it('never takes the dialog away for a poll, not even for one that was on its way', async () => {
    const { setup, service, api } = fakeSigning()
    const { session, state } = await open(setup)
    service.view = viewOf({ signatures: [signatureBy('host')] })
    // Opens the dialog while the poll is being answered, the moment in which the result arrives
    // for a page that has changed its state.
    api.getRecipientStatus.mockImplementationOnce(async () => {
      session.openDialog()
      return service.view
    })
    await pass(120_000)
    expect(state().dialogKey).not.toBeNull()
    session.closeDialog()
    // Once the dialog is closed, the next poll brings the signature that was held back.
    await pass(40_000)
    expect(loadedCopyOf(state())?.view.signatures).toHaveLength(1)
  })

  it('is current as soon as the signer comes back to the page', async () => {
    const { setup, service } = fakeSigning()
    const { state } = await open(setup)
    service.view = viewOf({ signatures: [signatureBy('host')] })
    document.dispatchEvent(new Event('visibilitychange'))
    // 100 ms is far less than the 40 seconds that other tests allow for a poll, so the signature
    // must come from the return to the page.
    await pass(100)
    expect(loadedCopyOf(state())?.view.signatures).toHaveLength(1)
  })

  it('says so when nothing new arrives any more, because the time of the mailed code is over', async () => {
    const { setup, api } = fakeSigning()
    const { state } = await open(setup)
    // One unconfirmed poll may pass without a word, since the next can succeed. A demand for a new
    // code will not go away by itself, and so it leads to a notice.
    api.getRecipientStatus.mockRejectedValueOnce(contractsError('request_unconfirmed'))
    await pass(40_000)
    expect(state().notice).toBeNull()
    api.getRecipientStatus.mockRejectedValue(contractsError('code_verification_required'))
    await pass(40_000)
    expect(state().notice?.message).toMatch(/^Refresh the status/)
  })

  it('says that the signature is recorded when only the status could not be read', async () => {
    const { setup, api } = fakeSigning()
    const { session, state } = await open(setup)
    // Only reading the view fails; the command itself is accepted. The message must not sound as
    // if signing had failed, or the signer would try again.
    api.getRecipientView.mockRejectedValue(contractsError('request_unconfirmed'))
    await session.sign(detailsOf(), NO_ABORT)
    expect(state().notice?.message).toMatch(/^Your signature was recorded. The latest status/)
  })

  it('closes a signed copy when the page is left, for the next person at the computer may press "Back"', async () => {
    const { session, state } = await open(fakeSigning().setup)
    // The same event is sent before and after signing, to show that the signature makes the
    // difference.
    dispatchEvent(new Event('pagehide'))
    expect(loadedCopyOf(state()), 'who has not signed goes on').not.toBeNull()
    await session.sign(detailsOf(), NO_ABORT)
    dispatchEvent(new Event('pagehide'))
    expect(state()).toMatchObject({ content: { at: 'closed' }, isSigned: true })
  })

  it('says that the link was replaced while somebody signed, instead of asking for other details', async () => {
    const { setup, api } = fakeSigning()
    const getLinkRecovery = vi.fn().mockResolvedValue({ canRequest: false, requestedAt: null })
    const { session, state } = await open({ ...setup, api: { ...api, getLinkRecovery } })
    session.openDialog()
    const replaced = contractsError('signer_link_changed', 409)
    // Command and view are refused alike, so reloading cannot help either. The session turns to
    // link recovery and closes the dialog, while `sign` still rejects with the very same error.
    for (const request of [api.submitCommand, api.getRecipientView]) request.mockRejectedValue(replaced)
    await expect(session.sign(detailsOf(), NO_ABORT)).rejects.toBe(replaced)
    expect(state()).toMatchObject({ content: { at: 'recovery' }, dialogKey: null })
  })

  it('keeps the key of a proposal until its text changes', async () => {
    const { setup, api } = fakeSigning()
    const { session } = await open(setup)
    api.submitCommand.mockRejectedValue(contractsError('too_many_requests', 429))
    // The text is entered twice unchanged and then altered. The first two attempts share a key, so
    // the service can take them for one proposal; the third is a different proposal and gets a new
    // key.
    for (const text of ['Less rent', 'Less rent', 'No rent']) {
      session.editProposal({ text })
      await session.sendProposal()
    }
    const keys = api.submitCommand.mock.calls.map(([, { requestKey }]) => requestKey)
    expect(keys.map((key) => key === keys[0])).toEqual([true, true, false])
  })

  it('still says that a proposal was sent when the page loads the copy that it has changed', async () => {
    const { session, state } = await open(fakeSigning().setup)
    session.editProposal({ text: 'Less rent', isOpen: true })
    await session.sendProposal()
    // The first load after sending keeps the notice, as it merely fetches the change that the
    // proposal made. The second load clears it.
    await session.load()
    expect(state()).toMatchObject({
      notice: { message: expect.stringMatching(/^Your change proposal was recorded/) },
      proposal: { text: '', isOpen: false },
    })
    await session.load()
    expect(state().notice).toBeNull()
  })

  it('waits ten minutes for a queued mail, and after that only for news of its own copy', async () => {
    const { setup, api } = fakeSigning({ ...COMPLETED, finalCopyEmail: { status: 'queued' } })
    await open(setup)
    await pass(600_000)
    // More than 13 requests in 600 seconds means one at least about every 46 seconds.
    expect(api.getRecipientStatus.mock.calls.length).toBeGreaterThan(13)
    api.getRecipientStatus.mockClear()
    // News of another copy must cause no request, even over a further ten minutes.
    tellChange('another copy')
    await pass(600_000)
    expect(api.getRecipientStatus).not.toHaveBeenCalled()
    // Two announcements in a row, one for this copy and one without an id, must end in a single
    // request within 800 ms.
    tellChange(COPY_ID)
    tellChange()
    await pass(800)
    expect(api.getRecipientStatus).toHaveBeenCalledOnce()
  })

  it('offers a new link for an expired one, and a second try when that request fails', async () => {
    const { setup, api } = fakeSigning()
    api.getRecipientView.mockRejectedValue(contractsError('signer_link_expired', 410))
    const requestedAt = '2026-01-02T10:00:00Z'
    // Fails once and then succeeds, so the state passes from "failed" to "sent" without leaving
    // the recovery page.
    const requestNewLink = vi.fn().mockRejectedValueOnce(new Error()).mockResolvedValue({ requestedAt })
    const getLinkRecovery = vi.fn().mockResolvedValue({ canRequest: true, requestedAt: null })
    const { session, state } = await open({
      ...setup,
      api: { ...api, getLinkRecovery, requestNewLink },
    })
    await session.link?.requestNewLink()
    expect(state().content).toMatchObject({ at: 'recovery', request: 'failed' })
    await session.link?.requestNewLink()
    expect(state().content).toMatchObject({ request: 'sent', link: { requestedAt } })
  })
})

describe('the e-mail code', () => {
  async function atSecondStep() {
    const fake = fakeSigning()
    fake.api.getRecipientView.mockRejectedValueOnce(contractsError('code_verification_required', 401))
    const { session, state } = await open(fake.setup)
    await session.gate?.requestCode()
    // The six digits are mixed with a letter, a space and a hyphen, as a pasted code may be, and
    // can still be submitted.
    session.gate?.type('12a 34-56')
    return { ...fake, gate: session.gate, state }
  }

  it('is not asked for again during the cool-down, nor sent again once it was refused', async () => {
    const { gate, api, state } = await atSecondStep()
    // With 59.5 seconds gone, a new code is still refused, and the count of requests below stays
    // at one.
    await pass(59_500)
    await gate?.requestCode()
    api.verifyCode.mockRejectedValueOnce(contractsError('code_invalid', 400))
    await gate?.verify()
    // The second attempt has the same refused digits and sends nothing. Typing other digits makes
    // verifying possible again.
    await gate?.verify()
    expect([api.requestCode.mock.calls.length, api.verifyCode.mock.calls.length]).toEqual([1, 1])
    gate?.type('123457')
    await gate?.verify()
    await pass()
    expect(state().content.at).toBe('loaded')
  })

  it('can still be entered on a phone that has closed the page while its signer read it', async () => {
    const { api, setup } = fakeSigning()
    api.getRecipientView.mockRejectedValueOnce(contractsError('code_verification_required', 401))
    // The intro tells of a code that was already mailed and is valid for another 570 seconds. The
    // gate can therefore go straight to entering it, and `requestCode` on the gate leads to no
    // request to the API.
    const getSignerIntro = async () => ({
      contractName: 'Lease',
      senderName: 'Hana',
      senderCompany: '',
      brandColor: '#112233',
      maskedEmail: 'a•••@example.com',
      sentCode: { expiresInSeconds: 570, resendAfterSeconds: 30 },
    })
    const { session, state } = await open({ ...setup, api: { ...api, getSignerIntro } })
    await session.gate?.requestCode()
    expect(session.gate?.state.get().codeSentTo).toBe('a•••@example.com')
    session.gate?.type('123456')
    await session.gate?.verify()
    await pass()
    expect([state().content.at, api.requestCode.mock.calls]).toEqual(['loaded', []])
  })

  it('is refused without a request after its time', async () => {
    const { gate, api, state } = await atSecondStep()
    // After ten minutes the code has run out. The session knows this from its own clock, sends
    // nothing and returns to the step before a code was sent.
    await pass(600_000)
    await gate?.verify()
    expect(api.verifyCode).not.toHaveBeenCalled()
    expect([gate?.state.get().codeSentTo, state().notice?.message]).toEqual([
      '',
      'That code has expired. Request a new one.',
    ])
  })
})

describe('in a meeting', () => {
  it('saves a missing address first, and adds the signature without loading the document again', async () => {
    // These recipients have no address, which is why one must be saved before the command goes
    // out.
    const fake = fakeSigning({
      recipients: [
        { roleId: 'ada', name: 'Ada' },
        { roleId: 'host', name: 'Hana' },
      ],
    })
    const saveRecipientEmail = vi.fn(async () => ({ email: 'ada@example.com' }))
    const { session, state } = await inMeeting(fake, { saveRecipientEmail })
    session.openDialog()
    await session.sign(detailsOf(), NO_ABORT)
    expect(saveRecipientEmail).toHaveBeenCalledBefore(fake.api.submitCommand)
    // One read is the first load. The signature is added to the copy on display, so the document
    // is not fetched a second time.
    expect(fake.api.readDocumentPdf).toHaveBeenCalledOnce()
    expect(state()).toMatchObject({ isSigned: true, dialogKey: null })
    expect(session.liveSigner?.remembered?.name).toBe('Ada Lovelace')
  })

  it('opens no dialog on a copy that was amended meanwhile', async () => {
    const fake = fakeSigning()
    const { session, state } = await inMeeting(fake)
    // The copy changes after it was painted. Opening the dialog with a sync first must notice this
    // and ask for a review instead.
    fake.service.view = viewOf({ revision: 2 })
    await session.syncAndOpenDialog()
    expect(state()).toMatchObject({
      dialogKey: null,
      notice: { message: 'Review the updated contract before signing.' },
    })
  })

  it('signs only what stood there when the dialog opened, and else shows what has been added', async () => {
    const fake = fakeSigning()
    const { session, state } = await inMeeting(fake)
    session.openDialog()
    // The host signs with a value of their own after the dialog was opened, and the event gives
    // the session time to hear of it.
    fake.service.view = viewOf({ signatures: [{ ...signatureBy('host'), values: { theirs: '10,000' } }] })
    tellChange(COPY_ID)
    await pass(250)
    fake.api.submitCommand.mockRejectedValueOnce(contractsError('revision_changed', 409))
    await expect(session.sign(detailsOf(), NO_ABORT)).rejects.toMatchObject({ code: 'revision_changed' })
    // The command still states the number of signatures from when the dialog opened, 0 and not 1.
    // The service can thus refuse a signature given without sight of the new value.
    expect(fake.api.submitCommand.mock.lastCall?.[1]).toMatchObject({ readSignatures: 0 })
    expect(state()).toMatchObject({
      dialogKey: null,
      notice: { message: 'Review the updated contract before signing.' },
    })
  })

  it('tries ever more rarely for a signed PDF that cannot be read', async () => {
    const fake = fakeSigning(COMPLETED)
    const startedAt = Date.now()
    const seconds: number[] = []
    fake.api.readFinalPdf.mockImplementation(async () => {
      seconds.push(Math.round((Date.now() - startedAt) / 1000))
      throw contractsError('final_artifact_unavailable')
    })
    await inMeeting(fake)
    await pass(110_000)
    // The pauses are 3, 3, 6, 12, 24, 30 and 30 seconds: they double after the second and stop
    // growing at 30. The next attempt would come at 138, beyond the 110 seconds that pass here.
    expect(seconds).toEqual([0, 3, 6, 12, 24, 48, 78, 108])
  })
})

// Portuguese as the page's locale wins over a German browser. Under English the browser's language
// decides, and Finnish, for which there is no text, falls back to English.
it.each([
  ['pt-BR', 'de', /^Não foi/],
  ['en', 'fr-CA', /^Nous/],
  ['en', 'zh-TW', /^無法/],
  ['en', 'fi', /^We could not confirm/],
])('under %s, a browser in %s reads an unknown failure as %s', (locale, language, sentence) => {
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(language)
  // "constructor" is a name that plain objects inherit, so a careless lookup would find a function
  // there. It has to be treated like any other unknown code.
  expect(recipientErrorMessage('constructor', locale)).toBe(
    localizedRecipientText('request_unconfirmed', locale),
  )
  expect(recipientErrorMessage('constructor', locale)).toMatch(sentence)
})
