import { type Reader, readWhole } from '@protocol/contracts/readers'
import { Refusal } from '../ground/refusal'

/** Pages word a refusal by its code; they repeat a request only after 408 and 5xx. */
const CODES_BY_STATUS = {
  400: [
    'invalid_request',
    'invalid_request_key',
    'invalid_library_query',
    'invalid_folder',
    'invalid_pdf',
    'invalid_template',
    'invalid_copy_edit',
    'invalid_amendment',
    'invalid_link_renewal',
    'invalid_contact_request',
    'invalid_signed_copy',
    'invalid_command',
    'invalid_signing_details',
    'invalid_field_value',
    'invalid_signature',
    'invalid_signature_png',
    'required_field_missing',
    'invalid_email_draft',
    'invalid_send_request',
    'invalid_attachment',
    'invalid_expiry',
    'expiry_in_past',
    'copy_edit_unchanged',
    'code_invalid',
    'code_expired',
  ],
  403: [
    'not_authorized',
    'partial_not_authorized',
    'recipient_not_authorized',
    'invalid_signer_link',
    'code_verification_required',
    'email_draft_sender_changed',
    'sender_address_unproved',
    'workspace_disabled',
    'proposal_not_allowed',
  ],
  404: ['copy_not_found', 'template_not_found', 'file_not_found', 'signature_not_found'],
  409: [
    'request_key_conflict',
    'revision_changed',
    'concurrent_copy_change',
    'partial_revision_changed',
    'template_revision_changed',
    'profile_version_conflict',
    'proposal_changed',
    'signer_link_changed',
    'copy_locked',
    'already_signed',
    'waiting_for_other_signers',
    'signer_has_left',
    'signed_copy_cannot_edit',
    'signed_copy_cannot_delete',
    'copy_not_deletable',
    'copy_completed_use_final',
    'copy_capacity_reached',
    'folder_limit',
    'signature_upload_limit',
    'recipient_not_available',
    'recipient_email_required',
    'recipient_email_already_set',
    'final_artifact_not_ready',
    'final_artifact_failed',
    'template_active_in_session',
    'team_role_unassigned',
    'no_live_recipients',
    'too_many_live_recipients',
    'recipient_resolution_failed',
    'participant_resolution_failed',
    'email_draft_send_locked',
    'email_send_in_progress',
    'content_does_not_fit',
  ],
  410: ['copy_deleted', 'copy_expired', 'link_expired', 'signer_link_expired', 'operation_epoch_expired'],
  413: ['profile_full', 'saved_signature_too_large', 'finalizer_input_limit'],
  429: ['code_rate_limited', 'code_locked', 'partial_pdf_busy', 'uploads_busy', 'too_many_mails'],
} as const

export type RefusalCode = (typeof CODES_BY_STATUS)[keyof typeof CODES_BY_STATUS][number]

const STATUS_OF = new Map(
  Object.entries(CODES_BY_STATUS).flatMap(([status, codes]) =>
    codes.map((code) => [code, Number(status)] as const),
  ),
)

export const refusal = (code: RefusalCode) =>
  new Refusal(STATUS_OF.get(code) ?? 400, `The request was refused: ${code.replaceAll('_', ' ')}.`, { code })

export function refuseUnless(isMet: unknown, code: RefusalCode): asserts isMet {
  if (!isMet) throw refusal(code)
}

/** Reads what a page has sent; one wrong member refuses all of it. */
export const readSent = <T>(reader: Reader<T>, value: unknown, code: RefusalCode = 'invalid_request'): T =>
  readWhole(reader, value, () => refusal(code))
