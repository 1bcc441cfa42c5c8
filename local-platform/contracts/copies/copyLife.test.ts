/*
 * Checks the life of a copy as pure transitions: a starting copy and one event go in, and the next
 * copy, a refusal code or a list of parties to invite comes out. The starting copies derive from
 * one unsigned base, mostly by replaying real events, so a change to a transition can also break
 * the setup of tests about something else. Three tables cover results, refusals and invitations,
 * and a separate test covers an expiry changed by two people. Everything runs at one fixed moment.
 */
import { describe, expect, it } from 'vitest'
import { applyCopyEvent, type CopyEvent, partiesToInvite, copyStatusOf } from './copyLife'
import type { Copy, Party, Signature } from './copyRecord'

const NOW = Date.parse('2030-05-01T12:00:00Z')
/**
 * The same instant as NOW, so the tests hold that a copy has already ended at the very millisecond
 * of its expiry. FUTURE is one millisecond later and still open.
 */
const PAST = '2030-05-01T12:00:00Z'
const FUTURE = '2030-05-01T12:00:00.001Z'
const SETTINGS = {
  sequential: false,
  allowProposals: true,
  signatureMethod: 'either',
  displaySize: 'modal',
} as const

const party = (roleId: string, more: Partial<Party> = {}) =>
  ({
    roleId,
    name: roleId,
    kind: 'signer',
    email: `${roleId}@example.com`,
    isEmailEditable: true,
    ...more,
  }) as Party

/**
 * The cast lets fields that these transitions don't need stay absent. With no `sessionId`, the
 * extra notice to the host after the last signer never applies here.
 */
const SENT = {
  revision: 1,
  parties: [party('ada'), party('ben'), party('host', { kind: 'host', isEmailEditable: false })],
  fields: [],
  settings: SETTINGS,
  expiresAt: FUTURE,
  amendments: '',
  signatures: [],
  proposals: [],
  linkGeneration: 1,
  linkRequestedAt: null,
  artifact: { status: 'none' },
  isDeleted: false,
} as Partial<Copy> as Copy

const sign = (roleId: string, values = {}): CopyEvent => ({
  type: 'sign',
  revision: 1,
  signature: { roleId, values } as Signature,
})
/**
 * The id follows from the role, so `dismiss('ada')` and `amend('of-ada')` hit this proposal.
 * Repeated proposals of one role share an id, yet each still counts towards the limit of five.
 */
const propose = (roleId: string): CopyEvent => ({
  type: 'propose',
  revision: 1,
  roleId,
  proposalId: `of-${roleId}`,
  text: 'Less',
})
const dismiss = (roleId: string): CopyEvent => ({ type: 'dismiss', revision: 1, proposalId: `of-${roleId}` })
const amend = (...proposalIds: string[]): CopyEvent => ({
  type: 'amend',
  revision: 1,
  text: 'More',
  proposalIds,
})
/**
 * The default order differs from that of SENT, which alone makes it a real change. Listing ada,
 * ben, host on SENT leaves everything equal and is refused as unchanged.
 */
const edit = (roleIds = ['ben', 'ada', 'host'], expiresAt = FUTURE): CopyEvent => ({
  type: 'edit',
  revision: 1,
  edit: { roleIds, expiresAt, fields: [], settings: SETTINGS },
})
/**
 * A renewal raises `linkGeneration` but not `revision`. A second identical renewal therefore
 * passes the revision check and fails on the generation, 1 against 2.
 */
const renew = (more = {}): CopyEvent => ({
  type: 'renew',
  revision: 1,
  linkGeneration: 1,
  expiresAt: null,
  addresses: [],
  ...more,
})
const addEmail: CopyEvent = { type: 'addEmail', revision: 1, roleId: 'ben', email: 'new@example.com' }
const remove: CopyEvent = { type: 'delete', revision: 1 }
/**
 * Carries no revision, so it is never refused as outdated; only a pending artifact lets it
 * through.
 */
