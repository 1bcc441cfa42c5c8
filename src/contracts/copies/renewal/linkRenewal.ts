import { isContractLinkOpen } from '@protocol/contracts/expiry'
import type { ContractExpiry } from '@protocol/contracts/records'
import { createRequestKeys } from '@/lib/api/requestKeys'
import { serverNow } from '@/lib/time/serverNow'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { contractErrorCode } from '../../core/client/errors'
import { isSignerRole } from '../../core/document/roles'
import type { SentCopy } from '../sentCopy'

/** Somebody who gets a new link, for one copy or for all that they share. */
export interface RenewalRow {
  key: string
  roleId: string
  name: string
  isEditable: boolean
  copyIds: string[]
  /** The address on file. */
  original: string
  email: string
}

/** The unsigned signers. One who stands in several copies, as a witness does, is listed once. */
export function renewalRowsOf(copies: readonly SentCopy[]): RenewalRow[] {
  const rows = new Map<string, RenewalRow>()
  for (const { id, recipients, participantRoleId } of copies) {
    for (const recipient of recipients.filter((one) => isSignerRole(one) && !one.signed)) {
      const { roleId, name } = recipient
      const email = recipient.email ?? ''
      const isEditable = recipient.emailEditable === true
      const key =
        roleId === participantRoleId ? `${id}:${roleId}` : `${roleId}:${email.toLowerCase()}:${isEditable}`
      const row = rows.get(key) ?? { key, roleId, name, isEditable, copyIds: [], original: email, email }
      row.copyIds.push(id)
      rows.set(key, row)
    }
  }
  return [...rows.values()]
}

/**
 * The deadline of these copies, which a reminder or a mended address must not remove: the latest, if
 * they have different ones. Null once it has passed, or if a copy has none.
 */
export function deadlineOf(copies: readonly SentCopy[]): ContractExpiry {
  const deadlines = copies.flatMap(({ expiresAt }) => expiresAt ?? [])
  const latest = deadlines.toSorted((one, other) => Date.parse(one) - Date.parse(other)).at(-1)
  const haveAll = deadlines.length === copies.length
  return latest && haveAll && isContractLinkOpen(latest, serverNow()) ? latest : null
}

/** Whether nobody knows an address, as with guests of a meeting who have left none. */
export const hasNoAddress = ({ original, email }: RenewalRow): boolean => (original + email).trim() === ''

const COPY_CHANGED_CODES = [
  'signer_link_changed',
  'revision_changed',
  'recipient_not_available',
  'copy_locked',
]

/**
 * Renews the links of some copies, one after another. After a failure the same call goes on with those that are left,
 * under their first keys. It answers how many were left out because they had changed meanwhile.
 */
export function createLinkRenewal(
  api: Pick<ContractManagerApi, 'renewCopyLink'>,
  copies: readonly SentCopy[],
) {
  const keys = createRequestKeys('renew')
  const left = new Set(copies)
  let skipped = 0
  return async (rows: readonly RenewalRow[], expiresAt: ContractExpiry, signal?: AbortSignal) => {
    for (const copy of left) {
      const signers = rows.filter(({ copyIds }) => copyIds.includes(copy.id))
      if (signers.length > 0 && signers.every(hasNoAddress)) continue
      const recipients = signers
        .filter((row) => row.isEditable && !hasNoAddress(row))
        .map(({ roleId, email }) => ({ roleId, email: email.trim() }))
      const renewal = {
        revision: copy.revision,
        tokenGeneration: copy.linkGeneration,
        expiresAt,
        ...(recipients.length > 0 && { recipients }),
      }
      try {
        await api.renewCopyLink(copy.id, renewal, { signal, idempotencyKey: keys.keyFor([copy.id, renewal]) })
      } catch (error) {
        if (!COPY_CHANGED_CODES.includes(contractErrorCode(error))) throw error
        skipped += 1
      }
      left.delete(copy)
    }
    return { skipped }
  }
}
