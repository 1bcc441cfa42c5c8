import type { ContractTemplate, ContractTemplateRole } from '@protocol/contracts/records'
import { trimmedTextOf } from '@protocol/fields'
import { type ContractDraft, DEFAULT_CONSENT_TEXT, type ContractField } from './contractDraft'

function serializeRole({
  roleId,
  identityKey,
  name,
  email,
  kind,
  color,
  memberUserId,
}: ContractTemplateRole) {
  const role = { roleId, identityKey, name: name.trim(), email: trimmedTextOf(email), kind, color }
  return kind === 'team' ? { ...role, memberUserId } : role
}

function serializeField({ id, type, roleId, required, page, x, y, width, height, label }: ContractField) {
  return { id, type, roleId, required, page, x, y, width, height, ...(trimmedTextOf(label) && { label }) }
}

function metadataOf({ id, type, placeholder, hostDetail }: ContractField) {
  if (type !== 'text' || !(placeholder || hostDetail)) return []
  return [[id, { ...(placeholder && { placeholder }), ...(hostDetail && { hostDetail }) }] as const]
}

/**
 * A valid draft as it is sent. The order of the members is fixed, because the editor compares two of these as JSON
 * to tell a repeated save from a new one.
 */
export function serializeContractTemplate(draft: ContractDraft): ContractTemplate {
  const { document, templateId, templateRevision, fields } = draft
  if (!document) throw new Error('A draft without a document cannot be sent.')
  const { sequential, allowProposals, signatureMethod, displaySize } = draft.settings
  const consentText = trimmedTextOf(draft.settings.consentText)
  return {
    isTemplate: draft.isTemplate,
    ...(templateId && { templateId, templateRevision }),
    name: draft.name.trim(),
    folderId: draft.folderId,
    document: {
      storageKey: document.storageKey,
      sha256: document.sha256,
      pages: document.pages.map(({ width, height }) => ({ width, height })),
    },
    recipients: draft.recipients.map(serializeRole),
    fields: fields.map(serializeField),
    fieldMetadata: Object.fromEntries(fields.flatMap(metadataOf)),
    settings: {
      sequential,
      allowProposals,
      signatureMethod,
      displaySize,
      // The default is never stored, so that signers see its current wording.
      ...(consentText && consentText !== DEFAULT_CONSENT_TEXT && { consentText }),
    },
    expiresAt: draft.expiresAt,
    ...(draft.expiresInDays && { expiresInDays: draft.expiresInDays }),
  }
}
