/*
 * Turns a failed contract call, or a bare error code, into what a host reads and what the dialog
 * does next. WORDINGS groups the sentences by kind, and BY_CODE turns that table inside out once,
 * when the module loads. describeContractFailure then finds the code, looks up its sentence and
 * kind, and derives from the kind alone whether the flow ends. A code that the table does not hold
 * becomes `unconfirmed`, so a lookup cannot come back empty.
 */
import { text } from '@/lib/language/text'
import { contractErrorCode } from '../client/errors'

/**
 * The sentence has to stand first: BY_CODE takes the first member as the sentence and the rest as
 * codes, and as both are strings the compiler does not notice a swap. One sentence may serve
 * several codes. The type also allows no code at all, but such a sentence could never be found.
 */
type Wording = [sentence: string, ...codes: string[]]

/** What hosts and their team read of a failure. A signer's page has words of its own. */
const WORDINGS = {
  /** The page is out of date: the flow ends, and the list is read again. */
  changed: [
    [
      text('This contract changed in the meantime. Close this and refresh the list.'),
      'revision_changed',
      'concurrent_copy_change',
      'partial_revision_changed',
      'copy_changed',
      'signer_link_changed',
    ],
    [text('The proposals changed in the meantime. Close this and refresh the list.'), 'proposal_changed'],
    [
      text('This template or draft changed in another tab. Close this and refresh the list.'),
      'template_revision_changed',
    ],
    [text('This template or draft no longer exists. Contracts sent from it are kept.'), 'template_not_found'],
    [
      text('This contract is no longer available. Close this and refresh the list.'),
      'copy_not_found',
      'copy_deleted',
      'file_not_found',
    ],
    [text('This contract can no longer be changed. It may be completed or expired.'), 'copy_locked'],
    [
      text('The signing link has expired. Resend the contract with a new link first.'),
      'link_expired',
      'copy_expired',
    ],
    [
      text('The server is updating. Close this dialog and refresh before trying again.'),
      'invalid_manager_action',
    ],
    [text('Your signature is already recorded.'), 'already_signed'],
    [
      text('Somebody has signed this copy, so it can no longer be edited. Update its amendments instead.'),
      'signed_copy_cannot_edit',
    ],
    [text('Somebody has signed this copy. Signed copies are always kept.'), 'signed_copy_cannot_delete'],
    [text('This copy cannot be deleted while a proposal is open.'), 'copy_not_deletable'],
    [text('Everyone has signed by now. Download the signed PDF instead.'), 'copy_completed_use_final'],
    [text('This signer has signed already or has no email address on file.'), 'recipient_not_available'],
    [text('This signer already has an email address.'), 'recipient_email_already_set'],
    [
      text('An earlier attempt with other details was recorded. Close this and refresh the list.'),
      'request_key_conflict',
    ],
  ],
  /** This user, or this contract, does not allow it: the flow ends. */
  notAllowed: [
    [text('You do not have access to this contract.'), 'not_authorized', 'partial_not_authorized'],
    [
      text('You are not a signer of this contract.'),
      'recipient_not_authorized',
      'live_recipient_not_authorized',
    ],
    [
      text(
        'A colleague who has still to sign this contract has left your team, so it can’t be completed. Send it again.',
      ),
      'signer_has_left',
    ],
    [text('Your sign-in changed. Reload the page to continue.'), 'session_changed'],
    [text('Close it in the live session first.'), 'template_active_in_session'],
    [text('Only the original sender can retry this recorded send.'), 'email_draft_sender_changed'],
    [
      text(
        'Contracts go out in the name of your email address. Confirm it first, at the top of your workspace.',
      ),
      'sender_address_unproved',
    ],
    [text('The account of this workspace’s owner is disabled, so it sends no mails.'), 'workspace_disabled'],
    [text('The signatures are recorded, but the final PDF could not be made.'), 'final_artifact_failed'],
    [text('This PDF is too large to be prepared.'), 'finalizer_input_limit'],
  ],
  /** An answer did not hold up: the flow ends rather than trust it. */
  unverifiable: [
    [
      text('The contract response could not be verified. Close this dialog and refresh the list.'),
      'invalid_library_receipt',
      'invalid_history_receipt',
      'invalid_proposal_receipt',
      'invalid_amendment_receipt',
      'invalid_template_receipt',
      'invalid_copy_edit_receipt',
      'invalid_host_sign_receipt',
      'invalid_view_receipt',
    ],
    [
      text('The PDF does not match the contract, so it was not used.'),
      'source_pdf_mismatch',
      'invalid_source_pdf',
      'page_geometry_mismatch',
    ],
  ],
  /** Something entered must change; all of it stays in the form. */
  input: [
    [
      text(
        'This PDF cannot be signed: it is locked, or a part of it is damaged. Print it to a new PDF, and upload that one.',
      ),
      'invalid_pdf',
    ],
    [
      text('Check the contract’s fields, roles and settings, then try again.'),
      'invalid_template',
      'invalid_copy_edit',
      'template_not_ready',
    ],
    [text('Choose a folder, or give a new one a name of up to 255 characters.'), 'invalid_folder'],
    [text('There is no room for more folders. Choose an existing one.'), 'folder_limit'],
    [text('Nothing has changed, so there is nothing to save.'), 'copy_edit_unchanged'],
    [text('Choose a link expiry in the future.'), 'expiry_in_past', 'invalid_expiry'],
    [
      text('This is too much text for one contract. Shorten it and try again.'),
      'body_too_large',
      'content_does_not_fit',
      'invalid_amendment',
      'invalid_field_text',
    ],
    [text('Enter a valid email address.'), 'invalid_email', 'invalid_contact_request'],
    [text('Check the email addresses and the link expiry.'), 'invalid_link_renewal'],
    [text('Enter your full legal name (up to 200 characters).'), 'invalid_name'],
    [text('Choose a time zone by name, such as Europe/Lisbon.'), 'invalid_timezone'],
    [text('Check your name, email address and time zone, and agree to sign.'), 'invalid_signing_details'],
    [
      text('Complete every required field, and check what you entered.'),
      'required_field_missing',
      'invalid_checkbox',
      'invalid_field_value',
    ],
    [
      text('This signature cannot be used. Type or draw it again.'),
      'invalid_signature',
      'invalid_signature_png',
    ],
    [
      text('Too many signatures were drawn for this copy. Type your signature instead.'),
      'signature_upload_limit',
    ],
    [
      text('That drawing is too detailed to save. Clear it and draw it again, a little simpler.'),
      'saved_signature_too_large',
    ],
    [text('There is no room for more saved signatures. Delete one first.'), 'profile_full'],
    [text('Attach PDF, PNG, JPEG or Word files: up to 5, and 10 MB in total.'), 'invalid_attachment'],
    [
      text('Complete all Signer details and email settings before sending.'),
      'invalid_send_request',
      'invalid_email_draft',
    ],
    [
      text('This send is already recorded. Keep its settings unchanged to retry safely.'),
      'email_draft_send_locked',
    ],
    [text('Assign the required Co-host before sending.'), 'team_role_unassigned'],
    [
      text('This Signer could not be verified. Correct or replace their details.'),
      'recipient_resolution_failed',
    ],
    [
      text('This attendee could not be verified. Remove them and add their current details.'),
      'participant_resolution_failed',
    ],
  ],
  /** Nothing is wrong and nothing was done: the same request can succeed soon. */
  later: [
    [text('Another recipient needs to sign first.'), 'waiting_for_other_signers'],
    [text('The server has too little space left, so nothing was saved.'), 'disk_full'],
    [
      text('Too many emails went out in a short time, so this was not sent. Try again later.'),
      'too_many_mails',
    ],
    [
      text('The PDF is still being prepared. Try again in a moment.'),
      'final_artifact_not_ready',
      'partial_pdf_busy',
      'pdf_finalizer_capacity',
    ],
    [text('Other files of your workspace are still being saved. Try again in a moment.'), 'uploads_busy'],
    [text('The file did not arrive intact, so it was discarded. Try again.'), 'checksum_mismatch'],
    [
      text('This saved send is running in another tab. Its result will appear here.'),
      'email_send_in_progress',
    ],
  ],
} satisfies Record<string, Wording[]>

