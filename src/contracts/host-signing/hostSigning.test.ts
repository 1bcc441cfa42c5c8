/*
 * Drives the host's signing state against a locally started test platform and checks which
 * signatures end up on the copies. A test sends fresh copies of one saved template, opens a
 * `HostSigning` on one of them, changes the form and signs, then mostly reads the result back from
 * the platform or from the signing state. The platform, the clients and the template are set up
 * once and shared, so the tests stay apart only by sending copies of their own. Where a test needs
 * a lost answer or a refusal, it replaces single API calls through `open`.
 */
import { createHash } from 'node:crypto'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { SavedContractTemplate } from '@protocol/contracts/records'
import {
  connectTestClients,
  freshKey,
  type TestClients,
} from '../../../local-platform/contracts/testing/connectTestClients'
import {
  drawTestSignature,
  readTestSigner,
  saveTestTemplate,
  signByTestLink,
} from '../../../local-platform/contracts/testing/sendTestContract'
import { startTestPlatform, type TestPlatform } from '../../../local-platform/startTestPlatform'
import { contractsError } from '../core/client/errors'
import { listEntries } from './dialog/OthersEntries'
import { createHostSignAttempt, type HostSignCopy, type HostSignForm } from './hostSignAttempt'
import { HostSigning } from './HostSigning'
import type { HostSignApi } from './signCopies'

let platform: TestPlatform
let clients: TestClients
let template: SavedContractTemplate

// Vitest hoists this call above the imports, so the factory itself must not read `template`; only
// the inner function does, long after `beforeAll` has set it. The pages are simply those of the
// template, but the digest is computed from the bytes that were really read, so the digest check
// in `loadHostSigning` still has something to compare.
vi.mock('../core/pdf/inspectContractPdf', () => ({
  inspectContractPdf: async (file: Blob) => ({
    ...template.document,
    sha256: createHash('sha256')
      .update(await file.bytes())
      .digest('hex'),
  }),
}))
// Code that pauses through this helper goes on at once, so no test spends real time waiting.
vi.mock('@/lib/async/wait', () => ({ wait: async () => true }))

beforeAll(async () => {
  // The order matters: the clients connect to the running platform, and the template is saved by
  // one of them.
  platform = await startTestPlatform()
  clients = await connectTestClients(platform)
  template = (await saveTestTemplate(clients.sender)).template
})
afterAll(() => platform.stop())

const typed = (text: string) => ({ signature: { method: 'typed', text, font: 'serif' } as const })

async function sendCopies(count: number) {
  const { templateId, templateRevision } = template
  const people = Array.from({ length: count }, (_, index) => ({
    name: 'Ada',
    email: `ada${index}@client.example`,
  }))
  const { items } = await clients.sending.sendContractGroup({
    requestKey: crypto.randomUUID(),
    templateId,
    templateRevision,
    people,
  })
  // Refused items are dropped. `loadHostSigning` compares this revision with the one the platform
  // reports, so 1 has to be the revision of a copy that was just sent.
  const copies = items.flatMap((item) => (item.ok ? { id: item.copyId, revision: 1, title: '' } : []))
  // The tuple type only lets callers take up to three copies without checks for undefined. After
  // `sendCopies(1)` just the first may be used.
  return copies as [HostSignCopy, HostSignCopy, HostSignCopy]
}

/**
 * Passing the same `attempt` to a second call stands for a dialog that is closed and opened again:
 * the state is new, but the commands already built are kept.
 */
async function open(
  copy: HostSignCopy,
  api: Partial<HostSignApi> = {},
  { attempt = createHostSignAttempt(), group = [] as readonly HostSignCopy[] } = {},
) {
  const signing = new HostSigning({ ...clients.manager, ...api }, copy, attempt, group)
  await signing.load()
  return signing
}

/** The client of one of `sendCopies` signs by their link. */
async function signAsClient({ id: copyId }: HostSignCopy, index: number, entries = {}) {
  // The address must be the one that `sendCopies` made, so `index` is the position of the copy in
  // its group.
  const client = { copyId, roleId: 'client', name: 'Ada', email: `ada${index}@client.example` }
  await signByTestLink(platform.origin, await readTestSigner(clients.sender, client), entries)
}

