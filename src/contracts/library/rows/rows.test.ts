/*
 * Checks the path from raw records to what the list shows: building and keying rows, offering
 * actions, filtering, counting and naming who is next. Rows are made through rowsOf, so the
 * grouping and key rules are exercised along with the function under test. The samples come from
 * shared helpers, and each case overrides only the fields it is about.
 */
import { describe, expect, it } from 'vitest'
import type { ContractCopy } from '@protocol/contracts/records'
import { sampleCopy, sampleSigner } from '../testing/sampleCopy'
import { countRows, filterRows } from './filterRows'
import { buildLibraryRecords, namesInTurn, normalizeLibraryRows } from './libraryRows'
import { getRowActions, obstacleOf } from './rowActions'

/**
 * Takes the copies first because most cases need only those; templates are left empty throughout.
 */
const rowsOf = (copies: ContractCopy[], earlier: unknown[] = []) =>
  normalizeLibraryRows(buildLibraryRecords(earlier, [], copies))
/**
 * Each count is spelled out, so a case can change the total alone.
 */
const SUMMARY = { total: 1, completed: 0, changesRequested: 0, partiallySigned: 0, expired: 0 }
/**
 * Long gone, so a link with this expiry is closed whenever the tests run.
 */
const PAST = '2001-01-01T00:00:00.000Z'

// Expected actions are written without their "on" and joined in order, so a changed order fails as
// well as a missing action.
describe('the actions of a copy', () => {
  it.each<[string, Partial<ContractCopy>, string]>([
    ['sent', {}, 'Resend CopyLink Edit Amend DeleteCopy'],
    ['with a proposal', { status: 'changes_requested' }, 'ViewProposal Amend Dismiss Edit Resend CopyLink'],
    [
      'signed by one',
      { status: 'partially_signed', signedCount: 1 },
      'Resend CopyLink Amend Download ResendExpired',
    ],
    ['completed', { status: 'completed', revision: 2 }, 'Download SendSignedCopy History'],
    ['completed without a PDF', { status: 'completed', artifactStatus: 'failed' }, ''],
    ['expired', { status: 'expired', expiresAt: PAST }, 'ResendExpired Edit DeleteCopy'],
    ['expired with a signature', { status: 'expired', expiresAt: PAST, signedCount: 1 }, 'ResendExpired'],
    ['whose link ran out since the list was read', { expiresAt: PAST }, 'ResendExpired Edit DeleteCopy'],
    [
      'whose signer asks for a link',
      { linkRequestedAt: PAST, editable: false },
      'ResendExpired Resend CopyLink Amend',
    ],
    [
      'without an address',
      { editable: false, recipients: [sampleSigner('Ada', { email: null })] },
      'Resend CopyLink Amend AddEmail',
    ],
    ['that a colleague has left unsigned', { lostSigner: 'Tom' }, 'DeleteCopy'],
    [
      'that a colleague has left unsigned, signed by one',
      { status: 'partially_signed', signedCount: 1, lostSigner: 'Tom' },
      'Download',
    ],
  ])('%s', (_name, more, expected) => {
    const [row] = rowsOf([{ ...sampleCopy('a'), ...more }])
    expect(
      getRowActions(row!, new Map())
        .map((action) => action.slice(2))
        .join(' '),
    ).toBe(expected)
  })

  // The sign action needs an answer about revision 2, the one listed. The same answer about
  // revision 1 is stale and must not offer it.
  it('begin with signing only when the answer was about the listed revision', () => {
    const [row] = rowsOf([sampleCopy('a', { revision: 2 })])
    const offered = (revision: number) =>
      getRowActions(row!, new Map([['a', { copyId: 'a', revision, canSign: true, reason: null }]]))
    expect(offered(2)[0]).toBe('onHostSign')
    expect(offered(1)).not.toContain('onHostSign')
  })
})

