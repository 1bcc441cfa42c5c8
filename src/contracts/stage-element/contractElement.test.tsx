/*
 * Checks the rules of contract elements across reading, rights, saving and proposals. Most cases
 * give only the fields that matter and let `readContract` complete them. What gets stored is seen
 * either through a spy on the `Element` entity or through an `onUpdate` that collects records, and
 * what people are told through spies on `toast`. The `ContractDesk` cases depend on the order of
 * calls, as they are about edits, saves and signatures that overlap.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { mergeElementEdit } from '@/elements/records/common/mergeElementEdit'
import {
  canSignStageContract,
  type ContractElement,
  type ContractSignature,
  readContract,
  unsignedContract,
} from '@/elements/records/contract'
import { apiClient } from '@/lib/api/apiClient'
import { toast } from '@/lib/toasts/toast'
import type { ContractViewProps, DeliverProposal } from './ContractViewProps'
import { ContractDesk } from './full-view/ContractDesk'
import { saveStageContract } from './in-room/saveStageContract'
import { describeDeliveryError } from './proposal/describeDeliveryError'
import { useContractProposalDraft } from './proposal/useContractProposalDraft'
import { viewerRights } from './viewerRights'

const SHARED = { sharedSourceElementId: 'source' }
/**
 * `as const` keeps the status a literal, as the type of a contract's status requires. The viewer
 * in the tables below is `gus`.
 */
const SENT = { ...SHARED, status: 'pending', sent_to_participant_id: 'gus' } as const
/**
 * It has no `user_id`; the cases about rights add one to say whose signature it is.
 */
const OF_GUEST: ContractSignature = {
  party: 'participant',
  user_name: 'Gus',
  signature_data: 'Gus',
  signed_at: '2030-01-01T00:00:00Z',
}

// The guest is known by a participant id and an account id, and either may match: `old` is not his
// seat, but `u1` is his account. A matching recipient is not enough while the status is `signed`,
// or when `canSign` is false.
it.each<[string, Partial<ContractElement>, boolean]>([
  ['an own draft', {}, true],
  ['one sent to him', SENT, true],
  ['one sent to his account', { ...SENT, sent_to_participant_id: 'old', sent_to_user_id: 'u1' }, true],
  ['one sent to another', { ...SENT, sent_to_participant_id: 'ida' }, false],
  ['one sent to nobody', { ...SHARED, status: 'pending' }, false],
  ['one that only the host has signed, unsent', { ...SENT, status: 'signed' }, false],
  ['one that the server keeps from him', { ...SENT, canSign: false }, false],
  ['a completed one', { ...SENT, status: 'completed' }, false],
])('whether a guest may sign %s', (_, contract, expected) =>
  expect(canSignStageContract(contract, { participantId: 'gus', userId: 'u1' })).toBe(expected),
)

// The two booleans are the right to sign and the right to propose. The first stays true for
// somebody who has already signed, so it means that the participant's slot is theirs, not that a
// signature is still due. At the tablet the signature's `gus` matches the participant id, though
// the account is `desk`. The id `seat` matches neither, and there `canSign: true` from the server
// decides.
it.each<[string, Partial<ContractElement>, Partial<ContractViewProps>, boolean, boolean]>([
  ['the guest whom it was sent to', SENT, {}, true, true],
  ['a guest whom it was not sent to', { ...SENT, sent_to_participant_id: 'ida' }, {}, false, false],
  ['a guest after another has signed', { signatures: [{ ...OF_GUEST, user_id: 'ida' }] }, {}, false, true],
  [
    'a patient who has signed, at a tablet where the front desk is signed in',
    { signatures: [{ ...OF_GUEST, user_id: 'gus' }] },
    { currentUserId: 'desk' },
    true,
    true,
  ],
  [
    'an attendee who has signed, whom the server knows by another id',
    { signatures: [{ ...OF_GUEST, user_id: 'seat' }], canSign: true },
    { canSubmitProposal: true },
    true,
    true,
  ],
  ['an attendee whom the server refuses', { canSign: false }, { canSubmitProposal: false }, false, false],
])('offers %s what the room will take', (_, terms, inputs, maySign, mayPropose) => {
  // The terms of a case come last and can override these defaults.
  const contract = readContract({ content: 'Terms', mode: 'interactive', allow_proposals: true, ...terms })
  const view = { contract, onUpdate: async () => true, currentParticipantId: 'gus', ...inputs }
  const { signsAs, canPropose } = viewerRights(view)
  expect([signsAs === 'participant', canPropose]).toEqual([maySign, mayPropose])
})

