/*
 * Runs contract signing from end to end against one local platform that the tests share, with
 * clients that send contracts, open private links, sign, and read back views, mails and PDFs.
 * Contracts, mails and accounts outlive the test that made them. Only the clock and the planned
 * faults are reset in between, so a test that changes Ada's membership or an account's block
 * mostly puts it back itself, and mails are picked out by contract name. A signer's path is the
 * same throughout: a mailed code turns a link's token into a session, and a command with its own
 * request key signs. The final PDF is written after that command has been answered, so tests poll
 * for it.
 */
import { randomUUID } from 'node:crypto'
import { crc32 } from 'node:zlib'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { PNG } from 'pngjs'
import { afterAll, afterEach, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import type { ContractCommand, ContractSignValue } from '@protocol/contracts/records'
import { MINUTE_MS } from '@protocol/durations'
import { contractErrorCode } from '@/contracts/core/client/errors'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import * as apart from '../../ground/apart/runApart'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages, readSixDigits } from '../../testMailbox'
import { COPIES, type Copy } from '../copies/copyRecord'
import { PDFDocument, PDFName } from '../pdf/pdfLib'
import { makeSampleContract, sampleSignValue } from '../samples/sampleContract'
import { connectTestClients, freshKey, loseNextAnswer, type TestClients } from '../testing/connectTestClients'
import {
  drawTestSignature,
  openTestLink,
  readTestSigner,
  sendTestContract,
  signAsTestHost,
  signByTestLink,
} from '../testing/sendTestContract'
import { readSignature } from './readSignature'

/**
 * For waits on work that goes on after a request has been answered, such as writing the PDF. It
 * stays below the test timeout, so a wait that fails reports its own last error and not just that
 * the test took too long.
 */
const PATIENT = { timeout: 60_000, interval: 200 }

// Each PDF is written by a program of its own, which a busy machine takes ten seconds to start.
vi.setConfig({ testTimeout: 120_000 })

/**
 * One platform serves the whole run, so what a test leaves in its records or mailboxes is there
 * for the next one.
 */
let platform: TestPlatform
/**
 * Read this inside a test, not while the module loads: it is set in beforeAll, and the crash test
 * replaces it with a new connection.
 */
let host: TestClients

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  host = await connectTestClients(platform)
})
// This runs after a failed test too. Otherwise a clock left ahead would let the next test's codes
// and ten-minute links expire early, and an unused fault would swallow an answer there.
afterEach(async () => {
  await moveClock(0)
  await platform.call('DELETE', '/local/faults')
})
afterAll(() => platform.stop())

/**
 * Callers give the whole lead over real time, not a step to add: 16 minutes and then 18 means 18
 * minutes ahead, and 0 ends the lead.
 */
const moveClock = (aheadMs: number) => platform.call('POST', '/local/clock', { body: { aheadMs } })
/**
 * Keeps the mailbox's order. The tests here take index 0 as the newest mail.
 */
const subjectsFor = async (email: string) =>
  (await readMessages(platform, email)).map(({ subject }) => subject)
/**
 * Each call makes a new request key, so two calls are two requests even with equal values. To
 * repeat a request, as after a lost answer, keep the command and send that same object again.
 */
const signCommand = (value: ContractSignValue): ContractCommand => ({
  type: 'sign',
  requestKey: randomUUID(),
  revision: 1,
  value,
})