describe('the list', () => {
  // Each copy has a single recipient, whom participantOf takes as its person without looking at
  // role ids.
  const inGroup = (name: string, status: ContractCopy['status']) =>
    sampleCopy(name, {
      groupId: 'email:1',
      status,
      recipients: [sampleSigner(name, { signed: status === 'completed' })],
    })
  // Bo and Cy share a group id although another copy stands between them. The group takes the
  // place of its first copy, so two rows come out, the group ahead of the waiver.
  const rows = rowsOf([
    inGroup('Bo', 'sent'),
    sampleCopy('a', { title: 'Waiver' }),
    inGroup('Cy', 'completed'),
  ])

  it('gathers the copies of one send, and counts the group under each of their statuses', () => {
    expect(rows).toMatchObject([
      { kind: 'group', status: 'partially_signed', signedCount: 1, totalSigners: 2 },
      { id: 'a' },
    ])
    // "sent" finds Bo's copy and the waiver, "completed" finds Cy's. "partially_signed" is the
    // status of the group alone, and countRows looks at the copies, hence 0.
    expect(
      (['all', 'sent', 'completed', 'partially_signed'] as const).map((one) => countRows(rows, one)),
    ).toEqual([2, 2, 1, 0])
  })

  it('names who has yet to sign, also when only the host has', () => {
    const hana = sampleSigner('Hana', { roleId: 'host', roleKind: 'host' })
    const signed = sampleSigner('Ada', { status: 'signed', signed: true })
    // The first is a group of one, because ids starting with "email:" never stand alone. The
    // second lists one copy of two, so nobody is named, as the hidden copy may be waiting for
    // others. The third has expired and waits for no one.
    const [group, whole, expired] = rowsOf([
      sampleCopy('a', { groupId: 'email:1', status: 'partially_signed', recipients: [signed, hana] }),
      sampleCopy('b', { groupId: 'email:2', groupSummary: { ...SUMMARY, total: 2 } }),
      sampleCopy('c', { status: 'expired' }),
    ])
    expect([group, whole, expired].map((row) => namesInTurn(row!))).toEqual([['Hana'], [], []])
    // Cy's copy is completed and drops out, which leaves Bo.
    expect(namesInTurn(rows[0]!)).toEqual(['Bo'])
  })

  it('has a witness reminded who signs all copies of a group, once the others have signed', () => {
    const witness = sampleSigner('Wit', { roleId: 'witness' })
    const groupWith = (isWitnessed: boolean) =>
      rowsOf(
        ['Bo', 'Cy'].map((name) => {
          // The witness is on both copies, while Bo and Cy are each on one.
          const signers = [sampleSigner(name, { signed: true }), { ...witness, signed: isWitnessed }]
          return sampleCopy(name, { groupId: 'email:1', status: 'partially_signed', recipients: signers })
        }),
      )[0]!
    // The count is already 2 of 2, because it follows each copy's own person. Reminding must stay
    // possible all the same, since the witness is still to sign.
    expect(groupWith(false)).toMatchObject({ signedCount: 2, totalSigners: 2 })
    expect(obstacleOf(groupWith(false), 'onGroupResend')).toBeNull()
    expect(obstacleOf(groupWith(true), 'onGroupResend')).not.toBeNull()
  })

  it('has nobody reminded of copies that a colleague has left unsigned', () => {
    const lost = { groupId: 'email:1', lostSigner: 'Tom' }
    const groupWith = (...copies: Partial<ContractCopy>[]) =>
      rowsOf(
        copies.map((more, index) => sampleCopy(`copy${index}`, { groupId: 'email:1', ...more } as object)),
      )[0]!
    // With both copies lost, nobody can be reminded and the advice is to send again. One copy that
    // can still be completed is enough to lift the obstacle.
    expect(obstacleOf(groupWith(lost, lost), 'onGroupResend')).toContain('Send them again')
    expect(obstacleOf(groupWith(lost, {}), 'onGroupResend')).toBeNull()
  })

  // The ids are those of copies, not of groups. "lease" leaves out the row titled Waiver, and the
  // padded capitals of the second search still find Cy. In the last case Bo matches the words but
  // not the status, so the group vanishes with its copies.
  it.each([
    ['lease', 'all', ['Bo', 'Cy']],
    [' CY@example ', 'all', ['Cy']],
    ['', 'sent', ['Bo', 'a']],
    ['bo', 'completed', []],
  ] as const)('searched for "%s" among %s', (search, filter, ids) => {
    // Groups are replaced by their remaining copies, so the ids show which of them were kept.
    const shown = filterRows(rows, search, filter).flatMap<{ id: string }>((row) =>
      row.kind === 'group' ? row.nested : [row],
    )
    expect(shown.map(({ id }) => id)).toEqual(ids)
  })

  it('shows odd earlier contracts, and lets nothing act on two that share an id', () => {
    // Both twins get the id "legacy:x", so neither can be addressed alone: their keys fall back to
    // their positions and they offer no actions, despite having a file.
    const twin = { id: 'x', status: 'signed', fileUrl: '/x.pdf' }
    // The third record uses the other spellings, _id and file_url, and a status that is not known.
    // It still gets a key from its id and offers its download.
    const listed = rowsOf([], [twin, twin, { _id: 'y', status: 'lost', file_url: '/y.pdf' }])
    expect(listed.map((row) => [row.uiKey, row.title, row.status, getRowActions(row, new Map())])).toEqual([
      ['row:0', 'Untitled contract', 'completed', []],
      ['row:1', 'Untitled contract', 'completed', []],
      ['id:legacy:y', 'Untitled contract', 'unknown', ['onDownload']],
    ])
  })
})
