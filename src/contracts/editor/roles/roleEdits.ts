/*
 * Holds the edits that add, remove and change the roles of a contract draft. Each is a function
 * from draft to draft that builds new objects and leaves its input untouched; adding returns the
 * same draft when nothing may be added. Roles and fields are tied together by roleId alone, so
 * removal has to filter both lists.
 */
import { CONTRACT_MAX_ROLES } from '@protocol/contracts/formats'
import type { ContractTemplateRole } from '@protocol/contracts/records'
import { translate } from '@/lib/language/translate'
import { CONTRACT_ROLE_COLORS, type ContractDraft, newContractId } from '../../core/document/contractDraft'
import type { DraftUpdate } from '../../core/document/editHistory'

export const hasRoomForRole = ({ recipients }: ContractDraft): boolean =>
  recipients.length < CONTRACT_MAX_ROLES

/**
 * Takes the first color that no recipient uses, so the color of a removed role becomes available
 * again. Once all are taken the color is an empty string.
 */
function newRole({ recipients }: ContractDraft, kind: 'host' | 'signer', name: string): ContractTemplateRole {
  const roleId = newContractId(kind)
  const color = CONTRACT_ROLE_COLORS.find((one) => !recipients.some((role) => role.color === one)) ?? ''
  return { roleId, identityKey: `role:${roleId}`, name, email: '', kind, color }
}

/**
 * Finds the lowest free number: with "Signer" and "Signer 3" present it returns "Signer 2". The
 * loop ends because the recipients are finite in number.
 */
function freeSignerName({ recipients }: ContractDraft): string {
  const signer = translate('Signer')
  for (let number = 1; ; number++) {
    const name = number === 1 ? signer : `${signer} ${number}`
    if (!recipients.some((role) => role.name === name)) return name
  }
}

/** Appends a signer with a name and a color that no other role has. */
export const addSigner: DraftUpdate = (draft) =>
  hasRoomForRole(draft)
    ? { ...draft, recipients: [...draft.recipients, newRole(draft, 'signer', freeSignerName(draft))] }
    : draft

/** Puts the host first, unless the host signs already. */
export const addHost: DraftUpdate = (draft) =>
  hasRoomForRole(draft) && !draft.recipients.some(({ kind }) => kind === 'host')
    ? { ...draft, recipients: [newRole(draft, 'host', translate('Host')), ...draft.recipients] }
    : draft

/** Removes roles together with their fields. */
export const removeRoles =
  (goes: (role: ContractTemplateRole) => boolean): DraftUpdate =>
  (draft) => {
    // The predicate sees whole roles, but fields know only a roleId, so the ids are collected
    // first.
    const gone = new Set(draft.recipients.filter(goes).map(({ roleId }) => roleId))
    // Needs nothing but a roleId, which lets the same test filter both roles and fields.
    const stays = ({ roleId }: { roleId: string }) => !gone.has(roleId)
    return { ...draft, recipients: draft.recipients.filter(stays), fields: draft.fields.filter(stays) }
  }

/** Changes a role. Only a team role has a member. */
export const editRole =
  (roleId: string, patch: Partial<ContractTemplateRole>): DraftUpdate =>
  (draft) => ({
    ...draft,
    recipients: draft.recipients.map((role) => {
      if (role.roleId !== roleId) return role
      const edited = { ...role, ...patch }
      // Looks at the kind after the patch. Changing a signer to a team role gives an empty member,
      // still to be chosen; changing it back sets the member to undefined.
      return { ...edited, memberUserId: edited.kind === 'team' ? (edited.memberUserId ?? '') : undefined }
    }),
  })