it("leaves collected signatures as they are through the editor's reading and saving", () => {
  const stored = { name: 'NDA', signatures: [OF_GUEST], status: 'signed' }
  const draft = readContract(stored)
  expect(draft.signatures).toEqual([OF_GUEST])
  // `toMatchObject` ignores fields that reading has added, so only a loss or change of the stored
  // ones fails.
  expect(mergeElementEdit(stored, { ...draft, name: 'Other' })).toMatchObject({ ...stored, name: 'Other' })
})

it('copies the terms of a signed contract, and nothing of its signing', () => {
  // `toEqual` allows no extra field with a value, so each mark of sending and signing listed here
  // has to be gone from the copy.
  const signing = { ...SENT, sentToName: 'Gus', signatures: [OF_GUEST], contractRunId: 'run' }
  // These two settings outlive the copying, while `envelope_id`, which belongs to one signing, is
  // dropped.
  const integration = { provider: 'docusign', sync_enabled: true }
  expect(
    unsignedContract({ ...signing, content: 'Terms', integration: { ...integration, envelope_id: 'e1' } }),
  ).toEqual({ content: 'Terms', integration })
  // The participant's address is kept from an unsigned contract, but dropped as soon as there is a
  // signature.
  const forGus = { participant_email: 'gus@example.com' }
  expect(unsignedContract(forGus)).toMatchObject(forGus)
  expect(unsignedContract({ ...forGus, signatures: [OF_GUEST] })).not.toMatchObject(forGus)
})

it("adds a guest's signature that came meanwhile to what the host writes", async () => {
  const update = vi.spyOn(apiClient.entities.Element, 'update').mockResolvedValue({})
  const room = { emitContractSignature: vi.fn(), emitDemoContractUpdate: vi.fn() }
  // `latest` already has the guest's signature, while the record to be saved below knows nothing
  // of it.
  const on = {
    id: 'c1',
    latest: readContract({ signatures: [OF_GUEST] }),
    isStaged: false,
    room,
    present: vi.fn(),
  }
  expect(await saveStageContract(on, readContract({ content: 'Terms' }))).toBe(true)
  // The second argument of `update` is what gets written. Its status is `signed`, though neither
  // record was given one here.
  expect(update.mock.calls[0]?.[1]).toMatchObject({ data: { signatures: [OF_GUEST], status: 'signed' } })
})

it('sends a contract with the terms that a colleague has mended in the library meanwhile', async () => {
  const { Element } = apiClient.entities
  // The library says $90, while `latest` and the host's record both say $900. The host has thus
  // changed only the status, so the library's text stands and the status becomes `pending`.
  vi.spyOn(Element, 'get').mockResolvedValue({ id: 'c1', data: { content: '$90', file_url: '' } })
  const update = vi.spyOn(Element, 'update').mockResolvedValue({})
  const latest = readContract({ content: '$900' })
  const room = { emitContractSignature: vi.fn(), emitDemoContractUpdate: vi.fn() }
  await saveStageContract(
    { id: 'c1', latest, isStaged: false, room, present: vi.fn() },
    { ...latest, status: 'pending' },
  )
  // The last call is read because the spy may still hold the call of the test before.
  expect(update.mock.lastCall?.[1]).toMatchObject({ data: { content: '$90', status: 'pending' } })
  // `Element` is shared by the tests, so its methods are put back.
  vi.restoreAllMocks()
})

function deskWithSlowSaves() {
  const saved: ContractElement[] = []
  const contract = readContract({ ...SHARED, content: 'Start' })
  // The record is added one microtask late, so saves asked for in the same turn overlap. The
  // answer is undefined, which counts as stored.
  const onUpdate = async (record: ContractElement) => void saved.push(await Promise.resolve(record))
  return { saved, contract, desk: new ContractDesk({ contract, onUpdate }) }
}

