/*
 * Tests the sending of contracts by email from end to end, through the clients and, where the bare
 * status matters, through plain HTTP calls. One platform, one host and one template serve all
 * tests, so copies, mails and team changes outlast the test that made them. Tests that count mails
 * therefore use names whose mailboxes no other test fills, and those that remove a team member put
 * them back. Tests often read or change stored records directly, to set up states or to see what
 * the clients do not show.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import type { SavedContractTemplate } from '@protocol/contracts/records'
import type { SendPerson, SendSetup } from '@protocol/contracts/sending'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import * as apart from '../../ground/apart/runApart'
import { RateLimit } from '../../ground/http/rateLimit'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'
import { entityKind } from '../../workspace/entities/entityRules'
import { SAVED_SESSIONS } from '../../workspace/history/savedSessions'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { CONTRACT_FILES, isPicture } from '../contractFiles'
import { COPIES } from '../copies/copyRecord'
import { measurePdf } from '../pdf/measurePdf'
import { connectTestClients, freshKey, loseNextAnswer, type TestClients } from '../testing/connectTestClients'
import {
  drawTestSignature,
  openTestLink,
  readTestSigner,
  saveTestTemplate,
  sendTestContract,
  signAsTestHost,
} from '../testing/sendTestContract'
import { SETUP } from './readSetup'

let platform: TestPlatform
let host: TestClients
let template: SavedContractTemplate

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  host = await connectTestClients(platform)
  template = (await saveTestTemplate(host.sender)).template
})
afterAll(() => platform.stop())

const person = (name: string, more: Partial<SendPerson> = {}): SendPerson => ({
  id: randomUUID(),
  roleId: 'client',
  name,
  email: `${name.toLowerCase()}@client.example`,
  ...more,
})
/**
 * Uses the reader that the server applies to direct sends, so fields left out here are filled in
 * the same way.
 */
const setupOf = (more: Partial<SendSetup>) =>
  SETUP({ templateId: template.templateId, templateRevision: 1, roleId: 'client', ...more })
/**
 * Given an earlier draft, this saves over it, because its id and revision are passed along. The
 * fresh request key keeps a save from being taken for a repeat.
 */
const save = (setup: SendSetup, draft = {}) =>
  host.sending.saveEmailDraft({ ...draft, setup, requestKey: randomUUID() })
const mailCount = async (email: string) => (await readMessages(platform, email)).length
/**
 * Drafts are listed among the templates, so a draft id can be looked for here. Just the first 50
 * rows are read.
 */
const isListed = async (id: string) =>
  (await host.manager.listTemplates({ limit: 50 })).items.some((row) => row.id === id)

it('makes one draft and one copy for each signer, however often answers are lost', async () => {
  const { sending } = host
  // The file is a picture despite its name. The mail below shows it as `..Floor plan.png`: the
  // slash is gone, and the ending follows the content.
  const file = await sending.uploadAttachment({ file: new File([drawTestSignature()], '../Floor plan.exe') })
  const setup = setupOf({
    people: [person('Ada'), person('Ben')],
    subject: '{{recipientName}}, sign {{contract_name}}',
    files: [file],
    observers: [{ name: 'Olga', email: 'olga@client.example' }],
    expiry: '2098-12-31T22:59:00.000Z',
  })
  const request = { setup, requestKey: randomUUID() }
  // The server does its work, but the client gets a transport error. Asking again with the same
  // request key has to give the draft made the first time, still at revision 1.
  await loseNextAnswer(platform, '/email-drafts')
  await expect(sending.saveEmailDraft(request)).rejects.toMatchObject({ code: 'transport_unavailable' })
  const draft = await sending.saveEmailDraft(request)
  expect(draft).toMatchObject({ draftRevision: 1, setup, attempt: null })
  expect(await sending.saveEmailDraft(request)).toEqual(draft)
  expect(await isListed(draft.draftId)).toBe(true)

  await loseNextAnswer(platform, '/email-drafts/*/send')
  await expect(sending.sendEmailDraft(draft)).rejects.toMatchObject({ code: 'transport_unavailable' })
  // The send has succeeded although its answer was lost, so the draft already holds the result.
  // Sending again returns that same result, and the count below stays at two copies.
  const { result } = await sending.getEmailDraft(draft)
  expect(result).toMatchObject({ created: 2, failed: 0 })
  expect((await sending.sendEmailDraft(draft)).result).toEqual(result)
  expect(platform.records.of(COPIES).count({ groupId: result?.groupId })).toBe(2)
  // `toMatchObject` compares the length of arrays too, so this also proves that Ada got exactly
  // one mail.
  expect(await readMessages(platform, 'ada@client.example')).toMatchObject([
    {
      subject: 'Ada, sign Services agreement',
      // The host, in Berlin, has chosen the end of that day.
      text: expect.stringContaining('Open until: Wednesday, December 31, 2098 at 11:59 PM GMT+1'),
      files: [{ name: '..Floor plan.png' }],
    },
  ])
  // An observer gets a single mail for both copies, without a link for signing.
  expect(await readMessages(platform, 'olga@client.example')).toMatchObject([
    { text: expect.not.stringContaining('/sign/') },
  ])
  // Once all its signers have been served, a draft leaves the list and can no longer be changed.
  expect(await isListed(draft.draftId)).toBe(false)
  await expect(save({ ...setup, message: 'Again' }, draft)).rejects.toMatchObject({
    code: 'email_draft_send_locked',
  })
})