// The sequential setting is what the order rests on: the witness gets no mail and the host may not
// sign until those before them have signed.
it('takes two signers and the host in order, signs once when an answer is lost, and mails the signed PDF', async () => {
  const { recipient, manager, sender } = host
  const { copyId, template, signers } = await sendTestContract(sender, {
    roles: [
      { name: 'Client', kind: 'signer' },
      { name: 'Witness', kind: 'signer' },
      { name: 'Host', kind: 'host' },
    ],
    settings: { sequential: true },
  })
  // The default only satisfies the type checker, since two signer roles give two signers. If it
  // were ever used, the check for an empty mailbox below would fail, because the client has
  // already been mailed.
  const [client, witness = client] = signers
  expect((await readMessages(platform, client.email))[0]?.text).toContain(client.link)
  expect(await subjectsFor(witness.email)).toEqual([])
  expect(await manager.getHostSignEligibility(copyId)).toMatchObject({
    canSign: false,
    reason: 'waiting_for_other_signers',
  })

  const link = await openTestLink(platform.origin, client)
  const view = await recipient.getRecipientView(copyId, link)
  expect(await recipient.getRecipientStatus(copyId, link)).toEqual(view)
  // Searching the whole view as text finds the other signer's address in whatever field it might
  // appear.
  expect(JSON.stringify(view)).not.toContain(witness.email)
  await recipient.readDocumentPdf(copyId, { ...link, sha256: view.document.sha256 })
  // The picture has to be uploaded before signing, because the signed value refers to it only by
  // its hash and type.
  const image = await recipient.uploadSignatureImage(copyId, {
    ...link,
    requestKey: randomUUID(),
    blob: drawTestSignature(),
  })
  const value = sampleSignValue(template.fields, 'client', client.name, client.email)
  value.values['client:signature'] = { method: 'drawn', ...image }
  // Kept in a variable because the retry below must carry the same request key and the same value.
  const command = signCommand(value)

  // The answer is lost, not the request: the platform has signed, while the client knows only that
  // the outcome is unconfirmed.
  await loseNextAnswer(platform, '/sign/*/commands')
  await expect(recipient.submitCommand(copyId, command, link)).rejects.toMatchObject({
    code: 'request_unconfirmed',
  })
  // The same key with the same value gets the result of the first try. Had it counted as a new
  // request, the answer would be already_signed, as it is below.
  expect(await recipient.submitCommand(copyId, command, link)).toMatchObject({ status: 'partially_signed' })
  // The same key with another name is neither repeated nor signed. A key stands for one exact
  // content.
  const forged = { ...command, value: { ...value, legalName: 'Somebody Else' } } as ContractCommand
  await expect(recipient.submitCommand(copyId, forged, link)).rejects.toMatchObject({
    code: 'request_key_conflict',
  })
  // The value is unchanged but the key is new, so this is a second attempt to sign and is refused.
  await expect(recipient.submitCommand(copyId, signCommand(value), link)).rejects.toMatchObject({
    code: 'already_signed',
  })
  // Exactly one mail: the repeated command didn't invite the witness a second time.
  expect(await subjectsFor(witness.email)).toEqual(['Please review and sign Services agreement'])
  await expect(manager.downloadFinalCopyPdf(copyId)).rejects.toMatchObject({
    code: 'final_artifact_not_ready',
  })

  await signByTestLink(platform.origin, witness)
  const [news] = await readMessages(platform, 'host@example.com')
  // The count covers only those who sign by link. The host is named separately, which is why it
  // says 2 of 2 while a third signature is still to come.
  expect(news?.text).toMatch(/Signers who have signed: 2 of 2\.\s+Waiting for Demo Host\./)
  await manager.readHostSignatureImage(copyId, image.sha256)
  await signAsTestHost(sender, copyId)
  // Completion, the PDF and the mail that carries it don't come at the same moment. The callback
  // throws until all three are there, and waitFor then hands out the view that passed.
  const done = await vi.waitFor(async () => {
    const current = await recipient.getRecipientView(copyId, link)
    expect(current).toMatchObject({
      status: 'completed',
      artifact: { status: 'ready' },
      finalCopyEmail: { status: 'accepted' },
    })
    return current
  }, PATIENT)
  // Signatures are listed in the order in which they were made, which is the order of the roles in
  // a sequential contract.
  expect(done.signatures.map(({ roleId }) => roleId)).toEqual(['client', 'witness', 'host'])
  const pdf = await recipient.readFinalPdf(copyId, { ...link, revision: 1, artifact: done.artifact })
  // The manager's download has to be as large as the file that the client gets.
  expect(await manager.downloadFinalCopyPdf(copyId)).toMatchObject({
    size: pdf.size,
    sourcePages: 3,
    documentPages: 3,
  })
  expect((await readMessages(platform, client.email))[0]?.files).toMatchObject([
    { name: 'Services agreement SIGNED.pdf' },
  ])

  // Each call needs a fresh key, or the second address would arrive under the first one's request.
  const resend = (address: string) => manager.sendSignedCopy(copyId, { recipients: [address] }, freshKey())
  // Addresses are compared without regard to case. One that doesn't belong to the contract is
  // refused, so signed copies can't be sent to just anybody.
  expect(await resend(client.email.toUpperCase())).toMatchObject({ queued: 1 })
  await expect(resend('outsider@example.com')).rejects.toMatchObject({ code: 'recipient_not_available' })
})

/**
 * Adds a second version of the first page, without its words, that the file's table doesn't list:
 * only some programs read it.
 */
async function withSecondVersion(pdf: Uint8Array) {
  // This gets the reference to the page's content and not the content itself, so as text it reads
  // like "12 0 R".
  const contents = (await PDFDocument.load(pdf)).getPage(0).node.get(PDFName.of('Contents'))
  // Takes the two numbers and turns "12 0 R" into "12 0 obj", the heading under which a PDF
  // defines that same object.
  const object = `${/\d+ \d+/.exec(String(contents))?.[0]} obj`
  // The bytes are appended by hand because saving through the library would write a single version
  // of the object. The table still points to the first one, while a program that scans the file
  // for objects also meets this empty one.
  return Buffer.concat([pdf, Buffer.from(`\n${object}\n<< /Length 0 >>\nstream\n\nendstream\nendobj\n`)])
}

/**
 * Reads the text as a viewer would show it. Pages count from 1 here but from 0 in
 * withSecondVersion, so both mean the same page. Some items only mark structure and have no text,
 * hence the check for str.
 */
async function readFirstPage(pdf: Blob) {
  const shown = await getDocument({ data: new Uint8Array(await pdf.arrayBuffer()), verbosity: 0 }).promise
  onTestFinished(() => shown.destroy())
  const { items } = await (await shown.getPage(1)).getTextContent()
  return items.map((item) => ('str' in item ? item.str : '')).join(' ')
}

it('puts signatures under what the signers have read, even if a file contains two versions of a page', async () => {
  const { recipient, sender } = host
  const { copyId, signers } = await sendTestContract(sender, {
    roles: [{ name: 'Client', kind: 'signer' }],
    alter: withSecondVersion,
  })
  const link = await openTestLink(platform.origin, signers[0])
  const { document, fields } = await recipient.getRecipientView(copyId, link)
  // The view's document is spread into the request, so what is read here is the very document that
  // the signer is asked to sign.
  const read = await readFirstPage(await recipient.readDocumentPdf(copyId, { ...link, ...document }))
  const value = sampleSignValue(fields, 'client', 'Ada', signers[0].email)
  await recipient.submitCommand(copyId, signCommand(value), link)
  const { artifact } = await vi.waitFor(async () => {
    const current = await recipient.getRecipientView(copyId, link)
    expect(current.artifact?.status).toBe('ready')
    return current
  }, PATIENT)
  const signed = await readFirstPage(await recipient.readFinalPdf(copyId, { ...link, revision: 1, artifact }))
  // Looks for one sentence of the contract on the first page, in what was read before signing and
  // in the signed PDF.
  const [hasRead, hasSigned] = [read, signed].map((text) => text.includes('The client pays the fees'))
  // Either version of the page may be the one shown. What matters is that both readings agree: a
  // signer who saw the sentence must find it in the signed PDF, and one who saw an empty page must
  // not get words added.
  expect(hasSigned).toBe(hasRead)
})

