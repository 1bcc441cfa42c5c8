import { isContractExpired } from '@protocol/contracts/expiry'
import { type ContractRecipientView, OPEN_COPY_STATUSES } from '@protocol/contracts/records'
import { isRecord, recordOf, textOf } from '@protocol/fields'
import { serverNow } from '@/lib/time/serverNow'

type View = ContractRecipientView

/** The signature of a role; by default the reader's own. */
export const signatureOf = (view: View, roleId = view.recipientRoleId) =>
  view.signatures.find((signature) => signature.roleId === roleId)

export const ownRecipientOf = (view: View) =>
  view.recipients.find(({ roleId }) => roleId === view.recipientRoleId)

export const ownFieldsOf = (view: Pick<View, 'fields' | 'recipientRoleId'>) =>
  view.fields.filter(({ roleId }) => roleId === view.recipientRoleId)

const isOpen = (view: View, now: number) =>
  OPEN_COPY_STATUSES.some((status) => status === view.status) && !isContractExpired(view.expiresAt, now)

/** Whether the copy is open, and it is the reader's turn. */
export function canRecipientSign(view: View | null | undefined, now = serverNow()): boolean {
  if (!view || !isOpen(view, now) || view.hasLostSigner || signatureOf(view)) return false
  const next = view.recipients.find(({ roleId }) => !signatureOf(view, roleId))
  return !view.sequential || next?.roleId === view.recipientRoleId
}

export const areProposalsOpen = (view: View, now = serverNow()): boolean =>
  view.allowProposals && isOpen(view, now)

/** Whether everybody has signed, and the signed PDF has been written. */
export const isFinalReady = (view: View): boolean =>
  view.status === 'completed' && view.artifact?.status === 'ready'

/** Whether two views show the same signer the same revision of the same document. */
export const isSameIdentity = (one: View, other: View): boolean =>
  one.revision === other.revision &&
  one.recipientRoleId === other.recipientRoleId &&
  one.document.sha256 === other.document.sha256

const canonicalJson = (value: unknown) =>
  JSON.stringify(value, (_, member: unknown) =>
    isRecord(member)
      ? Object.fromEntries(Object.entries(member).toSorted(([one], [other]) => (one < other ? -1 : 1)))
      : member,
  )

/** Whether two records say the same, in whatever order. */
export const isSameRecord = (one: unknown, other: unknown): boolean =>
  canonicalJson(one) === canonicalJson(other)

/** The digests of all drawn signatures on a copy, each once. */
export function drawnDigestsOf(view: View): string[] {
  const marks = view.signatures.flatMap(({ values }) => Object.values(values).map(recordOf))
  return [...new Set(marks.filter(({ method }) => method === 'drawn').map(({ sha256 }) => textOf(sha256)))]
}
