/*
 * Runs the sending form against a local platform with its own mailbox, so that drafts, copies and
 * mails are counted where they end up. `openForm` builds a form on the real client functions, lets
 * a test replace single ones to force an answer or a failure, and collects the results that the
 * form emits. All tests share one platform and one saved template; those that change a template
 * save their own first. The later tests need no sending: they clone the form's facts, alter the
 * clone and ask the rules about it.
 */
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import type { SavedContractTemplate } from '@protocol/contracts/records'
import type { SendResult } from '@protocol/contracts/sending'
import { DAY_MS } from '@protocol/durations'
import {
  connectTestClients,
  freshKey,
  loseNextAnswer,
  type TestClients,
} from '../../../../local-platform/contracts/testing/connectTestClients'
import {
  drawTestSignature,
  saveTestTemplate,
} from '../../../../local-platform/contracts/testing/sendTestContract'
import { startTestPlatform, type TestPlatform } from '../../../../local-platform/startTestPlatform'
import { readMessages } from '../../../../local-platform/testMailbox'
import { contractsError } from '../../core/client/errors'
import { BatchSend } from './BatchSend'
import { areSignersReady, describeOrder, placeInOrder, rolesLeftOut, type SendFacts } from './sendRules'
import { type BatchSendApi, locksOf, outcomeOf } from './sendState'

let platform: TestPlatform
let clients: TestClients
let template: SavedContractTemplate

beforeAll(async () => {
  platform = await startTestPlatform()
  clients = await connectTestClients(platform)
  template = (await saveTestTemplate(clients.sender)).template
})
afterAll(() => platform.stop())

/**
 * The mailbox is shared by all tests, so a test that counts mails needs names that no other test
 * sends to.
 */
const person = (name: string) => ({ name, email: `${name.toLowerCase()}@client.example` })
const mailsTo = (...names: string[]) =>
  Promise.all(names.map(async (name) => (await readMessages(platform, person(name).email)).length))

/**
 * A `draftId` takes precedence over the template that is filled in by default. Members of `api`
 * come last in the merge and so replace the real client functions.
 */
async function openForm({
  draftId = null as string | null,
  templateId = template.templateId,
  api = {} as Partial<BatchSendApi>,
} = {}) {
  const host = {
    identityKey: 'user:host',
    name: 'Hana',
    email: (await clients.sending.senders()).default ?? '',
  }
  const form = new BatchSend({ ...clients.sending, listFolders: clients.manager.listFolders, ...api }, host)
  const results: SendResult[] = []
  // Subscribed before opening, because restoring a draft that is already fully sent emits its
  // result during `open`.
  form.recorded.sent.subscribe((result) => results.push(result))
  // Ends the opening with the test, so that a form still following a send does not go on into the
  // next one.
  onTestFinished(form.close)
  await form.open(templateId, draftId)
  return { form, results }
}

it('makes one draft and one copy each, although the first save and the send lose their answers', async () => {
  const { form, results } = await openForm()
  // Twin has Ada's address in other letter case and is not added, which is why two copies and not
  // three are expected below.
  form.addPeople([person('Ada'), { name: 'Twin', email: 'ADA@client.example' }])
  await loseNextAnswer(platform, '/email-drafts')
  expect(await form.saveBatchDraft()).toBe(false)
  // The setup now differs from the one whose save got no answer. The next save therefore repeats
  // the old request under its old key, learns the draft from it, and then stores the present setup
  // as a further revision of that draft.
  form.addPeople([person('Ben')])
  expect(await form.saveBatchDraft()).toBe(true)
  expect((await clients.manager.listTemplates()).items.filter((row) => row.emailDraft)).toHaveLength(1)

  await loseNextAnswer(platform, '/email-drafts/*/send')
  // The second call finds the activity `sending` and returns at once. If the lost answer surfaces
  // as an error, `send` reads the draft again and takes the result from there.
  await Promise.all([form.sendBatchDraft(), form.sendBatchDraft()])
  expect(results).toMatchObject([{ created: 2, failed: 0 }])
  expect(await mailsTo('Ada', 'Ben')).toEqual([1, 1])
  // Opening the finished draft emits its result once more, without another send.
  expect((await openForm({ draftId: form.state.get().draft?.draftId })).results).toHaveLength(1)
})

