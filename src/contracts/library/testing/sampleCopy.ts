/*
 * Builds complete signers and copies for tests, with defaults that the caller can override field
 * by field.
 */
import type { ContractCopyRecipient } from '@protocol/contracts/records'
import type { SentCopy } from '../../copies/sentCopy'

/**
 * Fields in "more" come last and win. Nothing is recomputed: a test that passes two recipients to
 * sampleCopy still gets totalSigners 1 unless it sets that too.
 */
export const sampleSigner = (
  name: string,
  more: Partial<ContractCopyRecipient> = {},
): ContractCopyRecipient => ({
  name,
  email: `${name.toLowerCase()}@example.com`,
  emailEditable: true,
  roleId: 'client',
  roleKind: 'signer',
  order: 1,
  status: 'ready',
  signed: false,
  signedAt: null,
  proposal: null,
  ...more,
})

/** A copy that was just sent to Ada alone. */
export const sampleCopy = (id: string, more: Partial<SentCopy> = {}): SentCopy => ({
  id,
  templateId: 'template',
  title: 'Lease',
  status: 'sent',
  source: null,
  groupId: `email-shared:${id}`,
  updatedAt: '2030-01-01T00:00:00.000Z',
  expiresAt: null,
  editable: true,
  participantRoleId: 'client',
  revision: 1,
  linkGeneration: 1,
  recipients: [sampleSigner('Ada')],
  observers: [],
  signedCount: 0,
  totalSigners: 1,
  copies: [],
  ...more,
})