it('corrects a failed signer and keeps the copies that exist', async () => {
  const strangerId = platform.records.of(USERS).find({ email: 'other@example.com' })!.id
  const attendee = { source: 'attendee', roomId: 'demo', sessionId: 'over', participantId: 'gone' } as const
  const cleo = person('Cleo')
  // Neither binding can be resolved, so Dan and Eve fail, each with a code of their own. Cleo has
  // a plain address and gets her copy, which leaves the draft sent in part.
  const people = [
    person('Dan', { binding: { source: 'member', userId: strangerId } }),
    person('Eve', { binding: attendee }),
    cleo,
  ]
  const draft = await save(setupOf({ people }))
  const first = await host.sending.sendEmailDraft(draft)
  expect(first.result?.items).toMatchObject([
    { code: 'recipient_resolution_failed' },
    { code: 'participant_resolution_failed' },
    { ok: true },
  ])

  // Cleo's copy exists already, so the draft may no longer give her another address.
  const moved = setupOf({ people: [{ ...cleo, email: 'elsewhere@client.example' }] })
  await expect(save(moved, draft)).rejects.toMatchObject({ code: 'email_draft_send_locked' })
  // Outcomes follow the person, not the position: Cleo moves from index 2 to 0 and stays ok, while
  // the new Dan has not been sent anything yet.
  const corrected = await save(setupOf({ people: [cleo, person('Dan')] }), draft)
  expect(corrected.result?.items).toMatchObject([
    { index: 0, ok: true },
    { index: 1, ok: false },
  ])
  // `draft` still carries the revision from before the correction, so it is refused.
  await expect(host.sending.sendEmailDraft(draft)).rejects.toMatchObject({
    code: 'template_revision_changed',
  })
  // The two created copies include Cleo's from the first attempt. One mail in each mailbox shows
  // that the retry did not write to her again.
  expect((await host.sending.sendEmailDraft(corrected)).result).toMatchObject({ created: 2, failed: 0 })
  expect([await mailCount(cleo.email), await mailCount('dan@client.example')]).toEqual([1, 1])
})

it('lets only its sender retry a send that failed in part, until they have left the team', async () => {
  const ada = await connectTestClients(platform, 'ada@example.com')
  const members = platform.records.of(TEAM_MEMBERS)
  const { id } = members.find({ email: 'ada@example.com', status: 'active' })!
  // Runs even if the test fails. Ada signs in again in a later test and needs her place in the
  // team.
  onTestFinished(() => void members.update(id, { status: 'active' }))
  const unknown = { source: 'attendee', roomId: 'demo', sessionId: 'over', participantId: 'gone' } as const
  // Jon's binding cannot be resolved, so Ada's send succeeds for Ivy alone and leaves an attempt
  // in Ada's name.
  const [ivy, jon] = [person('Ivy'), person('Jon', { binding: unknown })]
  const draft = await save(setupOf({ people: [ivy, jon], fromEmail: 'ada@example.com' }))
  expect((await ada.sending.sendEmailDraft(draft)).result).toMatchObject({ created: 1, failed: 1 })

  const byHost = { people: [ivy, person('Jon')], fromEmail: 'host@example.com' }
  // The host may save a correction to the draft, but sending it is refused as long as Ada, who
  // made the attempt, is on the team.
  const corrected = await save(setupOf(byHost), draft)
  await expect(host.sending.sendEmailDraft(corrected)).rejects.toMatchObject({
    code: 'email_draft_sender_changed',
  })
  // The same corrected draft goes through as soon as Ada is gone, and Ivy keeps her one mail.
  members.update(id, { status: 'removed' })
  expect((await host.sending.getEmailDraft(draft)).attempt).toMatchObject({ hasSenderLeft: true })
  expect((await host.sending.sendEmailDraft(corrected)).result).toMatchObject({ created: 2, failed: 0 })
  expect([await mailCount(ivy.email), await mailCount(jon.email)]).toEqual([1, 1])
})

