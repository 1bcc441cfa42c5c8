/*
 * Runs the document functions against each other: drafts are built, serialized, read back,
 * validated, edited and undone, and log lines are written and then translated. Many cases start
 * from `validDraft`, which has no problems of its own, so whatever the validator reports comes
 * from the change that the case made. It builds a new draft at each call, which lets a case change
 * its draft in place without touching the next one.
 */
import { describe, expect, it } from 'vitest'
import { translateActivity, writeActivity } from './activity'
import {
  type ContractDraft,
  createContractDraft,
  DEFAULT_CONSENT_TEXT,
  moveContractRole,
} from './contractDraft'
import { type ContractEditHistory, contractEditReducer } from './editHistory'
import { clampFieldGeometry, createContractField, findFreeFieldSpot } from './fields'
import { countSignerProgress } from './roles'
import { serializeContractTemplate } from './serializeContractTemplate'
import { validateContract } from './validateContract'

const LETTER = { width: 612, height: 792 }
/**
 * The fixed id replaces the random one, so that cases can expect keys such as `f-tenant`. On this
 * page the field is 0.28 wide and 36 / 792, about 0.045, high.
 */
const signatureOf = (roleId: string) => ({
  ...createContractField('signature', roleId, 0, 0.1, 0.1, LETTER),
  id: `f-${roleId}`,
})

/**
 * The roles name no kind: the first then becomes the host and the second a signer, which meets the
 * demand for a participant. Both signatures lie on the same spot, as overlap is no problem to the
 * validator.
 */
const validDraft = () =>
  createContractDraft({
    name: 'Lease',
    folderId: 'folder',
    document: { storageKey: 'key', sha256: 'a'.repeat(64), pages: [LETTER] },
    recipients: [
      { roleId: 'host', name: 'Host' },
      { roleId: 'tenant', name: 'Tenant' },
    ],
    fields: [signatureOf('host'), signatureOf('tenant')],
  })

describe('a draft', () => {
  it('starts with a host and a signer, who both lack a signature field', () => {
    const draft = createContractDraft(null, { email: 'hana@example.com' })
    expect(draft.recipients).toMatchObject([
      { kind: 'host', color: '#2563eb', email: 'hana@example.com' },
      { kind: 'signer', color: '#9333ea', identityKey: `role:${draft.recipients[1]?.roleId}` },
    ])
    // The order matters here: problems of the document come first, then those of each role. With
    // no fields and default settings, the later checks add nothing.
    expect(validateContract(draft).map(({ message }) => message)).toEqual([
      'Enter a contract name (up to 200 characters).',
      'Choose a folder for this contract.',
      'Upload a readable PDF before continuing.',
      'Add a required Signature field for Host.',
      'Add a required Signature field for Signer.',
    ])
  })

  it('survives the wire with its placeholders, and links only the host’s fields to host details', () => {
    const draft = validDraft()
    for (const roleId of ['host', 'tenant'])
      draft.fields.push({
        ...signatureOf(roleId),
        id: roleId,
        type: 'text',
        placeholder: 'x'.repeat(250),
        hostDetail: 'phone',
      })
    // Trimmed, this equals the default text, so serializing leaves it out.
    draft.settings.consentText = ` ${DEFAULT_CONSENT_TEXT} `
    const wire = serializeContractTemplate(draft)
    // `fieldMetadata` is left out of this check, because there the placeholders and host details
    // belong.
    expect(JSON.stringify([wire.fields, wire.settings])).not.toMatch(/placeholder|hostDetail|consentText/)
    // Skips the two signature fields. The 250 characters are cut to 200 on reading, not on
    // sending, and the tenant's detail is emptied because its role is not a host.
    expect(createContractDraft(wire).fields.slice(2)).toMatchObject([
      { placeholder: 'x'.repeat(200), hostDetail: 'phone' },
      { hostDetail: '' },
    ])
  })

  // With two roles, only 0 and 1 are places. Without the range check, -1 would put the tenant
  // first, since `splice` counts negative positions from the end.
  it.each([
    [0, 'tenant'],
    [-1, 'host'],
    [2, 'host'],
  ])('with the tenant moved to %i is signed first by %s', (index, first) => {
    expect(moveContractRole(validDraft(), 'tenant', index).recipients[0]?.roleId).toBe(first)
  })

  const PAST = '2020-01-01T00:00:00Z'
  // These two patch the tenant's field and role, the second of each list in `validDraft`.
  const field = (change: object) => (draft: ContractDraft) => Object.assign(draft.fields[1] ?? {}, change)
  const role = (change: object) => (draft: ContractDraft) => Object.assign(draft.recipients[1] ?? {}, change)
  // Each row gives the change, then the keys expected for a template and for a sent copy. The team
  // role yields `recipients` as well, but only in a template, because no participant is left.
  // Repeating the role id `host` also orphans `f-tenant`, whose role `tenant` is gone. At x
  // 0.7200001 the width of 0.28 reaches 1.0000001, just past the edge.
  it.each<[string, (draft: ContractDraft) => unknown, string[], string[]]>([
    ['a name of blanks', (draft) => (draft.name = '  '), ['name'], ['name']],
    ['no folder', (draft) => (draft.folderId = ''), ['folder'], []],
    ['a wrong address', role({ email: 'a@b' }), ['tenant'], ['tenant']],
    ['a team role without a member', role({ kind: 'team' }), ['tenant', 'recipients'], ['tenant']],
    ['a repeated role', role({ roleId: 'host' }), ['host', 'f-tenant'], ['host', 'f-tenant']],
    ['an optional signature', field({ required: false }), ['tenant'], ['tenant']],
    ['a field past the last page', field({ page: 1 }), ['f-tenant'], ['f-tenant']],
    ['a field over the edge', field({ x: 0.7200001 }), ['f-tenant'], ['f-tenant']],
    ['a field without a place', field({ y: NaN }), ['f-tenant'], ['f-tenant']],
    ['an empty agreement', (draft) => (draft.settings.consentText = ''), ['consent'], ['consent']],
    ['an expiry that has passed', (draft) => (draft.expiresAt = PAST), [], ['expiry']],
  ])('with %s', (_, spoil, asTemplate, asSentCopy) => {
    const draft = validDraft()
    spoil(draft)
    const keys = (sentCopy: boolean) => validateContract(draft, { sentCopy }).map(({ key }) => key)
    expect([keys(false), keys(true)]).toEqual([asTemplate, asSentCopy])
  })
})