it("opens the document only with the link's own code, and locks out people who guess", async () => {
  const { recipient, sender } = host
  const {
    copyId,
    signers: [signer],
  } = await sendTestContract(sender)
  const {
    signers: [other],
  } = await sendTestContract(sender)
  // Holds the token without a session, as for somebody who has the link but hasn't entered a code
  // yet.
  const link = { token: signer.token }
  const foreign = await openTestLink(platform.origin, other)
  // Turns success and refusal alike into a string, so that one comparison covers both and a call
  // that passes unexpectedly shows up as 'passed'.
  const codeOf = (asked: Promise<unknown>) =>
    asked.then(
      () => 'passed',
      ({ code }) => code,
    )

  // Tells whether a code is out and for how long it still counts. It is undefined before the first
  // request, after a lock and once the time is over.
  const readSentCode = async () => (await recipient.getSignerIntro(copyId, link)).sentCode
  expect(await recipient.getSignerIntro(copyId, link)).toMatchObject({ maskedEmail: 'c•••@client.example' })
  expect(await readSentCode()).toBeUndefined()
  // The platform's seal covers the copy's id, so a real token from another contract fits no party
  // of this one.
  expect(await codeOf(recipient.getSignerIntro(copyId, foreign))).toBe('invalid_signer_link')
  // A session belongs to the link that it was opened with. Next to this link's token, the other
  // contract's session counts as none.
  expect(await codeOf(recipient.getRecipientView(copyId, { ...link, session: foreign.session }))).toBe(
    'code_verification_required',
  )

  await recipient.requestCode(copyId, link)
  expect(await codeOf(recipient.requestCode(copyId, link))).toBe('code_rate_limited')
  expect((await readSentCode())?.expiresInSeconds).toBeGreaterThan(500)
  const code = await readSixDigits(platform, signer.email)
  // The guess must be wrong whatever code was mailed, so it gives way to 000001 if the real code
  // happens to be 000000.
  const wrong = code === '000000' ? '000001' : '000000'
  const answers = []
  // The guesses go in one after the other, since the answers depend on the count. Four are merely
  // wrong, the fifth locks, and the sixth is refused although it is the right code.
  for (const guess of [wrong, wrong, wrong, wrong, wrong, code])
    answers.push(await codeOf(recipient.verifyCode(copyId, guess, link)))
  expect(answers).toEqual([...Array(4).fill('code_invalid'), 'code_locked', 'code_locked'])
  expect(await readSentCode()).toBeUndefined()

  // After 16 minutes the lock is over, but so is the code's own time: the right code is now
  // expired instead of locked, and a new one can be asked for.
  await moveClock(16 * MINUTE_MS)
  expect(await codeOf(recipient.verifyCode(copyId, code, link))).toBe('code_expired')
  const opened = await openTestLink(platform.origin, signer)
  expect(await codeOf(recipient.getRecipientView(copyId, opened))).toBe('passed')
  const used = await readSixDigits(platform, signer.email)
  // The code that has just opened the link is accepted once more, for a client that never received
  // the answer. This lasts a minute at most, as the next line checks.
  expect(await codeOf(recipient.verifyCode(copyId, used, link)), 'the answer was lost').toBe('passed')
  expect((await readSentCode())?.expiresInSeconds).toBeLessThanOrEqual(60)
  // Two minutes after the code was used, the time for repeating it has run out.
  await moveClock(18 * MINUTE_MS)
  expect(await readSentCode()).toBeUndefined()
  expect(await codeOf(recipient.verifyCode(copyId, used, link))).toBe('code_expired')
  // The session was opened at 16 minutes, so it is now 124 minutes old and the platform asks for a
  // code again.
  await moveClock(140 * MINUTE_MS)
  expect(await codeOf(recipient.getRecipientView(copyId, opened))).toBe('code_verification_required')
})

// The second value goes in front of the signer's address for the renewal, and the third is the
// status or refusal that the signer then gets.
it.each([
  ['to the same address', '', 'partially_signed'],
  ['to another address', 'new.', 'signer_link_changed'],
])('tells somebody who signs while their link is renewed %s: %s%s', async (_, prefix, outcome) => {
  const { recipient, manager, sender } = host
  const {
    copyId,
    template,
    signers: [{ roleId, name, email, ...signer }],
  } = await sendTestContract(sender)
  const link = await openTestLink(platform.origin, { ...signer, copyId, email })
  const upload = { ...link, requestKey: randomUUID(), blob: drawTestSignature() }
  const image = await recipient.uploadSignatureImage(copyId, upload)
  const recipients = [{ roleId, email: prefix + email }]
  // The renewal comes after the signer has opened the link and uploaded a picture, but before they
  // sign. With the same address their open link goes on working; with another one it has been
  // replaced.
  await manager.renewCopyLink(
    copyId,
    { revision: 1, tokenGeneration: 1, expiresAt: null, recipients },
    freshKey(),
  )
  const value = sampleSignValue(template.fields, roleId, name, email)
  value.values['client:signature'] = { method: 'drawn', ...image }
  // Gives the contract's status on success and the error's code on refusal, so both rows compare a
  // plain string.
  const answer = await recipient
    .submitCommand(copyId, signCommand(value), link)
    .then(({ status }) => status, contractErrorCode)
  expect(answer).toBe(outcome)
})