it('reaches somebody who was chosen in the room, even right after their meeting has ended', async () => {
  const [session] = platform.records
    .of(SAVED_SESSIONS)
    .list({ ownerId: platform.records.of(USERS).find({ email: 'host@example.com' })?.id })
  const { sessionId } = session!
  // Pages know the room by its address.
  const { roomPermalink: roomId } = platform.records.of(ROOMS).need(session!.roomId)
  // This session id comes from a saved record, unlike the `over` of the tests above, so the
  // participant can be found.
  const binding = { source: 'attendee', roomId, sessionId, participantId: 'page-1' } as const
  const draft = await save(setupOf({ people: [person('Kim', { binding })] }))
  expect((await host.sending.sendEmailDraft(draft)).result).toMatchObject({ created: 1, failed: 0 })
})

// Each row spoils one valid setup. Several rows share a code, so the title adds the row number
// with `%#`.
it.each<[string, Partial<SendSetup>]>([
  ['invalid_send_request', { people: [] }],
  ['invalid_send_request', { people: [person('Fay'), person('FAY')] }],
  ['invalid_send_request', { people: [person('Fay', { email: 'a@b.example,c@d.example' })] }],
  ['invalid_send_request', { fromEmail: 'ceo@bank.example' }],
  ['invalid_send_request', { redirect: true, url: 'javascript:alert(1)' }],
  ['invalid_send_request', { roleId: 'host' }],
  ['invalid_attachment', { files: [{ id: `${'a'.repeat(64)}.pdf`, name: 'a.pdf', size: 1 }] }],
  ['invalid_expiry', { expiry: '2020-01-01T00:00:00Z' }],
])('refuses a send with %s and records no attempt (%#)', async (code, fault) => {
  // Saving accepts a setup that cannot be sent, since the checks come with the send. They run
  // before an attempt is stored, which is why `attempt` is still null afterwards.
  const draft = await save(setupOf({ people: [person('Fay')], ...fault }))
  await expect(host.sending.sendEmailDraft(draft)).rejects.toMatchObject({ code })
  expect(await host.sending.getEmailDraft(draft)).toMatchObject({ attempt: null, uncertain: false })
  // An unsent draft would stay in the list of templates that the tests share.
  await host.manager.deleteTemplate(draft.draftId, 1, freshKey())
})

it('adds a page to a shared copy for a signer without a role, and sends it once if two tabs ask', async () => {
  const extra = person('Gil')
  // Gil's role is not one of the template's, which is what calls for an added page. Hal takes the
  // template's client role.
  const people = [{ ...extra, roleId: `shared-signer:${extra.id}` }, person('Hal')]
  const draft = await save(setupOf({ copyType: 'shared', sequential: true, people }))
  // While the first request waits for its pages, the second finds the draft running and is
  // refused. `allSettled` keeps both answers, and the check does not depend on which of them
  // failed.
  const answers = await Promise.allSettled([
    host.sending.sendEmailDraft(draft),
    host.sending.sendEmailDraft(draft),
  ])
  expect(answers.filter(({ status }) => status === 'rejected')).toMatchObject([
    { reason: { code: 'email_send_in_progress' } },
  ])

  const [copy] = (await host.manager.listCopies({ limit: 1 })).items
  // One copy serves both signers. In a sequential send just the first of them, Gil, is next.
  expect(copy).toMatchObject({
    groupSummary: { total: 1 },
    recipients: [{ name: 'Gil', status: 'next' }, { name: 'Hal' }, { roleKind: 'host' }],
  })
  const view = await host.manager.getHostSignView(copy!.id)
  const pdf = await host.manager.readHostSignDocument(view.id, 1, view.document)
  // The source has three pages and one is added. Pages count from zero, so the new one is page 3,
  // with a signature and a date field.
  expect(pdf).toMatchObject({ sourcePages: 3, documentPages: 4 })
  expect(await measurePdf(new Uint8Array(await pdf.arrayBuffer()))).toMatchObject(view.document.pages)
  expect(view.fields.filter(({ page }) => page === 3).map(({ type }) => type)).toEqual(['signature', 'date'])
})

