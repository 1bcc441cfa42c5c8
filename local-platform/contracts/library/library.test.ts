/*
 * Exercises the contract library end to end: clients of one running platform upload, save, send,
 * amend, remind and delete, and the checks read answers, error codes and the mailbox. The tests
 * share that platform and the host's clients, so whatever one stores is still there for the next.
 * The first test counts the seeded rows exactly and has to run before the others add theirs; the
 * later ones look for their own ids or the newest row. Fresh keys mark separate requests, while a
 * reused key stands for a retry of the same one.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'
import { sha256Of } from '../contractFiles'
import { COPIES } from '../copies/copyRecord'
import { makeSampleContract } from '../samples/sampleContract'
import { connectTestClients, freshKey, loseNextAnswer, type TestClients } from '../testing/connectTestClients'
import { openTestLink, saveTestTemplate, sendTestContract, signAsTestHost } from '../testing/sendTestContract'

let platform: TestPlatform
let host: TestClients

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  host = await connectTestClients(platform)
})
afterAll(() => platform.stop())

it('lists the samples in every state', async () => {
  const { items } = await host.manager.listCopies()
  // As sets, order and repeats don't matter, but a status that is missing or unexpected fails.
  expect(new Set(items.map(({ status }) => status))).toEqual(
    new Set(['sent', 'partially_signed', 'completed', 'changes_requested', 'expired']),
  )
  expect(items[0]?.groupSummary).toMatchObject({ total: 3, completed: 1, signersSigned: 2 })
  // Rows of stored templates carry no `emailDraft`, hence the default. The newest row leads, and
  // the list must have exactly these three.
  expect((await host.manager.listTemplates()).items.map(({ emailDraft = false }) => emailDraft)).toEqual([
    true,
    false,
    false,
  ])
})

it('stores a template on its upload: once, never over a newer version, and for its own account only', async () => {
  const { manager } = host
  const { pdf, pages, template } = await makeSampleContract([{ name: 'Tenant', kind: 'signer' }])
  const folder = await manager.createFolder({ name: 'Leases' })
  // Spaces and case don't make another folder: the answer has to be the first one, with the same
  // id.
  expect(await manager.createFolder({ name: ' leases ' })).toEqual(folder)
  // The hash is computed from the very bytes that are sent, so for the broken file too it gives no
  // reason to refuse.
  const upload = (bytes: Uint8Array) =>
    manager.uploadPdf(new Blob([Buffer.from(bytes)]), { ...freshKey(), sha256: sha256Of(bytes), pages })
  // These bytes begin like a PDF, so a look at the start alone could let them pass. The code is
  // the same whether that look or the preparation refuses them.
  await expect(upload(Buffer.from('%PDF-1.7 broken'))).rejects.toMatchObject({ code: 'invalid_pdf' })
  const document = await upload(pdf)
  const lease = { ...template, folderId: folder.id, document }
  // A reusable template needs fields. The next test stores a draft without them, which is allowed.
  await expect(manager.saveTemplate({ ...lease, fields: [] }, freshKey())).rejects.toMatchObject({
    code: 'invalid_template',
  })

  // The platform's first answer is lost, so the client can't tell whether the template was stored.
  // Repeating the call with the same key must not store another: the folder then lists exactly
  // one.
  const key = freshKey()
  await loseNextAnswer(platform, '/templates')
  await expect(manager.saveTemplate(lease, key)).rejects.toMatchObject({ code: 'request_unconfirmed' })
  const { templateId } = await manager.saveTemplate(lease, key)
  expect((await manager.listTemplates({ folderId: folder.id })).items).toMatchObject([{ id: templateId }])
  const saved = await manager.getTemplate(templateId)
  // The host reads what signers will, from the first look on.
  const [first, later] = [
    await manager.readPdf(document.documentId),
    await manager.readPdf(saved.document.documentId),
  ]
  // The template refers to the prepared file, so its hash is that of the bytes served and differs
  // from the one returned for the upload. Both document ids lead to the same shown PDF.
  expect(sha256Of(Buffer.from(await first.arrayBuffer()))).toBe(saved.document.sha256)
  expect(later.size).toBe(first.size)
  expect(saved.document.sha256).not.toBe(document.sha256)
  expect(await manager.saveTemplate({ ...saved, name: 'Lease' }, freshKey())).toMatchObject({
    templateRevision: 2,
  })
  // `saved` still holds the state from before the rename, so storing it would overwrite revision
  // 2.
  await expect(manager.saveTemplate(saved, freshKey())).rejects.toMatchObject({
    code: 'template_revision_changed',
  })

  // The stranger brings a folder of their own, so the folder can't be the reason for the refusal.
  // The document is still the host's.
  const stranger = (await connectTestClients(platform, 'other@example.com')).manager
  const theirs = { ...lease, folderId: (await stranger.createFolder({ name: 'Mine' })).id }
  await expect(stranger.saveTemplate(theirs, freshKey())).rejects.toMatchObject({ code: 'invalid_template' })
  // Another account's template is reported as not found, even with the right revision.
  await expect(stranger.deleteTemplate(templateId, 2, freshKey())).rejects.toMatchObject({
    code: 'template_not_found',
  })
  expect(await manager.deleteTemplate(templateId, 2, freshKey())).toMatchObject({ status: 'deleted' })
})

it('stores a draft that lacks signers and fields, and sends it to nobody', async () => {
  const { manager, sender } = host
  const { template } = await saveTestTemplate(sender)
  // Without the id and the revision, the save creates a new record instead of revising the sample
  // template.
  const { templateId: _id, templateRevision: _revision, ...content } = template
  const role = { ...template.recipients[0]!, name: '', kind: 'team', memberUserId: '' } as const
  const draft = { ...content, isTemplate: false, recipients: [role], fields: [] }
  const { templateId } = await manager.saveTemplate(draft, freshKey())
  expect((await manager.listTemplates()).items[0]).toMatchObject({ id: templateId, isTemplate: false })
  // Posted straight to the route, so the refusal is the platform's own and not the client's.
  const send = { requestKey: randomUUID(), templateId, templateRevision: 1, people: [], expiresAt: null }
  const answer = await platform.call('POST', '/api/contracts-v1/send', { token: sender.token, body: send })
  expect(answer.body).toMatchObject({ code: 'invalid_template' })
})

it('answers a proposal with an amendment, and keeps what was signed before in the history', async () => {
  const { manager, recipient, sender } = host
  const {
    copyId,
    signers: [signer],
  } = await sendTestContract(sender)
  const link = await openTestLink(platform.origin, signer)
  // The host's signature on revision 1 is what the history has to show after the amendments.
  await signAsTestHost(sender, copyId)
  // Sent one after the other, so the ids read below can be told apart by their order.
  for (const text of ['Pay later', 'Pay less'])
    await recipient.submitCommand(
      copyId,
      { type: 'propose', requestKey: randomUUID(), revision: 1, value: { text } },
      link,
    )
  const [later = '', less = ''] = (await manager.getHostProposals(copyId, 1)).proposals.map(({ id }) => id)
  // Dismissing one proposal leaves "Pay later" open, so the copy still has changes requested.
  expect(await manager.dismissHostProposal(copyId, less, 1, freshKey())).toMatchObject({
    status: 'changes_requested',
  })
  const [answer] = await readMessages(platform, signer.email)
  expect(answer?.text, 'the signer hears of it').toContain('Pay less')

  // The repeat still names revision 1, although the lost call has already made revision 2. Only
  // the shared key lets it pass, and the progress below shows 2, not 3.
  const key = freshKey()
  await loseNextAnswer(platform, '/copies/*/amendments')
  await expect(manager.amendHostCopy(copyId, 1, '45 days', [later], key)).rejects.toMatchObject({
    code: 'request_unconfirmed',
  })
  await manager.amendHostCopy(copyId, 1, '45 days', [later], key)
  // An amendment replaces the signer's link, so the one opened before no longer works.
  await expect(recipient.getRecipientView(copyId, link)).rejects.toMatchObject({
    code: 'signer_link_changed',
  })
  // The host's signature doesn't carry over to revision 2. An unknown id gives null in its place
  // and doesn't fail the others.
  expect(await manager.readSignerProgress([copyId, 'f'.repeat(24)])).toMatchObject([
    { revision: 2, signedCount: 0 },
    null,
  ])
  await expect(manager.getCopyActivity(copyId, 1)).rejects.toMatchObject({ code: 'revision_changed' })
  // The first number is the current revision, the second the past one whose PDF is wanted.
  expect(await manager.downloadHistoryCopyPdf(copyId, 2, 1)).toMatchObject({ documentPages: 3 })

  // These 26 amendments take the copy from revision 2 to 28. With the one above, the history has
  // 27 entries: pages start at 0, 10 and 20, and the last has no cursor.
  for (let revision = 2; revision < 28; revision += 1)
    await manager.amendHostCopy(copyId, revision, `Try ${revision}`, [], freshKey())
  const history = await manager.getCopyHistory(copyId, 28)
  expect(history).toMatchObject({ nextCursor: 10 })
  expect(history.items[0]).toMatchObject({ change: 'amendments updated', signed: [{ roleId: 'host' }] })
  expect(await manager.getCopyHistory(copyId, 28, { cursor: 20 })).toMatchObject({ nextCursor: null })
  const { version, nextCursor } = await manager.getCopyActivity(copyId, 28)
  // So many mails at once are enough for anybody.
  await expect(manager.resendCopy(copyId, 28, freshKey())).rejects.toMatchObject({ code: 'too_many_mails' })
  // Takes the token after the "#" of the signing link in the newest mail. A mail without such a
  // link gives an empty token.
  const openNewestMail = async () => {
    const [mail] = await readMessages(platform, signer.email)
    return recipient.getSignerIntro(copyId, { token: /\/sign\/\S+#(\S+)/.exec(mail?.text ?? '')?.[1] ?? '' })
  }
  // The mails for the latest amendments are held back, so the newest one delivered has an outdated
  // link. Once the clock is 61 minutes ahead, a mail with the current link arrives; it may take a
  // moment, hence the waiting.
  await expect(openNewestMail()).rejects.toMatchObject({ code: 'signer_link_changed' })
  await platform.call('POST', '/local/clock', { body: { aheadMs: 61 * 60_000 } })
  await vi.waitFor(openNewestMail)
  await manager.resendCopy(copyId, 28, freshKey())
  // The platform is shared, so the clock goes back for the tests that follow.
  await platform.call('POST', '/local/clock', { body: { aheadMs: 0 } })
  const rest = await manager.getCopyActivity(copyId, 28, { version, cursor: nextCursor ?? 0 })
  // The first page held 50 entries. Reading on with the version from before the resend leaves the
  // rest at version - 50.
  expect([rest.items.length, rest.nextCursor]).toEqual([version - 50, null])
})