const finalize: CopyEvent = { type: 'finalize', file: { fileId: 'f', sha256: 's' } }

const after = (copy: Copy, ...events: CopyEvent[]) =>
  events.reduce((one, event) => applyCopyEvent(one, event, NOW), copy)
/**
 * Set directly, because edits and renewals refuse an expiry that has passed.
 */
const expire = (copy: Copy): Copy => ({ ...copy, expiresAt: PAST })

const IN_ORDER = { ...SENT, settings: { ...SETTINGS, sequential: true } }
const HALF_SIGNED = after(SENT, sign('ada'))
const PROPOSED = after(SENT, propose('ada'))
/**
 * Signing out of the listed order works since `sequential` is false. The last signature also sets
 * the artifact to pending, which `finalize` needs.
 */
const COMPLETED = after(SENT, sign('ben'), sign('host'), sign('ada'))
const NO_ADDRESS = { ...SENT, parties: [party('ada'), party('ben', { email: null })] }

describe('a copy after an event', () => {
  it.each<[string, Copy, CopyEvent, string, Partial<Copy>?]>([
    ['a first signature', SENT, sign('ben'), 'partially_signed'],
    [
      'the last signature',
      after(PROPOSED, sign('ben'), sign('host')),
      sign('ada'),
      'completed',
      { artifact: { status: 'pending' } },
    ],
    ['a signature beside the proposal of another', PROPOSED, sign('ben'), 'changes_requested'],
    ['the signature of who proposed', PROPOSED, sign('ada'), 'partially_signed', { proposals: [] }],
    ['a proposal out of turn', IN_ORDER, propose('ben'), 'changes_requested'],
    ['the only proposal dismissed', PROPOSED, dismiss('ada'), 'sent', { revision: 1 }],
    ['one of two dismissed', after(PROPOSED, propose('ben')), dismiss('ada'), 'changes_requested'],
    ['a dismissal after the end', expire(PROPOSED), dismiss('ada'), 'expired'],
    [
      'an amendment',
      after(PROPOSED, sign('ben')),
      amend('of-ada'),
      'sent',
      { revision: 2, linkGeneration: 2, signatures: [], amendments: 'More' },
    ],
    ['an edit beside a proposal', PROPOSED, edit(), 'changes_requested', { revision: 2, linkGeneration: 2 }],
    ['an edit of an expired copy', expire(SENT), edit(['ada', 'ben', 'host']), 'sent'],
    [
      'a renewal',
      expire({ ...HALF_SIGNED, linkRequestedAt: PAST }),
      renew(),
      'partially_signed',
      { revision: 1, linkGeneration: 2, linkRequestedAt: null },
    ],
    ['a deletion after the end', expire(SENT), remove, 'deleted', { revision: 1 }],
    [
      'its PDF, though the links have ended',
      expire(COMPLETED),
      finalize,
      'completed',
      { artifact: { status: 'ready' } },
    ],
  ])('%s', (_, copy, event, status, facts = {}) => {
    // Taken before the event, to prove below that the transition leaves its input alone.
    const untouched = structuredClone(copy)
    const next = applyCopyEvent(copy, event, NOW)
    expect(copyStatusOf(next, NOW)).toBe(status)
    // Arrays must match in full here, so `proposals: []` demands that none are left.
    expect(next).toMatchObject(facts)
    expect(copy).toEqual(untouched)
  })
})

it("keeps the time that a colleague has given the links while somebody edits the copy's fields", () => {
  const later = '2030-06-01T12:00:00Z'
  const renewed = after(SENT, renew({ expiresAt: later }))
  const editing = (expiresAt: string | null) => {
    // Leaving out ada keeps the edit from being refused as unchanged when the expiry stays the
    // same.
    const { edit: changes, ...event } = edit(['ben', 'host']) as Extract<CopyEvent, { type: 'edit' }>
    // The editor opened the form with FUTURE. Sending FUTURE back means they didn't touch it, so
    // the renewed June date stays; sending null differs and removes the end.
    return after(renewed, { ...event, edit: { ...changes, expiresAt, openedExpiresAt: FUTURE } }).expiresAt
  }
  expect([editing(FUTURE), editing(null)]).toEqual([later, null])
})