it.each(['/send', '/email-drafts'])(
  'sends nothing by %s for a colleague who has left the team while pages were added',
  async (path) => {
    const { templateId } = template
    const token = await platform.signIn('ada@example.com')
    // Calls the API with Ada's token, so the test sees the status itself. A new request key each
    // time rules out remembered answers.
    const ask = async (to: string, body: object) =>
      platform.call('POST', `/api/contracts-v1${to}`, { token, body: { requestKey: randomUUID(), ...body } })
    const people = [person('Ivo'), person('Jo', { roleId: 'shared-signer:jo', id: 'jo' })]
    const setup = setupOf({ copyType: 'shared', people })
    const draft = path === '/send' ? null : (await ask(path, { setup })).body

    const members = platform.records.of(TEAM_MEMBERS)
    const { id } = members.find({ email: 'ada@example.com' })!
    // The real function is kept before the spy replaces it, because the replacement has to call it
    // and would otherwise call itself.
    const work = apart.runApart
    // Removes Ada just as the work on the pages starts, which is after the first check of her
    // rights and before the last one.
    const adding = vi.spyOn(apart, 'runApart').mockImplementation((...job) => {
      members.update(id, { status: 'removed' })
      return work(...job)
    })
    const { status } = draft
      ? await ask(`${path}/${draft.draftId}/send`, { draftRevision: 1 })
      : await ask(path, { templateId, templateRevision: 1, people })
    // Without this, an error status could have another cause than the removal, which happens
    // inside the spy.
    expect(adding).toHaveBeenCalled()
    adding.mockRestore()
    members.update(id, { status: 'active' })
    expect(status).toBeGreaterThanOrEqual(400)
    expect(await mailCount('ivo@client.example')).toBe(0)
  },
)

it('offers the account’s rooms, their past attendees and the sender’s address', async () => {
  const { sending } = host
  const { rooms } = await sending.listRooms(await sending.availability())
  const sessions = platform.records.of(SAVED_SESSIONS)
  const room = rooms.find(({ name }) => name === 'Sales Demos')!
  const session = sessions.list().findLast(({ roomName }) => roomName === room.name)!
  // The address that occurs twice must appear once in the answer, and the entry without an address
  // not at all.
  const participants = ['ivy@client.example', '', 'ivy@client.example'].map((email) => ({
    name: 'Ivy',
    email,
    uid: '',
  }))
  sessions.update(session.id, { participants })
  expect((await sending.pastRecipients(room)).sessions).toMatchObject([
    { sessionId: session.sessionId, people: [{ name: 'Ivy', email: 'ivy@client.example' }] },
  ])
  // Nobody is in the room now, so there is no current session. Past attendees come from the saved
  // sessions instead.
  expect(await sending.getAttendees(room)).toEqual({ sessionId: null, participants: [] })
  expect(await sending.senders()).toEqual({ default: 'host@example.com', senders: ['host@example.com'] })
})

// The first row clears what names the shown file, as if none had been written. The second keeps it
// but marks it as made by an older preparation. Both have to lead to a new one.
it.each([
  ['as it was uploaded', { shownId: undefined, shownBy: undefined }],
  ['as it was prepared then', { shownBy: 0 }],
])(
  'prepares the document of an earlier version, kept %s, before anybody is asked to sign it',
  async (_, kept) => {
    const { documentId } = template.document
    const uploads = platform.records.of(CONTRACT_FILES)
    uploads.update(documentId, kept)
    const setup = setupOf({ people: [person('Eva')] })
    await host.sending.sendEmailDraft(await save(setup))
    const { document } = platform.records.of(COPIES).list({ templateId: template.templateId }).at(-1) ?? {}
    // Reads the other way round: the copy's file must be neither the upload itself nor missing.
    // The next line then ties it to the shown file that the upload now names.
    expect([documentId, undefined]).not.toContain(document?.fileId)
    expect(document?.fileId).toBe(uploads.need(documentId).shownId)
    // What was sent of it before is still drawn again for its signed PDF.
    expect(isPicture(uploads.need(documentId))).toBe(false)
  },
)