it('makes one draft when the answer to its save breaks off half-way', async () => {
  // The first call does reach the server and stores the draft, but the form gets null, as from an
  // answer that was cut short.
  const saveEmailDraft = vi
    .fn(clients.sending.saveEmailDraft)
    .mockImplementationOnce((...save) => clients.sending.saveEmailDraft(...save).then(() => null as never))
  const { form, results } = await openForm({ api: { saveEmailDraft } })
  form.addPeople([person('Half')])
  await form.sendBatchDraft()
  expect([results, form.state.get().error]).toEqual([[], expect.stringMatching(/^Could not save the draft/)])
  await form.sendBatchDraft()
  expect(results).toHaveLength(1)
  // Both saves carry the same key, which lets the server see one request. A new key for the second
  // would ask for a second draft.
  expect(new Set(saveEmailDraft.mock.calls.map(([{ requestKey }]) => requestKey)).size).toBe(1)
})

it('sends a draft that a colleague has prepared in the name of whoever sends it', async () => {
  const prepared = (await openForm()).form
  prepared.addPeople([person('Lara')])
  prepared.change({ fromName: 'Cole', fromEmail: 'cole@example.com' })
  await prepared.saveBatchDraft()
  const { draftId } = prepared.state.get().draft!
  // The first reopened form may use Cole's address and keeps it. The second one asks the real
  // list, which lacks that address, and puts the host's name and address in its place.
  const senders = async () => ({ default: 'host@example.com', senders: ['cole@example.com'] })
  const { form: sharing } = await openForm({ draftId, api: { senders } })
  expect(sharing.state.get().setup.fromName, 'whose address they may use').toBe('Cole')
  const { form, results } = await openForm({ draftId })
  expect(form.state.get().setup).toMatchObject({ fromName: 'Hana', fromEmail: 'host@example.com' })
  await form.sendBatchDraft()
  expect(results).toHaveLength(1)
})

// With `hasSenderLeft` false the sender stays without the address list being asked. With true the
// list decides, and Cole's address is not in it.
it.each([
  ['keeps', false, 'Cole'],
  ['takes over', true, 'Hana'],
])('%s the name of the sender of a recorded send, who has left: %s', async (_, hasSenderLeft, fromName) => {
  const prepared = (await openForm()).form
  prepared.addPeople([person('Lara')])
  prepared.change({ fromName: 'Cole', fromEmail: 'cole@example.com' })
  await prepared.saveBatchDraft()
  const { draftId } = prepared.state.get().draft!
  const attempt = { draftRevision: 1, at: '2026-01-02T10:00:00Z', hasSenderLeft }
  // Adds a recorded attempt to the real draft, so the case needs no actual send.
  const getEmailDraft: BatchSendApi['getEmailDraft'] = async (asked) => ({
    ...(await clients.sending.getEmailDraft(asked)),
    attempt,
  })
  const { form } = await openForm({ draftId, api: { getEmailDraft } })
  expect(form.state.get().setup.fromName).toBe(fromName)
})

it('keeps the copies that were made while a failed signer is corrected', async () => {
  const { form, results } = await openForm()
  // Makes the platform fail for this one address, so the first send ends with Cleo's copy made and
  // Typo's not.
  await platform.call('POST', '/local/faults', {
    body: { switch: 'contractSigner', email: person('Typo').email },
  })
  form.addPeople([person('Typo'), person('Cleo')])
  await form.sendBatchDraft()
  // A partly failed send locks the form without freezing it: signers can still be removed and
  // added, which the next step relies on.
  expect(locksOf(form.state.get())).toEqual({ isFrozen: false, isLocked: true, isRemovalLocked: false })

  form.change({ people: form.state.get().setup.people.slice(1) })
  form.addPeople([person('Dev')])
  const state = form.state.get()
  // Cleo keeps the good outcome of the first send, while Dev has none yet.
  expect(state.setup.people.map((one) => outcomeOf(state, one)?.ok)).toEqual([true, undefined])
  await form.sendBatchDraft()
  // The first send emitted nothing, because a result is emitted only when no copy has failed.
  // Cleo's single mail shows that the second send did not repeat that copy.
  expect(results).toHaveLength(1)
  expect(await mailsTo('Typo', 'Cleo', 'Dev')).toEqual([0, 1, 1])
})

