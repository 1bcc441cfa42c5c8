import { isDeepStrictEqual } from 'node:util'
import { isContractExpired } from '@protocol/contracts/expiry'
import { isMailboxAddress } from '@protocol/contracts/formats'
import type { ContractCopyEdit, ContractCopyStatus, ContractExpiry } from '@protocol/contracts/records'
import { type RefusalCode, refusal, refuseUnless } from '../refusals'
import type { Copy, Party, Signature } from './copyRecord'

/** All that can happen to a copy, by whichever road: a signer's link, a room, a signing host or a manager. */
export type CopyEvent =
  | { type: 'sign'; revision: number; signature: Signature }
  | { type: 'propose'; revision: number; roleId: string; proposalId: string; text: string }
  | { type: 'dismiss'; revision: number; proposalId: string }
  | { type: 'amend'; revision: number; text: string; proposalIds: string[] }
  | { type: 'edit'; revision: number; edit: ContractCopyEdit }
  | {
      type: 'renew'
      revision: number
      linkGeneration: number
      expiresAt: ContractExpiry
      addresses: { roleId: string; email: string }[]
    }
  /** `isOwn`: signers give their address on the signing page, and need no invitation. */
  | { type: 'addEmail'; revision: number; roleId: string; email: string; isOwn?: boolean }
  | { type: 'requestLink'; roleId: string }
  | { type: 'delete'; revision: number }
  | { type: 'finalize'; file: { fileId: string; sha256: string } | null }

type EventOf<Type extends CopyEvent['type']> = Extract<CopyEvent, { type: Type }>

const MAX_PROPOSALS_PER_SIGNER = 5
/** A signer's page takes 256 KiB: a copy that outgrew them could never be opened again. */
const MAX_SHOWN_BYTES = 230 * 1024

export const hasSigned = ({ signatures }: Pick<Copy, 'signatures'>, roleId: string) =>
  signatures.some((signature) => signature.roleId === roleId)

export const isCompleted = (copy: Copy) => copy.parties.every(({ roleId }) => hasSigned(copy, roleId))

/** Whether only the host's side is still to sign, if anybody. */
export const haveSignersSigned = (copy: Copy) =>
  copy.parties.every(({ kind, roleId }) => kind !== 'signer' || hasSigned(copy, roleId))

export function copyStatusOf(copy: Copy, now: number): ContractCopyStatus {
  if (copy.isDeleted) return 'deleted'
  if (isCompleted(copy)) return 'completed'
  if (isContractExpired(copy.expiresAt, now)) return 'expired'
  if (copy.proposals.length > 0) return 'changes_requested'
  return copy.signatures.length > 0 ? 'partially_signed' : 'sent'
}

/** Who may sign now: the first who has not signed, or without an order all of them. */
export function partiesInTurn(copy: Copy): Party[] {
  const unsigned = copy.parties.filter(({ roleId }) => !hasSigned(copy, roleId))
  return copy.settings.sequential ? unsigned.slice(0, 1) : unsigned
}

/** Whom a reminder is for: the signers among them, and the host's side once nobody else is awaited. */
export function partiesToRemind(copy: Copy): Party[] {
  const inTurn = partiesInTurn(copy)
  const signers = inTurn.filter(({ kind }) => kind === 'signer')
  return signers.length > 0 ? signers : inTurn
}

/** Why this role cannot sign now; null when it can. */
export function whyCannotSign(copy: Copy, roleId: string, now: number): RefusalCode | null {
  if (copy.isDeleted) return 'copy_deleted'
  if (!copy.parties.some((party) => party.roleId === roleId)) return 'recipient_not_authorized'
  if (hasSigned(copy, roleId)) return 'already_signed'
  if (isContractExpired(copy.expiresAt, now)) return 'link_expired'
  return partiesInTurn(copy).some((party) => party.roleId === roleId) ? null : 'waiting_for_other_signers'
}

/** Why the copy cannot be deleted; null when it can. */
export function whyCannotDelete(copy: Copy, now: number): RefusalCode | null {
  if (copy.signatures.length > 0) return 'signed_copy_cannot_delete'
  return ['sent', 'expired'].includes(copyStatusOf(copy, now)) ? null : 'copy_not_deletable'
}