/**
 * One list of names for each copy, in the order in which the platform returns the signatures.
 */
const signedNamesOn = (copies: readonly HostSignCopy[]) =>
  Promise.all(
    copies.map(async ({ id }) =>
      (await clients.manager.getHostSignView(id)).signatures.map(({ legalName }) => legalName),
    ),
  )

// Each row spoils one value of a form that is otherwise complete. A typed mark of one space is
// trimmed to nothing and so counts as missing, while 201 letters pass that check and fail later,
// in the reading of the mark.
it.each<[string, Partial<HostSignForm>]>([
  ['invalid_name', { legalName: ' ' }],
  ['invalid_timezone', { timeZone: '+02:00' }],
  ['required_field_missing', { marks: typed(' ') }],
  ['invalid_signature', { marks: typed('x'.repeat(201)) }],
  ['invalid_signing_details', { consent: false }],
])('sends nothing after "%s", and stays usable', async (code, wrong) => {
  const signHostCopy = vi.fn()
  const signing = await open((await sendCopies(1))[0], { signHostCopy })
  // `wrong` is spread last so that it replaces the good value. Name, address and time zone come
  // from the prefill unless the row changes them.
  signing.change({ marks: typed('Hana'), consent: true, ...wrong })
  await signing.sign()
  expect([signing.state.get().phase, signing.canSign]).toEqual([{ at: 'failed', code }, true])
  expect(signHostCopy).not.toHaveBeenCalled()
})

it('signs a whole group once, through lost answers and a dialog that is opened again', async () => {
  const group = await sendCopies(3)
  let deafTo = group[0].id
  const signHostCopy = vi.fn<HostSignApi['signHostCopy']>(async (id, ...rest) => {
    // The platform signs first and the error comes after, so the signature exists although the
    // caller is told that nothing was confirmed.
    const receipt = await clients.manager.signHostCopy(id, ...rest)
    if (id === deafTo) throw contractsError('request_unconfirmed')
    return receipt
  })
  // Held outside both dialogs: it carries the commands and request keys from the first to the
  // second.
  const attempt = createHostSignAttempt()
  const first = await open(group[0], { signHostCopy }, { attempt, group })
  first.change({
    legalName: 'Hana Host',
    marks: { signature: { method: 'drawn', blob: drawTestSignature() } },
    consent: true,
  })
  expect(await first.sign()).toBe(false)

  // Now the first copy gets its answer, and the second copy of the group loses its own.
  deafTo = group[1].id
  const second = await open(group[0], { signHostCopy }, { attempt, group })
  await second.sign()
  // `signGroup` starts its count at 1 for the copy signed before it. The next one loses its answer
  // and counts as failed, the last is signed: 2 signed and 1 failed of 3. An unconfirmed request
  // is no refusal, hence `group_partial` and not `group_blocked`.
  expect(second.state.get()).toMatchObject({
    phase: { code: 'group_partial' },
    progress: { signed: 2, failed: 1, total: 3 },
  })

  deafTo = ''
  // This name must reach no copy. The commands kept in the attempt already hold the first one, and
  // a repeat sends them unchanged.
  second.change({ legalName: 'Somebody Else' })
  expect(await second.sign()).toBe(true)
  expect(await signedNamesOn(group)).toEqual([['Hana Host'], ['Hana Host'], ['Hana Host']])
  // Some copies were sent more than once, yet there are only three keys: a repeat carries the key
  // of its first call.
  expect(new Set(signHostCopy.mock.calls.map(([, { requestKey }]) => requestKey)).size).toBe(3)
})