it('says why the server refuses a send', async () => {
  // Saving still works, so the refusal comes from the send alone. The draft read afterwards holds
  // no finished result, and the form falls back to the text for the error code.
  const sendEmailDraft = vi.fn().mockRejectedValue(contractsError('sender_address_unproved', 403))
  const { form } = await openForm({ api: { sendEmailDraft } })
  form.addPeople([person('Hugo')])
  await form.sendBatchDraft()
  expect(form.state.get().error).toMatch(/Confirm it first, at the top of your workspace/)
})

it('blocks a draft whose template has changed until the new revision is taken', async () => {
  const { template: own } = await saveTestTemplate(clients.sender)
  const first = (await openForm({ templateId: own.templateId })).form
  first.addPeople([person('Eve')])
  await first.saveBatchDraft()
  // Saving the template again gives it a new revision, while the draft still names the old one.
  await clients.manager.saveTemplate({ ...own, name: 'Renamed' }, freshKey())

  const { form, results } = await openForm({ draftId: first.state.get().draft?.draftId })
  expect([form.state.get().block, form.canSend]).toEqual(['changed', false])
  // Choosing the template lifts the block but leaves the draft's baseline, so the send that
  // follows first saves the draft with the new revision.
  await form.chooseTemplate(own.templateId)
  await form.sendBatchDraft()
  expect(results).toHaveLength(1)
})

// Only a retryable failure leaves the draft sendable, since it says nothing about the template
// itself. The draft brings its own copy of the template, so the form opens in both cases.
it.each([
  ['can be sent while its template cannot be looked up', contractsError('request_unconfirmed'), null],
  ['is blocked once its template is gone', contractsError('template_not_found', 404), 'unavailable'],
])('a restored draft %s', async (_, failure, block) => {
  const { form: first } = await openForm()
  first.addPeople([person('Moe')])
  await first.saveBatchDraft()
  const getTemplate = vi.fn().mockRejectedValue(failure)
  const { form } = await openForm({ draftId: first.state.get().draft?.draftId, api: { getTemplate } })
  expect([form.state.get().block, form.canSend]).toEqual([block, block === null])
})

it('keeps the people of a form whose template changes before anything was saved', async () => {
  const { template: own } = await saveTestTemplate(clients.sender)
  const { form, results } = await openForm({ templateId: own.templateId })
  form.addPeople([person('Nora')])
  // The open form still holds the old revision. Its first save is refused, and as there is no
  // draft yet, the refusal can only concern the template and sets the block.
  await clients.manager.saveTemplate({ ...own, name: 'Renamed' }, freshKey())
  await form.sendBatchDraft()
  expect(form.state.get()).toMatchObject({
    block: 'changed',
    error: expect.stringMatching(/^This template changed/),
  })
  await form.chooseTemplate(own.templateId)
  await form.sendBatchDraft()
  expect([results.length, await mailsTo('Nora')]).toEqual([1, [1]])
})

// The deadline to come passes into the setup unaltered; the past one becomes null, so the links do
// not start out expired.
it.each([
  ['still to come', '2999-01-03T22:59:00.000Z', '2999-01-03T22:59:00.000Z'],
  ['past', '2020-01-03T22:59:00.000Z', null],
])('a deadline of the template that is %s applies to its links, too', async (_, expiresAt, expiry) => {
  const getTemplate = async () => ({ ...template, expiresAt })
  const { form } = await openForm({ api: { getTemplate } })
  expect(form.state.get().setup.expiry).toBe(expiry)
})

it('counts the days that a template names from when a copy is sent', async () => {
  const { template: own } = await saveTestTemplate(clients.sender)
  await clients.manager.saveTemplate({ ...own, expiresInDays: 3 }, freshKey())
  // Opens the form as if five days had passed since the template was saved. The real clock returns
  // even when opening fails.
  vi.setSystemTime(Date.now() + 5 * DAY_MS)
  const { form } = await openForm({ templateId: own.templateId }).finally(() => vi.useRealTimers())
  const { expiry } = form.state.get().setup
  // Five days of shift plus the three of the template make 8 from the real present, and 9 leaves
  // room for the time of day. Counting from when the template was saved would give about 3.
  expect(Math.round((Date.parse(expiry ?? '') - Date.now()) / DAY_MS)).toBeOneOf([8, 9])
})