it('edits, reminds and deletes a copy that nobody has signed', async () => {
  const { manager, recipient, sender } = host
  const {
    copyId,
    signers: [signer],
  } = await sendTestContract(sender)
  const { template } = await manager.getCopyEditor(copyId, 1)
  await manager.readCopyEditPdf(copyId, 1)
  // Each save names revision 1. That works because the refused ones don't raise the revision.
  const save = (changes: object) => manager.saveCopyEdit(copyId, 1, { ...template, ...changes }, freshKey())
  await expect(save({})).rejects.toMatchObject({ code: 'copy_edit_unchanged' })
  await expect(save({ fields: template.fields.slice(0, 2) })).rejects.toMatchObject({
    code: 'invalid_copy_edit',
  })
  await save({ fieldMetadata: { 'client:text': { placeholder: 'Legal name' } } })
  expect((await manager.getCopyEditor(copyId, 2)).template.fieldMetadata).toEqual({
    'client:text': { placeholder: 'Legal name' },
  })

  expect(await manager.resendCopy(copyId, 2, freshKey())).toMatchObject({ queued: 1, skipped: 0 })
  // Node has no `window`, and the link is built from the page's address. With the platform's
  // origin there, it can equal the links in the mails.
  vi.stubGlobal('window', { location: new URL(platform.origin) })
  const { url } = await manager.copySignerLink(copyId, { revision: 2, roleId: 'client' })
  vi.unstubAllGlobals()
  // Newest first: the reminder and the mail about the edit carry the link of revision 2, the
  // original invitation that of revision 1.
  expect((await readMessages(platform, signer.email)).map(({ text }) => text.includes(url))).toEqual([
    true,
    true,
    false,
  ])

  expect(await manager.readCopyDeleteEligibility(copyId, 2)).toMatchObject({ deletable: true })
  const key = freshKey()
  // The second call finds no copy to delete any more, yet the key brings back the first answer.
  expect(await manager.deleteCopy(copyId, 2, key)).toEqual(await manager.deleteCopy(copyId, 2, key))
  await expect(recipient.getLinkRecovery(copyId, { token: url.split('#')[1] })).rejects.toMatchObject({
    code: 'invalid_signer_link',
  })
  expect(await manager.readSignerProgress([copyId])).toEqual([null])
})