// While `a` is being saved, `b` waits and is replaced by the next text. With `c` last, `a` and `c`
// are stored; with `a` last, the waiting text equals the stored one and nothing more is written.
it.each([
  [
    ['a', 'b', 'c'],
    ['a', 'c'],
  ],
  [['a', 'b', 'a'], ['a']],
])('saves of the texts %j only %j', async (texts, expected) => {
  const { saved, contract, desk } = deskWithSlowSaves()
  // All texts are queued before the first save ends. Even the caller whose text was skipped gets
  // true.
  const answers = await Promise.all(texts.map((content) => desk.queueContractSave({ ...contract, content })))
  expect(answers).toEqual([true, true, true])
  expect(saved.map(({ content }) => content)).toEqual(expected)
})

it('tells a host whose last words came after a guest has signed', async () => {
  const told = vi.spyOn(toast, 'error')
  const { saved, contract, desk } = deskWithSlowSaves()
  // The order matters: the text is typed first, then `follow` brings in the guest's signature, and
  // only then is the text saved. Nothing is stored, and the typed text is given up.
  desk.editText('New terms')
  desk.follow({ contract: { ...contract, signatures: [OF_GUEST] } })
  await desk.saveText()
  expect([saved, told.mock.lastCall, desk.state.get().typed]).toEqual([
    [],
    ['The text cannot change once somebody has signed.'],
    null,
  ])
})

it('stores typed text before a signature, which then names that text', async () => {
  const { saved, desk } = deskWithSlowSaves()
  desk.editText('New terms')
  await desk.signContract('host', { method: 'typed', data: 'Hana' })
  // Two records in this order: the typed terms, then the signature. `reviewedContent` is there
  // because the contract is a shared one.
  expect(saved).toMatchObject([{ _termsSave: true }, { signatures: [{ reviewedContent: 'New terms' }] }])
})

// An answer that is an object counts as stored, and `isMailed` in it picks the sentence. If no
// mail went out, the missing address decides whether the host is asked to add one.
it.each([
  ['gus@example.com', { isMailed: true }, 'Signature saved. Email notification sent.'],
  ['gus@example.com', { isMailed: false }, 'Signature saved!'],
  ['', { isMailed: false }, 'Signature saved. Add a signer email to send notifications.'],
])(
  'tells a host whose contract names "%s" what the room has answered: %o',
  async (guest, answer, sentence) => {
    const told = vi.spyOn(toast, 'success')
    const contract = readContract({ content: 'Terms', participant_email: guest })
    const desk = new ContractDesk({ contract, onUpdate: async () => answer })
    await desk.signContract('host', { method: 'typed', data: 'Hana' })
    expect(told.mock.lastCall).toEqual([sentence])
  },
)

it('repeats a proposal under one request id, also after a reload, until its words change', async () => {
  // `ok: false` leaves the delivery unconfirmed, so the draft and its request id must be kept for
  // a retry.
  const onCounterProposal = vi.fn<DeliverProposal>().mockResolvedValue({ ok: false })
  // Each call mounts the hook afresh, as a reload would, so whatever carries over has been kept
  // outside the component.
  const open = () =>
    renderHook(() => useContractProposalDraft({ contractId: 'c1', onCounterProposal })).result
  const propose = async (message: string) => {
    const draft = open()
    act(() => draft.current.setCounterProposal(message))
    await act(() => draft.current.submitProposal())
  }
  await propose('Lower')
  // Spaces around the words do not make a new proposal, so this is a retry under the first id.
  await propose(' Lower ')
  onCounterProposal.mockResolvedValue({ ok: true })
  await propose('Lower still')
  const [first, retry, other] = onCounterProposal.mock.calls.map(([{ requestId }]) => requestId)
  expect([retry === first, other === first]).toEqual([true, false])
  // The confirmed delivery has cleared the stored draft, so a fresh mount starts empty.
  expect(open().current.counterProposal).toBe('')
})

// Only the `Error` with a readable sentence is shown in its own words. A database message, a bare
// code and a plain object with a status all give the fallback, even though the object's message
// would read well.
it.each([
  [new Error('Proposals are closed.'), 'Proposals are closed.'],
  [new Error('E11000 duplicate key'), 'fallback'],
  ['not_allowed', 'fallback'],
  [{ status: 503, message: 'Come back later.' }, 'fallback'],
])('words the failed delivery %#', (error, expected) =>
  expect(describeDeliveryError(error, 'fallback')).toBe(expected),
)
