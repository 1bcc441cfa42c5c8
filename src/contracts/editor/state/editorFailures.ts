import { recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { contractErrorCode } from '../../core/client/errors'
import { describeContractFailure } from '../../core/messages/describeContractFailure'

export const SAVE_NOT_CONFIRMED = text('Save did not confirm the contract. Your changes remain here.')

const STALE_CODES = ['signed_copy_cannot_edit', 'copy_locked', 'revision_changed', 'concurrent_copy_change']
const TEMPLATE_REFUSALS = new Map([
  ['template_revision_changed', describeContractFailure('template_revision_changed').sentence],
  ['template_not_found', text('This template was deleted meanwhile. Save again to keep yours as a new one.')],
])
const COPY_REFUSALS = new Map([
  ['copy_edit_unchanged', text('No changes to save. Edit the fields, order, settings or expiry first.')],
  ['expiry_in_past', text('Choose a future link expiry and try again.')],
])

const isAtLeast = (value: unknown, least: number) => Number.isInteger(value) && Number(value) >= least

/** Whether an answer says that the save took place. */
export function confirmsSave(receipt: unknown, isCopy: boolean): boolean {
  const { copyId, revision, templateId, templateRevision, status } = recordOf(receipt)
  if (isCopy) {
    const isOut = status === 'sent' || status === 'changes_requested'
    return isOut && trimmedTextOf(copyId) !== '' && isAtLeast(revision, 2)
  }
  return status === 'draft' && trimmedTextOf(templateId) !== '' && isAtLeast(templateRevision, 1)
}

interface SaveFailure {
  error: string
  /** The copy can never be saved from this editor. */
  isStale?: true
  isSigned?: boolean
}

export const isTemplateGone = (failure: unknown) => contractErrorCode(failure) === 'template_not_found'

/** What to say of a save that failed. */
export function describeSaveFailure(failure: unknown, isCopy: boolean): SaveFailure {
  const code = contractErrorCode(failure)
  if (!isCopy)
    return { error: TEMPLATE_REFUSALS.get(code) ?? text('Could not save the template. Try again.') }
  if (STALE_CODES.includes(code))
    return {
      error: text('This copy changed or was signed. Close it and reopen the current copy.'),
      isStale: true,
      isSigned: code === 'signed_copy_cannot_edit',
    }
  return {
    error:
      COPY_REFUSALS.get(code) ??
      text('Could not save the updated contract. Your changes remain here. Try again.'),
  }
}

/** The inspection's own sentences pass; all else that the client or the PDF engine throws gets the general one. */
export function describeUploadFailure(failure: unknown): string {
  // A PDF that is locked against changes opens here and is refused there: trying again would never help.
  if (contractErrorCode(failure) === 'invalid_pdf') return describeContractFailure(failure).sentence
  const message = textOf(recordOf(failure).message)
  return /^(This |Choose |Use )/.test(message) ? message : text('PDF upload failed. Try again.')
}
