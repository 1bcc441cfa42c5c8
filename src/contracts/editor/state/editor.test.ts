/*
 * Drives `ContractEditor` directly, without rendering anything, and checks its state and what it
 * sends to fake adapters. The PDF inspection is mocked, so empty files will do and the name of a
 * file decides whether it is accepted. The saving tests queue answers in the order in which the
 * requests will use them, then compare the templates and keys that were sent. Such a queue counts
 * requests, not calls of `save`, because one save may send two requests or none.
 */
import { expect, it, vi } from 'vitest'
import { contractsError } from '../../core/client/errors'
import { addHost, addSigner, editRole, removeRoles } from '../roles/roleEdits'
import { ContractEditor, STEP } from './ContractEditor'
import type { EditorInputs } from './editorInputs'
import { commandForKey } from './editorKeys'

/**
 * Has a single page, so 0 is the only page index on which a field can be placed.
 */
const DOCUMENT = { storageKey: 'stored', sha256: 'a'.repeat(64), pages: [{ width: 600, height: 800 }] }
const RECEIPT = { templateId: 'c'.repeat(24), templateRevision: 1, status: 'draft' } as const

vi.mock('../../core/pdf/inspectContractPdf', () => ({
  async inspectContractPdf({ name }: File) {
    if (name === 'locked.pdf') throw new Error('This PDF needs a password. Upload an unlocked copy.')
    // The checksum is the same for every accepted file, so repeated uploads in one editor must
    // share their idempotency key.
    return { bytes: new Uint8Array(4), sha256: 'b'.repeat(64), pages: [{ width: 300, height: 400 }] }
  },
}))

type Adapters = Required<NonNullable<EditorInputs['adapters']>>

/**
 * The template has no id, so the first save makes a new one. Inputs given by a test replace these
 * defaults.
 */
const openEditor = (inputs: EditorInputs = {}) =>
  new ContractEditor({ initialTemplate: { name: 'Lease', folderId: 'f', document: DOCUMENT }, ...inputs })

/**
 * Gives each recipient a signature field, without which a full save is held back. A new draft has
 * two recipients, so this leaves two fields and two steps to undo; changing the active role is not
 * a step.
 */
function signable(editor: ContractEditor) {
  for (const { roleId } of editor.draft.recipients) {
    editor.state.patch({ activeRoleId: roleId })
    editor.place('signature', 0)
  }
  return editor
}

/**
 * A key that has no command for the editor's present state does nothing.
 */
const press = (editor: ContractEditor, key: string, held = {}) =>
  commandForKey(editor, { key, ctrlKey: false, metaKey: false, shiftKey: false, ...held })?.()

it('moves, copies and deletes a field by keyboard, each as one step to undo', () => {
  const editor = openEditor()
  editor.place('text', 0, { x: 0.71, y: 0.5 })
  press(editor, 'ArrowRight', { shiftKey: true })
  press(editor, 'ArrowUp')
  // With Shift the arrow moved the field by 0.01, without it by 0.005.
  expect(editor.selected).toMatchObject({ x: 0.72, y: 0.495 })
  press(editor, 'd', { metaKey: true })
  // The copy must have an id of its own, or selecting and deleting would hit both fields.
  expect(new Set(editor.draft.fields.map(({ id }) => id)).size).toBe(2)
  press(editor, 'Backspace')
  // The first Backspace removed the copy and with it the selection, so this one has nothing to
  // delete and the original stays.
  press(editor, 'Backspace')
  expect(editor.draft.fields).toHaveLength(1)
  // Five steps were made: the placing, two moves, the copy and one deletion. Undoing them all
  // leads back to the draft as opened.
  for (let step = 0; step < 5; step++) press(editor, 'z', { ctrlKey: true })
  expect(editor.isDirty).toBe(false)
  press(editor, 'Z', { ctrlKey: true, shiftKey: true })
  // One redo restores the placing alone: x is 0.71 again, not the 0.72 after the move.
  expect(editor.draft.fields).toMatchObject([{ x: 0.71 }])
})