/** Refuses a copy that is completed, or with `whenExpired` one whose links have ended. */
export function needOpen(copy: Copy, now: number, whenExpired: RefusalCode = 'copy_locked') {
  refuseUnless(!isCompleted(copy), 'copy_locked')
  refuseUnless(!isContractExpired(copy.expiresAt, now), whenExpired)
}

function refuseFor(reason: RefusalCode | null) {
  if (reason) throw refusal(reason)
}

function needParty(copy: Copy, roleId: string): Party {
  const party = copy.parties.find((one) => one.roleId === roleId)
  refuseUnless(party, 'recipient_not_available')
  return party
}

const withNewLinks = (copy: Copy): Copy => ({
  ...copy,
  linkGeneration: copy.linkGeneration + 1,
  linkRequestedAt: null,
})

const withAddresses = (copy: Copy, addresses: { roleId: string; email: string }[]): Copy => ({
  ...copy,
  parties: copy.parties.map((party) => ({
    ...party,
    email: addresses.find(({ roleId }) => roleId === party.roleId)?.email ?? party.email,
  })),
})

function sign(copy: Copy, { signature }: EventOf<'sign'>, now: number): Copy {
  refuseFor(whyCannotSign(copy, signature.roleId, now))
  const { linkGeneration } = copy
  const { roleId, road, signerEmail: email } = signature
  // In a room, signers themselves say where their signed copy goes, and may correct there what they typed before.
  const isCorrected = road === 'room' && isMailboxAddress(email)
  const signed = {
    ...(isCorrected ? withAddresses(copy, [{ roleId, email }]) : copy),
    signatures: [...copy.signatures, { ...signature, linkGeneration }],
  }
  if (isCompleted(signed))
    return { ...signed, proposals: [], linkRequestedAt: null, artifact: { status: 'pending' } }
  // Signing withdraws the signer's own proposals.
  return { ...signed, proposals: copy.proposals.filter(({ roleId }) => roleId !== signature.roleId) }
}

function propose(copy: Copy, { roleId, proposalId, text }: EventOf<'propose'>, now: number): Copy {
  refuseUnless(copy.settings.allowProposals, 'proposal_not_allowed')
  needOpen(copy, now)
  const { name } = needParty(copy, roleId)
  const own = copy.proposals.filter((proposal) => proposal.roleId === roleId)
  refuseUnless(own.length < MAX_PROPOSALS_PER_SIGNER, 'copy_capacity_reached')
  const proposal = { id: proposalId, roleId, name, text, createdAt: new Date(now).toISOString() }
  return { ...copy, proposals: [...copy.proposals, proposal] }
}

function dismiss(copy: Copy, { proposalId }: EventOf<'dismiss'>): Copy {
  const proposals = copy.proposals.filter(({ id }) => id !== proposalId)
  refuseUnless(proposals.length < copy.proposals.length, 'proposal_changed')
  return { ...copy, proposals }
}

function amend(copy: Copy, { text, proposalIds }: EventOf<'amend'>, now: number): Copy {
  needOpen(copy, now)
  // An amendment settles every proposal, so none may have come in that the host has not read.
  refuseUnless(
    copy.proposals.every(({ id }) => proposalIds.includes(id)),
    'proposal_changed',
  )
  return withNewLinks({
    ...copy,
    revision: copy.revision + 1,
    amendments: text,
    signatures: [],
    proposals: [],
  })
}

function edit(
  copy: Copy,
  { edit: { roleIds, fields, settings, ...sent } }: EventOf<'edit'>,
  now: number,
): Copy {
  refuseUnless(copy.signatures.length === 0, 'signed_copy_cannot_edit')
  const expiresAt = sent.expiresAt === sent.openedExpiresAt ? copy.expiresAt : sent.expiresAt
  refuseUnless(!isContractExpired(expiresAt, now), 'expiry_in_past')
  const edited: Copy = {
    ...copy,
    parties: roleIds.map((roleId) => needParty(copy, roleId)),
    proposals: copy.proposals.filter(({ roleId }) => roleIds.includes(roleId)),
    fields,
    settings: { ...copy.settings, ...settings },
    expiresAt,
  }
  refuseUnless(!isDeepStrictEqual(edited, copy), 'copy_edit_unchanged')
  return withNewLinks({ ...edited, revision: copy.revision + 1 })
}