it('limits the mails to an address that the host has typed', async () => {
  const draft = await save(setupOf({ people: [person('Vic')] }))
  await host.sending.sendEmailDraft(draft)
  const [copy] = platform.records.of(COPIES).list({ templateId: template.templateId }, { descending: true })
  // Each resend has its own request key, so none of them counts as a repeat of another.
  const resend = async () => {
    const headers = { 'X-Contract-Request-Key': randomUUID() }
    const path = `/api/contracts-v1/copies/${copy?.id}/resend`
    const { token } = host.sender
    return (await platform.call('POST', path, { token, headers, body: { revision: 1 } })).status
  }
  // Forty resends run at once, and some must pass while others are refused. The 20 mails below
  // include that of the first send, so 19 resends got through.
  const answers = await Promise.all(Array.from({ length: 40 }, resend))
  expect(new Set(answers)).toEqual(new Set([200, 429]))
  expect(await mailCount('vic@client.example')).toBe(20)
})

it('mails a witness all new links at once when those of many contracts are renewed', async () => {
  const { sender, sending, manager } = host
  const roles = ['Client', 'Witness'].map((name) => ({ name, kind: 'signer' as const }))
  const { template: witnessed } = await saveTestTemplate(sender, { roles })
  // With 21 contracts the witness is expected to get 42 mails, two for each contract. That is well
  // above the 20 at which the resends in the test before stop.
  const people = Array.from({ length: 21 }, (_, index) => person(`Tenant${index}`))
  const wanda = { name: 'Wanda', email: 'wanda@client.example' }
  const { groupId } = await sending.sendContractGroup({
    ...witnessed,
    requestKey: randomUUID(),
    people,
    shared: { witness: wanda },
  })
  const renewal = { revision: 1, tokenGeneration: 1, expiresAt: null }
  for (const { id } of platform.records.of(COPIES).list({ groupId }))
    await manager.renewCopyLink(id, renewal, freshKey())
  expect(await mailCount(wanda.email)).toBe(2 * people.length)
})

it("shows signers the color of the workspace's default brand kit, not of its first", async () => {
  const kits = platform.records.of(entityKind('brand-kit'))
  const ownerId = platform.records.of(USERS).find({ email: 'host@example.com' })!.id
  // Marks the last kit in the list as the default and gives it a color of its own, so taking the
  // first kit would show up as another color.
  kits.update(kits.list({ ownerId }).at(-1)!.id, { colors: { primary: '#0a7a3a' }, isGlobalDefault: true })
  const { signers } = await sendTestContract(host.sender)
  expect(platform.records.of(COPIES).get(signers[0]!.copyId)?.sender.brandColor).toBe('#0a7a3a')
})

it('limits the mails to strangers and signers, whatever is done to a contract that was sent', async () => {
  const { sender } = host
  // The host comes first in the sequence, so the client's turn to be asked has not come yet.
  const { copyId, signers } = await sendTestContract(sender, {
    roles: [
      { name: 'Host', kind: 'host' },
      { name: 'Client', kind: 'signer' },
    ],
    send: { sequential: true },
  })
  const [{ roleId }] = signers
  // `tokenGeneration` has to match the copy's present one. The first renewal raises it from 1 to
  // 2, and a refused one leaves it, so both later calls pass 2.
  const renewFor = async (email: string, tokenGeneration: number) => {
    const headers = { 'X-Contract-Request-Key': randomUUID() }
    const body = { revision: 1, tokenGeneration, expiresAt: null, recipients: [{ roleId, email }] }
    const path = `/api/contracts-v1/copies/${copyId}/renew`
    return (await platform.call('POST', path, { token: sender.token, headers, body })).status
  }
  expect(await renewFor('uma@client.example', 1)).toBe(200)

  // From here on each rate limit reports that it is used up, with 60 seconds to wait.
  const usedUp = vi.spyOn(RateLimit.prototype, 'waitSeconds').mockReturnValue(60)
  onTestFinished(() => usedUp.mockRestore())
  expect(await renewFor('stranger@client.example', 2)).toBe(429)
  // The address is Uma's present one in other capitals, so it passes where a new address was
  // refused just before.
  expect(await renewFor('UMA@client.example', 2)).toBe(200)
  const uma = await readTestSigner(sender, { copyId, roleId, name: 'Uma', email: 'uma@client.example' })
  await expect(openTestLink(platform.origin, uma)).rejects.toThrow('429')
  // The host's signature makes it Uma's turn. Signing succeeds with the limit used up, but her
  // mailbox has to stay empty.
  await signAsTestHost(sender, copyId)
  expect(await mailCount('uma@client.example')).toBe(0)
})