it('keeps roles, their fields and the active role consistent', () => {
  const editor = signable(openEditor())
  const [host = '', signer = ''] = editor.draft.recipients.map(({ roleId }) => roleId)
  editor.state.patch({ activeRoleId: host })
  editor.place('text', 0)
  const textId = editor.selected?.id ?? ''
  editor.editField(textId, { hostDetail: 'phone' })
  // A host detail belongs to the role it was chosen for, so giving the field to another role
  // empties it.
  editor.editField(textId, { roleId: signer })
  expect(editor.selected?.hostDetail).toBe('')

  editor.edit(removeRoles(({ kind }) => kind === 'host'))
  // The host's signature field goes with the role. The text field stays, because it now belongs to
  // the signer.
  expect(editor.draft.fields).toHaveLength(2)
  // The active role was the host, so it falls back to the first recipient that is left.
  expect(editor.state.get().activeRoleId).toBe(signer)
  editor.undo()
  // The role and its field were removed in one step, so a single undo brings the field back.
  expect(editor.draft.fields).toHaveLength(3)

  editor.edit(editRole(signer, { kind: 'team', memberUserId: 'd'.repeat(24) }))
  // Turning a team role back into a signer must also drop the member that was tied to it.
  editor.edit(editRole(signer, { kind: 'signer' }))
  // Two roles plus 25 signers and a host would be 28, but the list stops at 20, each with its own
  // color.
  for (let added = 0; added < 25; added++) editor.edit(addSigner)
  editor.edit(addHost)
  const { recipients } = editor.draft
  expect(recipients[1]?.memberUserId).toBeUndefined()
  expect(recipients[2]?.name).toBe('Signer 2')
  expect(new Set(recipients.map(({ color }) => color)).size).toBe(20)
  expect(recipients).toHaveLength(20)
})

it('saves an unfinished contract only as a draft, and leads to what is missing', async () => {
  const saveTemplate = vi.fn<Adapters['saveTemplate']>().mockResolvedValue(RECEIPT)
  const editor = openEditor({ adapters: { saveTemplate } })
  await editor.save()
  expect(saveTemplate).not.toHaveBeenCalled()
  // Each problem shown overrides the one before, so the state ends at the last: the second
  // recipient's missing signature.
  for (const problem of editor.highlightedProblems) editor.showProblem(problem)
  expect(editor.state.get()).toMatchObject({
    step: STEP.fields,
    armedType: 'signature',
    activeRoleId: editor.draft.recipients[1]?.roleId,
  })
  // Only problems of the document step hold back an unfinished save, so the missing signatures do
  // not matter here.
  await editor.save({ isUnfinished: true })
  expect(saveTemplate.mock.calls).toMatchObject([[{ isTemplate: false }, {}]])
})

it('repeats an unconfirmed save under its key, and goes on with the saved revision', async () => {
  const saveTemplate = vi
    .fn<Adapters['saveTemplate']>()
    .mockRejectedValueOnce(contractsError('request_unconfirmed'))
    .mockResolvedValueOnce({ ...RECEIPT, templateRevision: 0 })
    .mockResolvedValue(RECEIPT)
  const editor = signable(openEditor({ adapters: { saveTemplate } }))
  // The first call sets the running operation before it awaits anything, so the second finds the
  // editor locked and sends nothing.
  await Promise.all([editor.save(), editor.save()])
  // The receipt for this request has revision 0, which does not count as a confirmation, so the
  // save remains open under the same key.
  await editor.save()
  expect(editor.state.get().error).toMatch(/^Save did not confirm/)
  // Failed saves leave the undo history alone: both signature placements are still in it.
  expect(editor.state.get().history.past).toHaveLength(2)
  await editor.save()
  editor.undo()
  // The confirmed save started the history anew, so the undo had nothing to take back and the
  // draft still equals the baseline.
  expect(editor.isDirty).toBe(false)
  await editor.save()
  const keys = saveTemplate.mock.calls.map(([, { idempotencyKey }]) => idempotencyKey)
  // Five saves made four requests. The first three repeat one unconfirmed save; the fourth follows
  // a confirmed one and gets a new key.
  expect(keys.map((key) => key === keys[0])).toEqual([true, true, true, false])
  expect(saveTemplate.mock.lastCall?.[0]).toMatchObject({
    templateId: RECEIPT.templateId,
    templateRevision: 1,
  })
})