it.each([
  ['opened', 'signed', 2],
  ['read', 'failed', 3],
])(
  'never signs a copy of the group that was amended before the dialog was %s',
  async (when, at, copyCount) => {
    const group = await sendCopies(3)
    // The amendments are part of `termsOf`, so this copy no longer has the terms of the one that
    // the host reads.
    const amend = () => clients.manager.amendHostCopy(group[1].id, 1, 'The fee is doubled.', [], freshKey())
    if (when === 'opened') await amend()
    const signing = await open(group[0], {}, { group })
    if (when === 'read') await amend()
    signing.change({ legalName: 'Hana', marks: typed('Hana'), consent: true })
    await signing.sign()
    // Amended before opening, the copy is left out and the other 2 are signed without a failure.
    // Amended after loading, it is still among the 3, and `readCopy` refuses it with
    // `copy_changed` when its turn comes.
    expect(signing.state.get()).toMatchObject({ phase: { at }, copyCount })
    expect(await signedNamesOn(group)).toEqual([['Hana'], [], ['Hana']])
    // `group[1]` still says revision 1, which the amendment has outdated, so opening it alone
    // fails as well.
    expect((await open(group[1])).state.get().phase).toEqual({ at: 'failed', code: 'revision_changed' })
  },
)

it('signs no copy on which somebody has written more than the host was shown, until they are shown it', async () => {
  const group = await sendCopies(3)
  // Written before the dialog opens, so the host is shown this text and may sign the copy.
  await signAsClient(group[2], 2, { 'client:text': 'The client pays.' })
  const signing = await open(group[0], {}, { group })
  const written = () => listEntries(signing.state.get().others)
  expect(written()).toMatchObject([{ name: 'Ada', label: 'Company', text: 'The client pays.' }])

  // Written after loading. `signCopy` reports 0 signatures as read for this copy while it now has
  // one, so the platform refuses it; the copy signed earlier by its client goes through with 1.
  await signAsClient(group[1], 1, { 'client:text': 'The host pays.' })
  signing.change({ legalName: 'Hana', marks: typed('Hana'), consent: true })
  expect(await signing.sign()).toBe(false)
  expect(signing.state.get().phase).toEqual({ at: 'failed', code: 'group_blocked' })
  expect(await signedNamesOn(group)).toEqual([['Hana'], ['Ada'], ['Ada', 'Hana']])

  // The failed run has read the others again. Only the copy still to be signed is listed, now with
  // the text that the host had not seen, and so the next press may sign it.
  expect(written()).toMatchObject([{ text: 'The host pays.' }])
  expect(await signing.sign()).toBe(true)
  expect(await signedNamesOn(group)).toEqual([['Hana'], ['Ada', 'Hana'], ['Ada', 'Hana']])
})

it('shows the words in names, marks and ticks of other copies, too', async () => {
  const group = await sendCopies(3)
  const text = 'Ada, who owes nothing'
  // A typed mark can hold words that differ from the signer's name, so it has to be shown like a
  // text field.
  const entries = { 'client:signature': { method: 'typed', font: 'script', text }, 'client:checkbox': true }
  await signAsClient(group[1], 1, entries)
  await signAsClient(group[2], 2)
  const { others } = (await open(group[0], {}, { group })).state.get()
  const written = listEntries(others).map((entry) => [entry.name, entry.text])
  expect(written).toEqual([
    ['Ada', '☑'],
    ['Ada', text],
    ['Ada', ''],
  ])
})

it('keeps a signature as the default when asked, and fills the next form with it', async () => {
  const [first, second, third] = await sendCopies(3)
  const signAndKeep = async (copy: HostSignCopy, name: string, api = {}) => {
    const signing = await open(copy, api)
    signing.change({ marks: typed(name), consent: true })
    signing.state.patch({ kindsToKeep: ['signature'] })
    await signing.sign()
    return signing.state.get().phase
  }
  expect(await signAndKeep(first, 'Kept')).toEqual({ at: 'signed', lostDefaults: false })
  // The profile refuses the entry, but the copy is signed all the same: the phase stays `signed`
  // and only `lostDefaults` tells of the failure.
  const saveProfileSignature = () => Promise.reject(contractsError('profile_full', 409))
  expect(await signAndKeep(second, 'Lost', { saveProfileSignature })).toEqual({
    at: 'signed',
    lostDefaults: true,
  })
  // The saved mark comes from the profile. `withRemembered` fills only marks that are still empty,
  // so what was typed for the second copy cannot replace it.
  expect((await open(third)).state.get().form.marks).toMatchObject(typed('Kept'))
})