// The oversized note has 120,000 characters but 240,000 bytes in UTF-8, above the limit of
// 235,520, so counting characters would let it pass.
it.each<[string, Copy, CopyEvent]>([
  ['already_signed', HALF_SIGNED, sign('ada')],
  ['waiting_for_other_signers', IN_ORDER, sign('ben')],
  ['recipient_not_authorized', SENT, sign('stranger')],
  ['link_expired', expire(SENT), sign('ada')],
  ['revision_changed', after(SENT, amend()), sign('ada')],
  ['copy_deleted', after(SENT, remove), sign('ada')],
  ['content_does_not_fit', SENT, sign('ada', { note: 'é'.repeat(120_000) })],
  ['proposal_not_allowed', { ...SENT, settings: { ...SETTINGS, allowProposals: false } }, propose('ada')],
  ['copy_locked', COMPLETED, propose('ada')],
  ['copy_capacity_reached', after(SENT, ...Array.from({ length: 5 }, () => propose('ada'))), propose('ada')],
  ['proposal_changed', SENT, dismiss('ada')],
  ['proposal_changed', after(PROPOSED, propose('ben')), amend('of-ada')],
  ['copy_locked', COMPLETED, amend()],
  ['copy_locked', expire(SENT), amend()],
  ['signed_copy_cannot_edit', HALF_SIGNED, edit()],
  ['concurrent_copy_change', after(SENT, amend()), edit()],
  ['copy_edit_unchanged', SENT, edit(['ada', 'ben', 'host'])],
  ['expiry_in_past', SENT, edit(['ada'], PAST)],
  ['recipient_not_available', SENT, edit(['ada', 'stranger'])],
  ['signer_link_changed', after(SENT, renew()), renew()],
  ['recipient_not_available', SENT, renew({ addresses: [{ roleId: 'host', email: 'thief@example.com' }] })],
  [
    'recipient_not_available',
    HALF_SIGNED,
    renew({ addresses: [{ roleId: 'ada', email: 'thief@example.com' }] }),
  ],
  ['copy_locked', COMPLETED, renew()],
  ['recipient_email_already_set', SENT, addEmail],
  ['copy_expired', expire(NO_ADDRESS), addEmail],
  ['signed_copy_cannot_delete', HALF_SIGNED, remove],
  ['copy_not_deletable', PROPOSED, remove],
  ['copy_locked', after(COMPLETED, finalize), finalize],
])('refuses with %s (%#)', (code, copy, event) => {
  expect(() => applyCopyEvent(copy, event, NOW)).toThrow(expect.objectContaining({ details: { code } }))
})

// A new link generation makes everybody count as not yet reached, so an amendment invites all
// three again. A renewal holds the host back while a signer is awaited: ben alone first, then the
// host once ben has signed.
it.each<[string, Copy, CopyEvent, string[]]>([
  ['the next in order', IN_ORDER, sign('ada'), ['ben']],
  ['nobody a second time', SENT, sign('ada'), []],
  ['everybody after an amendment', HALF_SIGNED, amend(), ['ada', 'ben', 'host']],
  ['the signers who have not signed after a renewal', HALF_SIGNED, renew(), ['ben']],
  ['the host after a renewal if only they are left', after(HALF_SIGNED, sign('ben')), renew(), ['host']],
  ['who has just got an address', NO_ADDRESS, addEmail, ['ben']],
  ['nobody before their turn', { ...NO_ADDRESS, settings: IN_ORDER.settings }, addEmail, []],
])('invites %s', (_, copy, event, invited) => {
  expect(partiesToInvite(copy, after(copy, event), event).map(({ roleId }) => roleId)).toEqual(invited)
})