it('follows a send that runs in another tab', async () => {
  const first = (await openForm()).form
  first.addPeople([person('Fay')])
  await first.sendBatchDraft()
  const { draft } = first.state.get()
  // The first answer, used for restoring, shows the send still running. Later ones show it
  // finished, so the form can only learn the result by asking again.
  const getEmailDraft = vi
    .fn()
    .mockResolvedValueOnce({ ...draft, result: null, sending: true })
    .mockResolvedValue(draft)
  const { form, results } = await openForm({ draftId: draft?.draftId, api: { getEmailDraft } })
  expect(locksOf(form.state.get()).isFrozen).toBe(true)
  // The form waits three seconds between its questions, so the limit has to be well above that.
  // The result and the status are set in one go, so the status can be checked right after.
  await expect.poll(() => results, { timeout: 20_000 }).toHaveLength(1)
  expect(form.state.get().status).toBe('Recorded send restored.')
})

it('keeps five attachments and refuses the sixth', async () => {
  const { form } = await openForm()
  // All six go into one call. The sixth finds five files held and stops the loop before its
  // upload, and the five stay.
  await form.attach([1, 2, 3, 4, 5, 6].map((waves) => new File([drawTestSignature(waves)], `${waves}.png`)))
  expect(form.state.get().setup.files).toHaveLength(5)
  expect(form.state.get().error).toBe('Use up to 5 attachments, 10 MB total.')
})

/**
 * Alters the facts in place by adding a role filled by a member. Whether that member is the host
 * decides the case: the host's id is `host`, from the key `user:host`.
 */
const withTeamRole = (memberUserId: string) => (facts: SendFacts) =>
  facts.template.recipients.push({
    roleId: 'co',
    identityKey: '',
    name: '',
    email: '',
    color: '',
    kind: 'team',
    memberUserId,
  })
const withPages = (length: number) => (facts: SendFacts) =>
  (facts.template.document.pages = Array.from({ length }, () => ({ width: 1, height: 1 })))

// The page cases sit on both sides of a limit: 98 and 2 added pages make 100 and pass, 99 and 2
// make 101 and do not. The last case removes the first of three people, which leaves a role of the
// template untaken.
it.each([
  ['two added pages after 98', withPages(98), true],
  ['two added pages after 99', withPages(99), false],
  ['a colleague in a team role', withTeamRole('colleague'), true],
  ['the host in a team role', withTeamRole('host'), false],
  ['added pages while a role is free', (facts: SendFacts) => facts.setup.people.shift(), false],
])('judges a shared copy with %s', async (_, alter, isReady) => {
  const { form } = await openForm()
  form.change({ copyType: 'shared' })
  form.addPeople(['Gus', 'Hal', 'Ida'].map(person))
  // A deep copy, so that the alteration does not reach the form's own record.
  const facts = structuredClone(form.facts) as SendFacts
  alter(facts)
  expect(areSignersReady(facts)).toBe(isReady)
})

it('names the roles of a shared copy that nobody takes', async () => {
  const { form } = await openForm()
  form.change({ copyType: 'shared' })
  form.addPeople([person('Jan')])
  const facts = structuredClone(form.facts) as SendFacts
  const [role] = facts.template.recipients.filter(({ kind }) => kind === 'signer')
  // Jan takes the signer role that the template has. The copy of it under another id has nobody,
  // so it alone is named.
  facts.template.recipients.push({ ...role!, roleId: 'parent-2', name: 'Parent 2' })
  expect(rolesLeftOut(facts).map(({ name }) => name)).toEqual(['Parent 2'])
})

// A host who signs first takes place 1, so the two signers get 2 and 3. A host who signs last
// leaves them 1 and 2.
it.each([
  [['host', 'signer'], [2, 3], 'You sign first.'],
  [['signer', 'host'], [1, 2], 'You sign after them.'],
])('counts the host where %o sign in order', async (kinds, places, sentence) => {
  const { form } = await openForm()
  const facts = structuredClone(form.facts) as SendFacts
  const roles = facts.template.recipients
  // Puts the roles into the order that the case asks for and drops those of other kinds.
  facts.template.recipients = kinds.flatMap((kind) => roles.filter((role) => role.kind === kind))
  facts.setup.sequential = true
  expect([0, 1].map((index) => placeInOrder(facts, index))).toEqual(places)
  expect(describeOrder(facts)).toBe(sentence)
})