it('a draft that is changed after a lost answer stays one template', async () => {
  const saveTemplate = vi
    .fn<Adapters['saveTemplate']>()
    .mockRejectedValueOnce(contractsError('request_unconfirmed'))
    .mockResolvedValueOnce(RECEIPT)
    .mockRejectedValueOnce(contractsError('invalid_template', 400))
    .mockResolvedValue({ ...RECEIPT, templateRevision: 2 })
  const editor = signable(openEditor({ adapters: { saveTemplate } }))
  await editor.save()
  editor.edit((draft) => ({ ...draft, name: 'Sublease' }))
  // Sends two requests: first the lost "Lease" under its old key, which yields the template id,
  // then "Sublease" with that id. The second is refused for good, so nothing counts as lost
  // afterwards.
  await editor.save()
  // The id was also written into the past drafts, so the undone "Lease" keeps it and updates the
  // same template.
  editor.undo()
  await editor.save()

  const sent = saveTemplate.mock.calls.map(([template, { idempotencyKey }]) => ({
    ...template,
    idempotencyKey,
  }))
  expect(sent).toMatchObject([
    { name: 'Lease' },
    { name: 'Lease', idempotencyKey: sent[0]?.idempotencyKey },
    { name: 'Sublease', templateId: RECEIPT.templateId, templateRevision: 1 },
    { name: 'Lease', templateId: RECEIPT.templateId, templateRevision: 1 },
  ])
  expect(editor.draft.templateRevision).toBe(2)
})

it('keeps a draft as a new template when its own was deleted meanwhile, and may be undone to before that', async () => {
  const saveTemplate = vi
    .fn<Adapters['saveTemplate']>()
    .mockResolvedValueOnce(RECEIPT)
    .mockRejectedValueOnce(contractsError('template_not_found', 404))
    .mockResolvedValue({ ...RECEIPT, templateId: 'd'.repeat(24) })
  const editor = signable(openEditor({ adapters: { saveTemplate } }))
  await editor.save()
  editor.edit((draft) => ({ ...draft, name: 'Sublease' }))
  await editor.save()
  expect(editor.state.get().error).toMatch(/^This template was deleted/)
  // The deleted template's id was cleared from the past drafts too; otherwise this undo would
  // bring it back and the next save would fail again.
  editor.undo()
  await editor.save()
  expect(saveTemplate.mock.calls.map(([{ templateId }]) => templateId)).toEqual([
    undefined,
    RECEIPT.templateId,
    undefined,
  ])
  expect(editor.draft.templateId).toBe('d'.repeat(24))
})

it('says nothing of "Saved" while a change that was undone may have been stored', async () => {
  const saveTemplate = vi.fn<Adapters['saveTemplate']>().mockResolvedValueOnce(RECEIPT)
  const editor = signable(openEditor({ adapters: { saveTemplate } }))
  await editor.save()
  saveTemplate.mockRejectedValueOnce(contractsError('request_unconfirmed')).mockResolvedValue(RECEIPT)
  editor.edit((draft) => ({ ...draft, name: 'Sublease' }))
  await editor.save()
  editor.undo()
  // The draft equals the baseline again, but the server may hold "Sublease", so it still counts as
  // changed.
  expect(editor.isDirty).toBe(true)
  // Repeats the lost "Sublease" first and then sends "Lease", so that the undone state is the one
  // stored last.
  await editor.save()
  expect(editor.isDirty).toBe(false)
  expect(saveTemplate.mock.lastCall?.[0].name).toBe('Lease')
})

