import { text } from '@/lib/language/text'
import { CONTRACT_ROLE_COLORS } from './contractDraft'

interface Role {
  roleKind?: unknown
}

/** Whether a role of a sent copy is a participant's, and not on the sender's side. */
export const isSignerRole = (recipient: Role | null | undefined): boolean =>
  recipient?.roleKind !== 'host' && recipient?.roleKind !== 'team'

/** What a role is called beside its name, for the translator. */
export const getRoleKindLabel = (recipient: Role | null | undefined): string =>
  isSignerRole(recipient) ? text('Signer') : text('Host')

/** How many of a copy's participants have signed. */
export function countSignerProgress(view: {
  recipients: readonly (Role & { roleId: string; signed?: boolean })[]
  signatures?: readonly { roleId: string }[]
}): { signed: number; total: number } {
  const signers = view.recipients.filter(isSignerRole)
  const done = signers.filter(
    ({ roleId, signed }) => signed || view.signatures?.some((signature) => signature.roleId === roleId),
  )
  return { signed: done.length, total: signers.length }
}

/** The roles of a sent copy, which come without colors, each with the color of its position. */
export const coloredRoles = <Recipient>(recipients: readonly Recipient[]) =>
  recipients.map((recipient, index) => ({ ...recipient, color: CONTRACT_ROLE_COLORS[index] }))