it('lists a live copy under its session, and invites its signer once they have an address', async () => {
  const { manager, sender } = host
  const { copyId } = await sendTestContract(sender)
  const session = { roomId: 'room', sessionId: 'session' }
  const copies = platform.records.of(COPIES)
  // Written straight into the record: the copy gets a session, and parties without an account lose
  // their address, as if they had signed up in the room without one.
  const parties = copies
    .need(copyId)
    .parties.map((party) => (party.userId ? party : { ...party, email: null }))
  copies.update(copyId, { ...session, parties })
  expect((await manager.listCopies(session)).items).toMatchObject([{ id: copyId, sourceContext: session }])
  expect((await manager.listTeamCopies(session)).items).toMatchObject([{ id: copyId }])
  await expect(manager.resendCopy(copyId, 1, freshKey())).rejects.toMatchObject({
    code: 'recipient_not_available',
  })

  // The address has a leading space, but the mail below must reach the trimmed one. Each call has
  // a fresh key, so the second is a new request and not a retry.
  const add = () =>
    manager.addRecipientEmail(
      copyId,
      { roleId: 'client', revision: 1, email: ' late@client.example' },
      freshKey(),
    )
  expect(await add()).toMatchObject({ delivery: 'invitation_queued' })
  await expect(add()).rejects.toMatchObject({ code: 'recipient_email_already_set' })
  expect(await readMessages(platform, 'late@client.example')).toHaveLength(1)
})