function renew(copy: Copy, { linkGeneration, expiresAt, addresses }: EventOf<'renew'>, now: number): Copy {
  refuseUnless(!isCompleted(copy), 'copy_locked')
  refuseUnless(linkGeneration === copy.linkGeneration, 'signer_link_changed')
  refuseUnless(!isContractExpired(expiresAt, now), 'expiry_in_past')
  for (const { roleId } of addresses)
    refuseUnless(
      needParty(copy, roleId).isEmailEditable && !hasSigned(copy, roleId),
      'recipient_not_available',
    )
  return withNewLinks({ ...withAddresses(copy, addresses), expiresAt })
}

function addEmail(copy: Copy, address: EventOf<'addEmail'>, now: number): Copy {
  refuseUnless(!needParty(copy, address.roleId).email, 'recipient_email_already_set')
  // After signing, an address still tells where the signed PDF goes.
  needOpen(copy, now, 'copy_expired')
  return withAddresses(copy, [address])
}

function requestLink(copy: Copy, { roleId }: EventOf<'requestLink'>, now: number): Copy {
  refuseUnless(!hasSigned(copy, needParty(copy, roleId).roleId), 'already_signed')
  return { ...copy, linkRequestedAt: new Date(now).toISOString() }
}

function finalize(copy: Copy, { file }: EventOf<'finalize'>): Copy {
  refuseUnless(copy.artifact.status === 'pending', 'copy_locked')
  return { ...copy, artifact: file ? { status: 'ready', ...file } : { status: 'failed' } }
}

function step(copy: Copy, event: CopyEvent, now: number): Copy {
  switch (event.type) {
    case 'sign':
      return sign(copy, event, now)
    case 'propose':
      return propose(copy, event, now)
    case 'dismiss':
      return dismiss(copy, event)
    case 'amend':
      return amend(copy, event, now)
    case 'edit':
      return edit(copy, event, now)
    case 'renew':
      return renew(copy, event, now)
    case 'addEmail':
      return addEmail(copy, event, now)
    case 'requestLink':
      return requestLink(copy, event, now)
    case 'delete':
      refuseFor(whyCannotDelete(copy, now))
      return { ...copy, isDeleted: true }
    case 'finalize':
      return finalize(copy, event)
  }
}

/** The life of a copy: what it is after the event, or a thrown refusal. It changes nothing and knows no clock. */
export function applyCopyEvent(copy: Copy, event: CopyEvent, now: number): Copy {
  refuseUnless(!copy.isDeleted, 'copy_deleted')
  if ('revision' in event && event.revision !== copy.revision)
    throw refusal(event.type === 'edit' ? 'concurrent_copy_change' : 'revision_changed')
  const next = step(copy, event, now)
  const shown = JSON.stringify([next.fields, next.signatures, next.amendments])
  refuseUnless(Buffer.byteLength(shown) <= MAX_SHOWN_BYTES, 'content_does_not_fit')
  return next
}

/** Who must hear of a change: those who can sign now and could not before, or not with the link that they have. */
export function partiesToInvite(before: Copy, after: Copy, event: CopyEvent): Party[] {
  if (event.type === 'addEmail' && event.isOwn) return []
  const reached = after.linkGeneration === before.linkGeneration ? partiesInTurn(before) : []
  // The host's side got no mail at the launch. It is told once all signers have signed.
  const isLastSigner = event.type === 'sign' && haveSignersSigned(after) && !haveSignersSigned(before)
  const isHostAsked = isLastSigner && !!after.sessionId
  const wasReached = ({ roleId }: Party) => reached.some((party) => party.roleId === roleId && party.email)
  const isNew = (party: Party) => !wasReached(party) || (isHostAsked && party.kind !== 'signer')
  const awaited = event.type === 'renew' ? partiesToRemind(after) : partiesInTurn(after)
  return awaited.filter((party) => party.email && isNew(party))
}
