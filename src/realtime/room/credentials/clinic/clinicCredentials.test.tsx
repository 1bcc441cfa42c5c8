/*
 * Checks how a tab keeps, replaces and drops what lets it into a clinic room: specialists' claims,
 * visit invites, admission grants and visit proofs. The tests run the real modules against the
 * page's storage and address. Storage stays when a test opens another address, so a second
 * openPage within a test acts as a later page in the same tab. Grants and proofs also live in
 * module maps, which clearing the storage does not empty.
 */
import { beforeEach, expect, test } from 'vitest'
import { openPage } from '@/lib/testing/openPage'
import { getLiveAdmissionGrant, rememberAdmissionGrant } from '../admissionGrants'
import {
  getVisitProof,
  keepVisitInvite,
  putVisitInviteInHash,
  takeVisitInviteToken,
  visitInviteHeaders,
} from './visitInvite'
import {
  forgetWarmHandoffClaim,
  getWarmHandoffCredentials,
  readWarmHandoffClaim,
  storeWarmHandoffClaim,
  warmHandoffHeaders,
} from './warmHandoffClaim'

const SITE = 'http://localhost:3000'
/**
 * Only the middle of the three parts is read for the room, so the outer two can be any text
 * without a dot; a fourth part would make the invite unreadable.
 */
const inviteTo = (roomId: string) => ['e30', btoa(JSON.stringify({ roomId })), 'signature'].join('.')

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  openPage(SITE)
})

test('a claim opens its room until the request is over', () => {
  storeWarmHandoffClaim('h1', { handoffId: 'h1', claimSecret: 'secret', roomId: 'clinic' })
  expect(readWarmHandoffClaim('h1')?.claimantName).toBe('')
  expect(getWarmHandoffCredentials('clinic')).toEqual({ handoffId: 'h1', claimSecret: 'secret' })
  expect(warmHandoffHeaders('clinic')).toEqual({ 'X-Halvo-Warm-Handoff': 'h1.secret' })

  // This overwrites the room's entry but not h1's own, so forgetting h1 still finds the room, sees
  // h2 there and leaves it.
  storeWarmHandoffClaim('h2', { handoffId: 'h2', claimSecret: 'newer', roomId: 'clinic' })
  forgetWarmHandoffClaim('h1')
  expect(readWarmHandoffClaim('h1')).toBeNull()
  expect(warmHandoffHeaders('clinic')).toEqual({ 'X-Halvo-Warm-Handoff': 'h2.newer' })
  forgetWarmHandoffClaim('h2')
  expect(localStorage).toHaveLength(0)
})

// The last record parses but has no claimSecret, and a claim without one counts as none.
test.each(['not json', 'null', JSON.stringify({ handoffId: 'h1', roomId: 'clinic' })])(
  'a damaged claim is none: %s',
  (stored) => {
    localStorage.setItem('halvo-warm-handoff-room:clinic', stored)
    expect(warmHandoffHeaders('clinic')).toEqual({})
  },
)

test('an invite leaves the query, and stays with its room for later pages', () => {
  const invite = inviteTo('visit')
  window.history.replaceState({ kept: 1 }, '', `/visit?visitInvite=${invite}&lang=en`)
  expect(takeVisitInviteToken('visit')).toBe(invite)
  expect(window.location.href).toBe(`${SITE}/visit?lang=en#visitInvite=${invite}`)
  expect(window.history.state).toEqual({ kept: 1 })

  // This address carries no invite, so the next call falls back to the one stored under the room.
  openPage(`${SITE}/visit`)
  expect(takeVisitInviteToken('visit')).toBe(invite)
  expect(takeVisitInviteToken('another')).toBeNull()
})

test('the next patient, who opens another invite in the same tab, does not come in by the admission of the one before', () => {
  const open = (invite: string) => {
    openPage(`${SITE}/visit#visitInvite=${invite}`)
    takeVisitInviteToken('visit')
  }
  const invite = inviteTo('visit')
  open(invite)
  rememberAdmissionGrant('visit', 7, 'grant')
  open(invite)
  expect(getLiveAdmissionGrant('visit')).toBe('grant')
  // The added 2 changes only the third part: the invite still names the room but differs from the
  // stored text, which clears the room's grants.
  open(`${invite}2`)
  expect(getLiveAdmissionGrant('visit')).toBeNull()
})

test.each([
  ['visit', inviteTo('r1')],
  ['room', null],
])(
  'the next patient, who opens the plain link of a %s in the same tab, comes by the invite %s',
  (kind, invite) => {
    openPage(`${SITE}/r1#visitInvite=${inviteTo('r1')}`)
    takeVisitInviteToken('r1')
    openPage(`${SITE}/r1`)
    // The address has no invite to match d1, so the kind decides: a visit keeps the stored invite,
    // any other room loses it.
    keepVisitInvite({ key: 'r1', documentId: 'd1', kind })
    expect(takeVisitInviteToken('r1')).toBe(invite)
  },
)

test('an invite of another room counts only where the address says so, and is not kept', () => {
  const invite = inviteTo('another')
  // The roomId in the query makes the invite count, but it is stored only if it names the room
  // itself, so the next address finds none.
  openPage(`${SITE}/join?roomId=visit#visitInvite=${invite}`)
  expect(takeVisitInviteToken('visit')).toBe(invite)
  openPage(`${SITE}/join#visitInvite=${invite}`)
  expect(takeVisitInviteToken('visit')).toBeNull()
  openPage(`${SITE}/join#visitInvite=unreadable`)
  expect(takeVisitInviteToken('visit')).toBeNull()
})

test('an address that lost its invite gets it back once the server found it good', () => {
  openPage(`${SITE}/join?roomId=visit`)
  // Each of these two calls fails one condition: the first invite is not valid, the second room is
  // not the address's.
  putVisitInviteInHash('visit', 'invite', { applies: true, valid: false })
  putVisitInviteInHash('another', 'invite', { applies: true, valid: true })
  expect(window.location.hash).toBe('')
  putVisitInviteInHash('visit', 'invite', { applies: true, valid: true })
  expect(window.location.hash).toBe('#visitInvite=invite')
})

test('the proof is the same on every request of a participant', () => {
  const proof = getVisitProof('visit', 'ana')
  expect(proof).toMatch(/^[0-9a-f]{64}$/)
  expect(getVisitProof('visit', 'ben')).not.toBe(proof)
  openPage(`${SITE}/visit#visitInvite=${inviteTo('visit')}`)
  expect(visitInviteHeaders('visit', 'ana')['X-Halvo-Visit-Proof']).toBe(proof)
  expect(visitInviteHeaders('visit')).not.toHaveProperty('X-Halvo-Visit-Proof')
  expect(visitInviteHeaders('another', 'ana')).toEqual({})
})