it("gives a host who guesses a signer's code no further tries by new links, however the address is written", async () => {
  const { recipient, manager, sender } = host
  const {
    copyId,
    signers: [{ email, roleId }],
  } = await sendTestContract(sender)
  // One round of a host's guessing: renew the link to another spelling of the address, fetch the
  // new link as the host, ask for a code and try one.
  const tryCode = async (tokenGeneration: number, address: string) => {
    const renewal = { revision: 1, expiresAt: null, recipients: [{ roleId, email: address }] }
    await manager.renewCopyLink(copyId, { ...renewal, tokenGeneration }, freshKey())
    const asked = { token: sender.token, body: { revision: 1, roleId } }
    const { body } = await platform.call('POST', `/api/contracts-v1/copies/${copyId}/signer-link`, asked)
    // The token stands in the fragment, and slice(1) takes off the "#".
    const link = { token: new URL(body.url).hash.slice(1) }
    const refused = ({ code }: { code: string }) => code
    // The two calls run in this order, because a code has to be sent before a guess at it can
    // count.
    return [
      await recipient.requestCode(copyId, link).then(() => 'sent', refused),
      await recipient.verifyCode(copyId, '000000', link).catch(refused),
    ]
  }
  const answers = []
  // The number serves twice. It is the link generation that the renewal expects to replace, which
  // grows by one each round, and it is the tag that makes the address look new, as in name+3@.
  for (let generation = 1; generation <= 6; generation++)
    answers.push(await tryCode(generation, email.replace('@', `+${generation}@`)))
  // Shows rounds four to six. The fourth wrong guess is still just wrong, the fifth locks, and in
  // the sixth not even a code is sent. The count therefore follows the person's mailbox, not the
  // link or the spelling.
  expect(answers.slice(3)).toEqual([
    ['sent', 'code_invalid'],
    ['sent', 'code_locked'],
    ['code_locked', 'code_locked'],
  ])
})

it('takes only values that the signer’s own fields allow, and dates them in the signer’s zone', async () => {
  const { recipient, sender } = host
  const {
    copyId,
    template,
    signers: [signer],
  } = await sendTestContract(sender)
  const link = await openTestLink(platform.origin, signer)
  // This zone is 14 hours ahead of UTC, so for most of the day its date differs from the UTC date,
  // and a date taken from the wrong zone is noticed.
  const good = {
    ...sampleSignValue(template.fields, 'client', signer.name, signer.email),
    timeZone: 'Pacific/Kiritimati',
  }
  // Changes single values and keeps the other good ones, so that a case fails for its own reason
  // and not for a missing field.
  const withValues = (values: object) => ({ values: { ...good.values, ...values } })
  const cases: [string, object][] = [
    ['invalid_signing_details', { consent: false }],
    ['invalid_signing_details', { timeZone: '+02:00' }],
    ['invalid_signing_details', { legalName: '\u200b' }],
    ['required_field_missing', { values: {} }],
    ['invalid_field_value', withValues({ 'host:signature': good.values['client:signature'] })],
    ['invalid_field_value', withValues({ 'client:date': '1999-01-01' })],
    ['invalid_field_value', withValues({ 'client:email': 'nobody' })],
    [
      'invalid_signature',
      withValues({ 'client:signature': { method: 'typed', text: '\u3164', font: 'script' } }),
    ],
    [
      'invalid_signature',
      withValues({ 'client:signature': { method: 'drawn', sha256: 'a'.repeat(64), mimeType: 'image/png' } }),
    ],
  ]
  // A refusal must leave no signature behind, or the valid command at the end of this test would
  // be told already_signed.
  for (const [code, change] of cases)
    await expect(
      recipient.submitCommand(copyId, signCommand({ ...good, ...change }), link),
    ).rejects.toMatchObject({ code })
  const large = PNG.sync.write(new PNG({ width: 1000, height: 1000 }))
  const drawn = Buffer.from(await drawTestSignature().arrayBuffer())
  // Twice as many lines of half the length need more bytes than the file has.
  const unfinished = Buffer.from(drawn)
  // A PNG's width is at byte 16 and its height at byte 20. 640 by 240 becomes 320 by 480, which is
  // the same number of pixels, but each line starts with a byte of its own, so the data is 240
  // bytes short.
  unfinished.writeUInt32BE(320, 16)
  unfinished.writeUInt32BE(480, 20)
  // The header's checksum covers its type and its 13 bytes of data, bytes 12 to 28, and stands at
  // 29. Without a new one the picture could be refused for the checksum, and the missing data
  // would go untested.
  unfinished.writeUInt32BE(crc32(unfinished.subarray(12, 29)), 29)
  const gray = PNG.sync.write(PNG.sync.read(drawn), { colorType: 0 })
  // Has a signature's size, but nothing is drawn on it.
  const empty = PNG.sync.write(new PNG({ width: 640, height: 240 }))
  // In order: a file that breaks off, one of the wrong size, one with too little data, one in a
  // gray format and one without a stroke. All get the same refusal.
  for (const picture of [drawn.subarray(0, 400), large, unfinished, gray, empty]) {
    const blob = new Blob([new Uint8Array(picture)], { type: 'image/png' })
    await expect(
      recipient.uploadSignatureImage(copyId, { ...link, requestKey: randomUUID(), blob }),
    ).rejects.toMatchObject({ code: 'invalid_signature_png' })
  }

  // In the record of signing, a second line would read as another signer.
  await recipient.submitCommand(copyId, signCommand({ ...good, legalName: 'Ada\nHana Host' }), link)
  const [signature] = (await recipient.getRecipientView(copyId, link)).signatures
  expect(signature?.legalName).toBe('Ada Hana Host')
  // Moves the time ahead by the zone's 14 hours, so that the UTC date printed below is the
  // signer's local one. Signing at 12:00 UTC on the 1st gives 02:00 on the 2nd, and the field must
  // show the 2nd.
  const there = new Date(Date.parse(signature?.signedAt ?? '') + 14 * 60 * MINUTE_MS)
  expect(signature?.values['client:date']).toBe(there.toISOString().slice(0, 10))
})