describe('a field', () => {
  it('keeps its size at an edge, and is valid there whatever its size', () => {
    // 1 - 0.28 leaves 0.72 as the furthest start.
    expect(clampFieldGeometry(signatureOf('host'), { x: 0.95 })).toMatchObject({ x: 0.72, width: 0.28 })
    const draft = validDraft()
    // The validator compares start plus length with exactly 1, without tolerance, so many sizes
    // are tried for rounding errors. The first, 0.001, is raised to the smallest size allowed.
    for (let size = 0.001; size < 1; size += 0.0137) {
      draft.fields[0] = clampFieldGeometry(signatureOf('host'), { x: 2, y: 2, width: size, height: size })
      expect(validateContract(draft)).toEqual([])
    }
  })

  it('finds room beside its neighbor, and looks only at its own page', () => {
    const taken = [signatureOf('host')]
    // The neighbor ends at 0.38 and needs a margin of 0.01, so 0.38 is still taken and 0.4 is the
    // next step. Adding up steps of 0.02 is inexact, hence `closeTo`.
    expect(findFreeFieldSpot(taken, 0, 'text', LETTER)).toEqual({ x: expect.closeTo(0.4), y: 0.1 })
    expect(findFreeFieldSpot(taken, 1, 'text', LETTER)).toEqual({ x: 0.1, y: 0.1 })
  })
})

it('undoes and redoes whole edits, 80 at most, and notes none that changed nothing', () => {
  const rename = (history: ContractEditHistory, name: string) =>
    contractEditReducer(history, { type: 'edit', update: (draft) => Object.assign(draft, { name }) })
  let history: ContractEditHistory = { past: [], present: validDraft(), future: [] }
  expect(rename(history, 'Lease')).toBe(history)
  // The 81st edit would make 81 past states, so the oldest, `Lease`, drops out and `1` to `80`
  // remain.
  for (let step = 1; step <= 81; step++) history = rename(history, `${step}`)
  expect(history.past.map(({ name }) => name)).toEqual(Array.from({ length: 80 }, (_, step) => `${step + 1}`))
  const undone = contractEditReducer(history, { type: 'undo' })
  expect(undone.present.name).toBe('80')
  expect(contractEditReducer(undone, { type: 'redo' })).toEqual(history)
  // An edit after an undo clears what could have been redone.
  expect(rename(undone, 'other').future).toEqual([])
})

it('counts only participants towards a copy’s progress', () => {
  // The team role is left out although it signed. `a` counts through its signature alone, and a
  // role without a kind is a participant.
  const recipients = [{ roleId: 'h', roleKind: 'team', signed: true }, { roleId: 'a' }, { roleId: 'b' }]
  expect(countSignerProgress({ recipients, signatures: [{ roleId: 'a' }] })).toEqual({ signed: 1, total: 2 })
})

it('shows the log of a copy in the language of whoever reads it', () => {
  const t = (sentence: string, { value }: { value: string }) => `[${sentence}|${value}]`
  // The comma in the name does no harm: the value is whatever stands between the fixed start and
  // end of the sentence.
  expect(translateActivity(t, writeActivity('signedLast', 'Ada, for the club'))).toBe(
    '[{value} signed, which completes the contract.|Ada, for the club]',
  )
  expect(translateActivity(t, writeActivity('dismissed'))).toBe('[A proposal was dismissed.|]')
  expect(translateActivity(t, 'Moved to the archive.')).toBe('Moved to the archive.')
})