it.each([
  ['copy_edit_unchanged', false, false],
  ['concurrent_copy_change', true, false],
  ['signed_copy_cannot_edit', true, true],
])('after "%s", a sent copy is locked: %s, because it was signed: %s', async (code, isLocked, isSigned) => {
  const editor = signable(
    openEditor({ editingCopy: true, onSaveCopy: () => Promise.reject(contractsError(code, 409)) }),
  )
  await editor.save()
  // No operation runs any more, so a lock at this point can only come from the copy being stale.
  expect(editor.isLocked).toBe(isLocked)
  expect(editor.state.get().isSigned).toBe(isSigned)
})

it('keeps all when an upload fails, and starts a new template when the PDF is replaced', async () => {
  // Echoes the checksum it was given, because the editor refuses a receipt whose checksum differs.
  const uploadPdf = vi.fn<Adapters['uploadPdf']>(async (_, { sha256, pages }) => ({
    documentId: '',
    storageKey: 'new',
    sha256,
    pages: [...pages],
  }))
  // Differs from the inspected bytes, so the test can tell which of the two the editor shows.
  const readPdf = async () => new Blob(['as signers see it'])
  const editor = signable(openEditor({ adapters: { uploadPdf, readPdf, saveTemplate: async () => RECEIPT } }))
  await editor.save()
  // Fails in the inspection, so `uploadPdf` is not called.
  await editor.upload(new File([], 'locked.pdf'))
  expect(editor.state.get().error).toMatch(/needs a password/)
  uploadPdf.mockRejectedValueOnce(contractsError('invalid_pdf'))
  await editor.upload(new File([], 'other.pdf'))
  expect(editor.state.get().error).toMatch(/cannot be signed/)
  uploadPdf.mockRejectedValueOnce(contractsError('checksum_mismatch'))
  await editor.upload(new File([], 'other.pdf'))
  // The failed uploads left the draft as it was saved, so there is nothing new to save.
  expect([editor.state.get().error, editor.isDirty]).toEqual(['PDF upload failed. Try again.', false])
  await editor.upload(new File([], 'other.pdf'))
  expect(editor.draft).toMatchObject({ name: 'Lease', fields: [], document: { storageKey: 'new' } })
  expect(Buffer.from(editor.state.get().bytes ?? []).toString()).toBe('as signers see it')
  // Without its id, the draft no longer updates the template that was saved with the old PDF.
  expect(editor.draft.templateId).toBeUndefined()
  // Two failed uploads and the successful one share a key, since the draft and the checksum were
  // the same.
  expect(new Set(uploadPdf.mock.calls.map(([, options]) => options.idempotencyKey)).size).toBe(1)
})

it('makes no folder whose name is taken, or whose asset folder failed, and none of the two twice', async () => {
  const createFolder = vi
    .fn<Adapters['createFolder']>(async ({ name }) => ({ id: 'new', name }))
    .mockRejectedValueOnce(new Error('offline'))
  const createAssetFolder = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue({})
  const editor = openEditor({
    adapters: { createFolder },
    createAssetFolder,
    folders: [{ id: 'f', name: 'Leases' }],
  })
  const made = [
    await editor.createFolder(' leases '),
    await editor.createFolder('Hires'),
    await editor.createFolder('Hires'),
    await editor.createFolder('Hires'),
  ]
  // The first name matches "Leases" once trimmed and lowercased. Then the asset folder fails, then
  // the contract folder, and the last try makes only the contract folder.
  expect(made).toEqual([false, false, false, true])
  // Each was called twice, one failure and one success: the taken name reached neither, and the
  // last try skipped the asset folder that already existed.
  expect([createAssetFolder, createFolder].map(({ mock }) => mock.calls.length)).toEqual([2, 2])
})