it('accepts one drawing of each kind, because many large ones would make the signed PDF too large', async () => {
  const { template } = await makeSampleContract([{ name: 'Client', kind: 'signer' }])
  const initials = template.fields.find(({ type }) => type === 'initials')!
  // A second field for initials gives the signer room for one more drawing than there are kinds.
  const fields = [...template.fields, { ...initials, id: 'next page' }]
  const copy = { fields, settings: template.settings } as unknown as Copy
  const value = sampleSignValue(fields, 'client', 'Ada', 'ada@example.com')
  // hasUploaded says yes to everything, so a refusal can't come from a picture that was never
  // uploaded.
  const signing = { roleId: 'client', road: 'link', address: '::1', now: 0, hasUploaded: () => true } as const
  // Hands the drawings to the values in the order of their keys, each letter standing for a
  // picture. 'a', 'b', 'a' uses two different pictures and passes; 'a', 'b', 'c' uses three and is
  // refused.
  const signWith = (...drawings: string[]) => {
    const marks = Object.keys(value.values).map((id, index) => [
      id,
      { method: 'drawn', sha256: drawings[index]?.repeat(64), mimeType: 'image/png' },
    ])
    // Returns a function instead of calling readSignature, because toThrow has to make the call
    // itself.
    return () => readSignature({ ...value, values: Object.fromEntries(marks) }, copy, signing)
  }
  expect(signWith('a', 'b', 'a')).not.toThrow()
  expect(signWith('a', 'b', 'c')).toThrow('invalid signature')
})

it('tells the owner what a contract needs once its sender no longer manages contracts', async () => {
  const ada = await connectTestClients(platform, 'ada@example.com')
  const expiresAt = new Date(Date.now() + 10 * MINUTE_MS).toISOString()
  const { copyId, signers } = await sendTestContract(ada.sender, { name: 'Studio hire', send: { expiresAt } })
  const members = platform.records.of(TEAM_MEMBERS)
  const { id, role } = members.find({ email: 'ada@example.com' })!
  // Ada's role changes only after she has sent the contract, as she couldn't have sent it
  // otherwise.
  members.update(id, { role: 'cohost' })
  // Registered at once, so Ada gets her role back even if a later check fails. Other tests send
  // contracts as her.
  onTestFinished(() => void members.update(id, { role }))
  await moveClock(11 * MINUTE_MS)
  await ada.recipient.requestNewLink(copyId, { token: signers[0].token })
  // Counts the mails about this contract only, since both mailboxes also hold those of other
  // tests.
  const toldOf = async (email: string) =>
    (await subjectsFor(email)).filter((subject) => subject?.includes('new link to Studio hire')).length
  expect([await toldOf('host@example.com'), await toldOf('ada@example.com')]).toEqual([1, 0])
})

it('lets the holder of an expired link ask for a new one, which replaces the old', async () => {
  const { recipient, manager, sender } = host
  const expiresAt = new Date(Date.now() + 10 * MINUTE_MS).toISOString()
  const {
    copyId,
    signers: [signer],
  } = await sendTestContract(sender, { name: 'Short offer', send: { expiresAt } })
  const link = { token: signer.token }
  // The link ends after 10 minutes, so at 11 it has expired while its token is still the current
  // one.
  await moveClock(11 * MINUTE_MS)
  await expect(recipient.getSignerIntro(copyId, link)).rejects.toMatchObject({ code: 'signer_link_expired' })
  expect(await recipient.getLinkRecovery(copyId, link)).toMatchObject({ canRequest: true, requestedAt: null })
  expect(await recipient.requestNewLink(copyId, link)).toMatchObject({ alreadyRequested: false })
  // Asking twice is no error, but the host is told only once, as the count of mails below shows.
  expect(await recipient.requestNewLink(copyId, link)).toMatchObject({ alreadyRequested: true })
  expect(
    (await subjectsFor('host@example.com')).filter((subject) => subject?.includes('new link to Short offer')),
  ).toHaveLength(1)

  // The list starts with the contract that was sent last, so a limit of 1 finds this one.
  const [row] = (await manager.listCopies({ limit: 1 })).items
  expect(row).toMatchObject({ status: 'expired', groupSummary: { expired: 1, newLinkRequested: 1 } })
  const recipients = [{ roleId: 'client', email: 'moved@client.example' }]
  await manager.renewCopyLink(
    copyId,
    { revision: 1, tokenGeneration: row?.linkGeneration, expiresAt: null, recipients },
    freshKey(),
  )
  // The old link is both expired and replaced. Replacement is checked first, so its holder learns
  // that a newer link exists.
  await expect(recipient.getSignerIntro(copyId, link)).rejects.toMatchObject({ code: 'signer_link_changed' })
  // The newer link has been mailed, so there is nothing to ask the host for.
  expect(await recipient.getLinkRecovery(copyId, link)).toMatchObject({
    canRequest: false,
    requestedAt: null,
  })
  await expect(recipient.requestNewLink(copyId, link)).rejects.toMatchObject({ code: 'copy_locked' })
  // Takes what follows the "#" in the newest mail, up to the next space, which is how the new
  // holder gets the token.
  const token = /#(\S+)/.exec((await readMessages(platform, 'moved@client.example'))[0]?.text ?? '')?.[1]
  expect(await recipient.getSignerIntro(copyId, { token })).toMatchObject({ contractName: 'Short offer' })
})

