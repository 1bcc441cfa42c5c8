/*
 * Turns the failure codes and template blocks of a batch send into sentences for the host. Sending
 * and saving have separate tables because one code can need different advice:
 * template_revision_changed speaks of reopening the draft before sending in one, and before saving
 * again in the other. A code that its table lacks goes to describeContractFailure, together with a
 * fallback sentence for that action. templateBlockText works without codes, from the block and the
 * draft in the send's state.
 */
import { text } from '@/lib/language/text'
import { describeContractFailure } from '../../core/messages/describeContractFailure'
import type { BatchSendState } from './sendState'

/**
 * A Map finds only the codes listed here. With a plain object, a code such as 'constructor' would
 * hit an inherited property, and the fallback after ?? would be skipped.
 */
const SEND_FAILURES = new Map(
  Object.entries({
    template_revision_changed: text('The draft or template changed. Reopen it from Drafts before sending.'),
    email_send_in_progress: text('This saved send is running in another tab. Its result will appear here.'),
    send_in_progress: text('This saved send is already running. Its result will appear here.'),
    invalid_send_request: text('Complete all Signer details and email settings before sending.'),
    invalid_expiry: text(
      'The expiry has passed. Delete this draft and start a new send for the remaining Signers. Existing copies are kept.',
    ),
    email_draft_sender_changed: text('Only the original sender can retry this recorded send.'),
    content_does_not_fit: text(
      'Some text does not fit the template fields. Correct the template before starting a new send.',
    ),
    team_role_unassigned: text('Assign the required Co-host before sending.'),
    template_not_ready: text('This template is not ready to send. Review its fields and roles.'),
    recipient_resolution_failed: text('This Signer could not be verified. Correct or replace their details.'),
    participant_resolution_failed: text(
      'This attendee could not be verified. Remove them and add their current details.',
    ),
    creation_key_conflict: text(
      'A recorded invitation conflicts with this correction. Keep existing copies and start a new send for this Signer.',
    ),
    not_sent_yet: text('Not sent yet.'),
  }),
)

const SAVE_FAILURES = new Map(
  Object.entries({
    template_revision_changed: text(
      'The draft or template changed in another tab. Reopen it from Drafts before saving again.',
    ),
    email_draft_send_locked: text(
      'This send is already recorded. Keep its settings unchanged to retry safely.',
    ),
  }),
)

/** What to say of a send that failed, as a whole or for one signer. */
export const sendFailureText = (code: string): string =>
  SEND_FAILURES.get(code) ??
  describeContractFailure(
    code,
    text('Send could not be confirmed. Retry without changing the form to safely continue the same send.'),
  ).sentence

export const saveFailureText = (code: string): string =>
  SAVE_FAILURES.get(code) ??
  describeContractFailure(code, text('Could not save the draft. Your work is still here. Try again.'))
    .sentence

/** Why the template keeps a draft from being sent; null when it does not. */
export function templateBlockText({ block, draft }: Pick<BatchSendState, 'block' | 'draft'>): string | null {
  if (!block) return null
  // Tested before the kind of block, because advice to review or replace the template no longer
  // fits once copies exist. Block 'changed' with created copies tells the host to start a new
  // send; the same block with none created asks for a review of the template.
  if (draft?.result?.created)
    return text(
      'The source template changed. Keep existing copies and start a new send for the remaining Signers.',
    )
  return block === 'changed'
    ? text('This template changed since the draft was saved. Review the updated template before sending.')
    : text('The source template is unavailable. Choose another template before sending.')
}