/** "unconfirmed" is no failure: the request may have been carried out, and is repeated unchanged with its key. */
export type ContractFailureKind = keyof typeof WORDINGS | 'unconfirmed'

/**
 * The answer of describeContractFailure, built anew on each call. A caller can show the sentence
 * and obey `endsFlow` without knowing single codes; `code` and `kind` are there for flows that
 * treat some failures in their own way.
 */
export interface ContractFailure {
  /**
   * The code as it was found, also when the table does not know it. Different unknown codes share
   * the `unconfirmed` sentence, so this is the member that still tells them apart.
   */
  code: string
  /**
   * The group of WORDINGS in which the code stands, or `unconfirmed` when it stands in none.
   * Moving a code to another group therefore changes the behaviour of the dialog and not just its
   * wording.
   */
  kind: ContractFailureKind
  /** For the translator. */
  sentence: string
  /** No retry can succeed: lock the button, and read the list again. */
  endsFlow: boolean
}

/**
 * The kinds after which the same dialog cannot go on. `input`, `later` and `unconfirmed` are left
 * out because the user can correct the form or repeat the request. A group added to WORDINGS
 * counts as not ending until it is named here, and the compiler does not ask for it.
 */
const ENDING: readonly ContractFailureKind[] = ['changed', 'notAllowed', 'unverifiable']

/**
 * Maps each code to its kind and sentence. For example, 'copy_deleted' leads to kind `changed` and
 * the sentence about a contract that is no longer available. A code should stand in the table
 * once: a Map keeps the last entry for a key, so a second listing further down would silently
 * replace the first. The cast is needed because Object.entries types its keys as plain strings,
 * which would lose the link to ContractFailureKind.
 */
const BY_CODE = new Map(
  (Object.entries(WORDINGS) as [ContractFailureKind, Wording[]][]).flatMap(([kind, wordings]) =>
    wordings.flatMap(([sentence, ...codes]) => codes.map((code) => [code, { kind, sentence }] as const)),
  ),
)

/** What a failure, or a bare code, means for the flow that met it. `unconfirmed` words all that the table does not know. */
export function describeContractFailure(
  failure: unknown,
  unconfirmed: string = text('Action not confirmed. Try again to retry the same request safely.'),
): ContractFailure {
  // A string is taken as the code itself, so a flow that kept only the code can ask again later.
  // Anything else goes through contractErrorCode. A string that is a message and not a code
  // matches nothing and ends up as `unconfirmed`.
  const code = typeof failure === 'string' ? failure : contractErrorCode(failure)
  // An unknown code says nothing about whether the server acted, so it must not read as a refusal.
  // 'invalid_response', which deleteCopy hands to readReceipt, is such a code: the copy may be
  // gone although the answer could not be read, and repeating the request with the same key is the
  // way to find out. The const assertion keeps the kind a literal, so that both branches fit
  // ContractFailureKind.
  const { kind, sentence } = BY_CODE.get(code) ?? ({ kind: 'unconfirmed', sentence: unconfirmed } as const)
  // 'session_changed' is `notAllowed` and gives true; 'too_many_mails' is `later` and gives false,
  // so its button stays usable. `unconfirmed` gives false as well, which leaves the retry open.
  return { code, kind, sentence, endsFlow: ENDING.includes(kind) }
}