it('keeps the links of people who have signed when the next signer gets a new one, and after the time is over', async () => {
  const { recipient, manager, sender } = host
  const roles = ['Tenant', 'Guarantor'].map((name) => ({ name, kind: 'signer' }) as const)
  const expiresAt = new Date(Date.now() + 10 * MINUTE_MS).toISOString()
  const {
    copyId,
    signers: [tenant, guarantor],
  } = await sendTestContract(sender, { roles, send: { expiresAt } })
  // Only the guarantor's address changes, but the generation belongs to the whole copy, so the
  // renewal also replaces the link of a tenant who hasn't signed.
  const renew = (tokenGeneration: number, email: string) =>
    manager.renewCopyLink(
      copyId,
      { revision: 1, tokenGeneration, expiresAt, recipients: [{ roleId: 'guarantor', email }] },
      freshKey(),
    )
  await renew(1, 'gil@client.example')
  await expect(signByTestLink(platform.origin, tenant)).rejects.toThrow('signer_link_changed')
  // Fetches the tenant's link of generation 2. The signature made with it remembers that
  // generation, which keeps this link open later.
  const current = await readTestSigner(sender, tenant)
  await signByTestLink(platform.origin, current)
  // Opening the link again takes another code, and codes can't be asked for in quick succession.
  await moveClock(2 * MINUTE_MS)
  const opened = await openTestLink(platform.origin, current)
  // The copy goes on to generation 3. The tenant's link still opens, because it is compared with
  // the generation of their signature and not with the copy's.
  await renew(2, 'gila@client.example')
  expect(await recipient.getRecipientView(copyId, opened), 'no new code is asked for').toMatchObject({
    status: 'partially_signed',
  })
  // The contract's ten minutes are over. Whoever has signed is let in before expiry is looked at,
  // so the tenant can still read it.
  await moveClock(11 * MINUTE_MS)
  const session = await openTestLink(platform.origin, current)
  expect(await recipient.getRecipientView(copyId, session)).toMatchObject({
    status: 'expired',
    signatures: [{ roleId: 'tenant' }],
  })
  // Both are links of generation 1. Having signed doesn't revive the tenant's, since the signature
  // was made with generation 2.
  for (const closed of [tenant, guarantor!])
    await expect(recipient.getSignerIntro(copyId, closed)).rejects.toMatchObject({
      code: 'signer_link_changed',
    })
})

it('lets a team member sign their role and nothing more, and another account nothing at all', async () => {
  const users = platform.records.of(USERS)
  const { id: ownerId, passwordHash } = users.find({ email: 'host@example.com' })!
  // The new account takes over the demo host's password hash, so the test clients can sign in to
  // it with the same password.
  const {
    id: userId,
    email,
    name,
  } = users.create({
    name: 'Pia Producer',
    email: 'pia.producer@example.com',
    passwordHash,
    ownsWorkspace: false,
  })
  platform.records
    .of(TEAM_MEMBERS)
    .create({ ownerId, userId, email, name, role: 'cohost', status: 'active', allRooms: true, roomIds: [] })
  const member = await connectTestClients(platform, email)
  const stranger = await connectTestClients(platform, 'other@example.com')
  // memberUserId ties the role to one account. Nobody else can sign it, not even the workspace's
  // owner, as checked below.
  const roles = [
    { name: 'Client', kind: 'signer' },
    { name: 'Producer', kind: 'team', memberUserId: userId },
  ] as const
  const { copyId } = await sendTestContract(host.sender, { roles: [...roles] })
  const { copyId: notTheirs } = await sendTestContract(host.sender)

  expect(await member.manager.availability()).toBeNull()
  // Two contracts are asked about and one comes back: a contract in which the member has no role
  // is left out, and the rest of the answer still arrives.
  expect(await member.manager.getHostSignEligibilities([copyId, notTheirs])).toEqual([
    { copyId, revision: 1, canSign: true, reason: null },
  ])
  expect(await host.manager.getHostSignEligibility(copyId)).toMatchObject({
    reason: 'recipient_not_authorized',
  })
  await expect(member.manager.downloadPartialCopyPdf(notTheirs, 1)).rejects.toMatchObject({
    code: 'partial_not_authorized',
  })
  // Another account is told that there is no such contract, the same as for an id that doesn't
  // exist, so it can't find out which ones do.
  await expect(stranger.manager.getHostSignView(copyId)).rejects.toMatchObject({ code: 'copy_not_found' })
  expect((await stranger.manager.listCopies()).items).toEqual([])

  const view = await member.manager.getHostSignView(copyId)
  const { user } = await member.manager.getHostSigningDefaults(copyId, 1)
  expect(user).toMatchObject({ name, email, companyName: 'Lumen Labs' })
  await member.manager.readHostSignDocument(copyId, 1, view.document)
  const image = await member.manager.uploadHostSignatureImage(copyId, 1, {
    requestKey: randomUUID(),
    blob: drawTestSignature(),
  })
  // Without fields the sample fills in only the signer's details, and the one value that this role
  // needs is added by hand.
  const value = {
    ...sampleSignValue([], 'producer', name, email),
    values: { 'producer:signature': { method: 'drawn', ...image } as const },
  }
  expect(
    await member.manager.signHostCopy(copyId, { requestKey: randomUUID(), revision: 1, value }),
  ).toMatchObject({ status: 'partially_signed' })
})