it('splits a page of large copies before the client would refuse it', async () => {
  const roles = Array.from({ length: 20 }, (_, index) => ({ name: `Role ${index}`, kind: 'signer' as const }))
  const { template } = await saveTestTemplate(host.sender, { roles })
  // "é" takes two bytes in UTF-8, so "p0" padded to 200 characters has 2 + 198 × 2 = 398 bytes.
  // Twenty such roles in each of 50 copies make a page large.
  const person = (name: string) => ({ name: name.padEnd(200, 'é'), email: `${name}@client.example` })
  const { groupId } = await host.sending.sendContractGroup({
    ...template,
    requestKey: randomUUID(),
    sequential: true,
    people: Array.from({ length: 50 }, (_, index) => person(`p${index}`)),
    shared: Object.fromEntries(template.recipients.map(({ roleId }) => [roleId, person(roleId)])),
  })
  const ids = new Set<string>()
  let cursor: string | null = null
  // A page may hold fewer than the 50 asked for, so only a null cursor ends the loop. Copies of
  // other tests are passed over by their group.
  do {
    const page: Awaited<ReturnType<typeof host.manager.listCopies>> = await host.manager.listCopies({
      limit: 50,
      cursor,
    })
    for (const copy of page.items) if (copy.groupId === groupId) ids.add(copy.id)
    cursor = page.nextCursor
  } while (cursor)
  expect(ids.size).toBe(50)
})