it("refuses the host's signature from people who have left the team or whose account is closed, even by a link", async () => {
  const sender = { origin: platform.origin, token: await platform.signIn('ada@example.com') }
  const { copyId } = await sendTestContract(sender)
  // The host's role normally signs within the app, so this signer is put together by hand to fetch
  // a link for it.
  const signer = { copyId, roleId: 'host', name: 'Ada Admin', email: 'ada@example.com' }
  const link = await readTestSigner(sender, signer)
  const members = platform.records.of(TEAM_MEMBERS)
  const { id } = members.find({ email: signer.email })!
  members.update(id, { status: 'removed' })
  await expect(host.recipient.getSignerIntro(copyId, link)).rejects.toMatchObject({
    code: 'invalid_signer_link',
  })
  await expect(signByTestLink(platform.origin, link)).rejects.toThrow('invalid_signer_link')
  // Ada is back in the team before her account is disabled, so the next refusal can only come from
  // the account.
  members.update(id, { status: 'active' })
  const users = platform.records.of(USERS)
  const ada = users.find({ email: signer.email })!
  users.update(ada.id, { staffBlock: 'disabled' })
  await expect(signByTestLink(platform.origin, link)).rejects.toThrow('invalid_signer_link')
  users.update(ada.id, { staffBlock: undefined })
  // The same link works again. Leaving and returning doesn't touch the link's generation, and the
  // team and the account are looked up afresh whenever the link is read.
  await signByTestLink(platform.origin, link)
})

it('lets nobody sign with an account that staff have disabled, and leaves people who have signed their copy', async () => {
  const other = await connectTestClients(platform, 'other@example.com')
  const roles = ['Buyer', 'Guarantor'].map((name) => ({ name, kind: 'signer' }) as const)
  const { copyId, signers } = await sendTestContract(other.sender, { roles })
  // The buyer signs before the account is disabled. That is what separates the two signers below.
  await signByTestLink(platform.origin, signers[0])
  const users = platform.records.of(USERS)
  const { id } = users.find({ email: 'other@example.com' })!
  users.update(id, { staffBlock: 'disabled' })
  // A signer's own signature is looked for before the owner's account is checked, so the buyer
  // still gets in while the guarantor, who hasn't signed, is refused.
  expect(await host.recipient.getSignerIntro(copyId, signers[0])).toMatchObject({ senderName: 'Other Owner' })
  await expect(signByTestLink(platform.origin, signers[1]!)).rejects.toThrow('invalid_signer_link')
  users.update(id, { staffBlock: undefined })
  await signByTestLink(platform.origin, signers[1]!)
})

it('writes the final PDF even if the platform has crashed after the last signature and nobody asks for it', async () => {
  const {
    copyId,
    signers: [signer],
  } = await sendTestContract(host.sender, { roles: [{ name: 'Client', kind: 'signer' }] })
  await signByTestLink(platform.origin, signer)
  await platform.crash()
  // The old connection ended with the crash. The shared variable is set, so later tests use the
  // new one too.
  host = await connectTestClients(platform)
  // Looks into the records instead of asking the platform for the PDF, since a request might be
  // what gets it written.
  await vi.waitUntil(() => platform.records.of(COPIES).get(copyId)?.artifact.status === 'ready', PATIENT)
})

it('keeps a fully signed contract until its PDF can be written', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // Makes every start of the separate PDF program fail, as on a machine that has run out of file
  // handles.
  const busy = vi.spyOn(apart, 'runApart').mockRejectedValue(new Error('spawn EMFILE'))
  const {
    copyId,
    signers: [signer],
  } = await sendTestContract(host.sender, { roles: [{ name: 'Client', kind: 'signer' }] })
  await signByTestLink(platform.origin, signer)
  // Waits for a try that has really failed. If the mock were removed earlier, the PDF might be
  // written at the first try and nothing would be tested.
  await vi.waitUntil(() => busy.mock.calls.length > 0, PATIENT)
  busy.mockRestore()
  // Each failed download is tried again until the PDF is there. Nobody signs again, so the
  // contract must have kept its signatures.
  await vi.waitFor(() => host.manager.downloadFinalCopyPdf(copyId), PATIENT)
})

it('writes to the workspace’s owner once the sender has left the team', async () => {
  const ada = await connectTestClients(platform, 'ada@example.com')
  // Without a host role this contract needs nothing from Ada, so it can still be completed after
  // she has left. The loan does need her signature.
  const withoutHost = { name: 'Lease', roles: [{ name: 'Client', kind: 'signer' } as const] }
  const lease = await sendTestContract(ada.sender, withoutHost)
  const loan = await sendTestContract(ada.sender, { name: 'Loan', settings: { sequential: true } })
  await signByTestLink(platform.origin, loan.signers[0])
  const members = platform.records.of(TEAM_MEMBERS)
  const place = members.find({ email: 'ada@example.com' })?.id ?? ''
  // Mails from before her leaving stay in the mailbox, so the last check compares the count: none
  // may be added afterwards.
  const toldBefore = (await subjectsFor('ada@example.com')).length
  members.update(place, { status: 'removed' })
  onTestFinished(() => void members.update(place, { status: 'active' }))
  await host.manager.resendCopy(lease.copyId, 1, freshKey())
  const [reminder] = await readMessages(platform, lease.signers[0].email)
  expect(reminder).toMatchObject({ fromName: 'Demo Host', replyTo: 'host@example.com' })
  expect(reminder?.text).not.toContain('Ada')

  await signByTestLink(platform.origin, lease.signers[0])
  // The client has signed the loan and Ada would be next. With nobody left to remind, the owner is
  // told that she can no longer sign.
  await host.manager.resendCopy(loan.copyId, 1, freshKey())
  const news = await subjectsFor('host@example.com')
  expect(news).toContain('Client Example signed Lease')
  expect(news).toContain('Ada Admin can no longer sign Loan')
  expect(await subjectsFor('ada@example.com')).toHaveLength(toldBefore)
})

it('asks no client to sign what a colleague who has left would have to complete, until they are back', async () => {
  const { manager, recipient } = host
  const ada = await connectTestClients(platform, 'ada@example.com')
  // Opens the client's link while Ada is still in the team, and returns functions so that each
  // contract can be signed and read later, in whatever state it is by then. Every sign() is a new
  // request.
  const send = async (name: string) => {
    const { copyId, signers, template } = await sendTestContract(ada.sender, { name })
    const [client] = signers
    const link = await openTestLink(platform.origin, client)
    const value = sampleSignValue(template.fields, client.roleId, client.name, client.email)
    const sign = () => recipient.submitCommand(copyId, signCommand(value), link)
    return { copyId, client, sign, read: () => recipient.getRecipientView(copyId, link) }
  }
  const open = await send('Open')
  const signedByAda = await send('Signed by Ada')
  await signAsTestHost(ada.sender, signedByAda.copyId, 'Ada Admin')
  const signedByClient = await send('Signed by client')
  await signedByClient.sign()
  const readViews = () => Promise.all([open, signedByAda, signedByClient].map(({ read }) => read()))
  // The views from before Ada leaves, with the open contract apart because it is the only one
  // whose view should change.
  const [openBefore, ...othersBefore] = await readViews()

  const members = platform.records.of(TEAM_MEMBERS)
  const { id } = members.find({ email: 'ada@example.com' })!
  members.update(id, { status: 'removed' })
  onTestFinished(() => void members.update(id, { status: 'active' }))
  // Only the open contract warns its client. In the second Ada has already signed, and in the
  // third the client has, so there is nothing to hold them back from.
  expect(await readViews()).toEqual([{ ...openBefore, hasLostSigner: true }, ...othersBefore])
  const { items } = await manager.listCopies({ limit: 3 })
  const standing = items.map(({ title, lostSigner, recipients }) => [
    title,
    lostSigner,
    ...recipients.map(({ status }) => status),
  ])
  // The newest contract comes first. The host sees the lost signer wherever Ada's signature is
  // still needed, so also on the contract that its client has signed.
  expect(standing).toEqual([
    ['Signed by client', 'Ada Admin', 'signed', 'waiting'],
    ['Signed by Ada', undefined, 'ready', 'signed'],
    ['Open', 'Ada Admin', 'waiting', 'waiting'],
  ])

  const { copyId, client } = open
  const mailed = await subjectsFor(client.email)
  const renewal = { revision: 1, tokenGeneration: 1, expiresAt: null, recipients: [] }
  // Signing, reminding, renewing and fetching the link all meet the same refusal, and the client's
  // mailbox must stay as it was.
  const refused = { code: 'signer_has_left' }
  await expect(open.sign()).rejects.toMatchObject(refused)
  await expect(manager.resendCopy(copyId, 1, freshKey())).rejects.toMatchObject(refused)
  await expect(manager.renewCopyLink(copyId, renewal, freshKey())).rejects.toMatchObject(refused)
  await expect(readTestSigner(host.sender, client)).rejects.toThrow(refused.code)
  expect(await subjectsFor(client.email)).toEqual(mailed)

  members.update(id, { status: 'active' })
  // The link from before still works, because the refused renewal didn't replace it.
  await open.sign()
  await signAsTestHost(ada.sender, copyId, 'Ada Admin')
  expect(await open.read()).toMatchObject({ status: 'completed' })
})

it('tells the owner who has signed while the sender’s account is paused', async () => {
  const ada = await connectTestClients(platform, 'ada@example.com')
  const { signers } = await sendTestContract(ada.sender, { name: 'Studio', settings: { sequential: true } })
  const users = platform.records.of(USERS)
  const { id } = users.find({ email: 'ada@example.com' })!
  // A paused sender doesn't stop the client from signing, but the news of it goes to the
  // workspace's owner.
  users.update(id, { staffBlock: 'paused' })
  await signByTestLink(platform.origin, signers[0])
  expect(await subjectsFor('host@example.com')).toContain('Client Example signed Studio')
  users.update(id, { staffBlock: undefined })
})

it('tells the owner of all contracts that somebody who leaves the team has not signed', async () => {
  const ada = await connectTestClients(platform, 'ada@example.com')
  // Leaves one contract waiting for Ada alone and one waiting for the client as well. Her leaving
  // concerns both.
  for (const name of ['Rent', 'Loan']) {
    const { signers } = await sendTestContract(ada.sender, { name, settings: { sequential: true } })
    if (name === 'Rent') await signByTestLink(platform.origin, signers[0])
  }
  const { id } = platform.records.of(TEAM_MEMBERS).find({ email: 'ada@example.com', status: 'active' })!
  // Removes her through the platform's own route, not by changing the record as other tests do,
  // because the owner's mail is part of what that route brings about. Nothing puts her back, so
  // tests that need her in the team stand before this one.
  await platform.call('DELETE', `/api/team/members/${id}`, { token: host.sender.token })
  const [news] = await readMessages(platform, 'host@example.com')
  expect(news?.subject).toContain('Ada Admin can no longer sign')
  // Both contracts must be in the one newest mail.
  for (const contract of ['Rent', 'Loan']) expect(news?.text).toContain(`${contract}, with Client Example`)
})
