/*
 * Two confirmations that delete something from the library through `changes`. For a contract copy
 * the server is asked first, and the delete button stays disabled until it agrees; a template or
 * unsent draft can be deleted straight away. In both, `RequestDialog` runs the deletion, shows its
 * failure and finally replaces the question with a confirmation.
 */
import { useQuery } from '@tanstack/react-query'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { text, useTranslation } from '@/lib/language/translate'
import { describeContractFailure } from '../core/messages/describeContractFailure'
import type { TemplateRow } from '../library/rows/libraryRows'
import { DoneLine, RequestDialog, WaitingLine } from './dialogParts'
import type { CopyDialogProps } from './sentCopy'
import { useDialogRequest } from './useDialogRequest'

/** Deletes a copy that nobody has signed, after the server has said that it may go. */
export function DeleteCopyDialog({ copy, api, changes, onClose }: CopyDialogProps) {
  const t = useTranslation()
  const request = useDialogRequest()
  // The check is a query apart from the deleting request, so it can fail and be repeated without
  // disturbing that request's state.
  const check = useQuery({
    ...ASKED_ONCE,
    queryKey: ['contract-deletable', copy.id, copy.revision],
    // Passing on the query's signal lets the library cancel the check when nothing uses it any
    // more, as after the dialog has closed.
    queryFn: ({ signal }) => api.readCopyDeleteEligibility(copy.id, copy.revision, { signal }),
  })
  // Has three values: undefined while there is no answer, then true or false. The warning below
  // therefore compares with `false`; a plain negation would already show it during the check.
  const isDeletable = check.data?.deletable
  // Splits failed checks in two. If the failure ends the flow, asking again would not help and the
  // user is told to close the dialog; otherwise "Check again" is offered.
  const hasChanged = describeContractFailure(check.error).endsFlow
  // Created on every render, but handed to the dialog only once the check has said yes.
  const remove = () => request.send((signal) => changes.deleteCopy(copy, signal))
  return (
    <RequestDialog
      title={t('Delete contract copy')}
      subject={copy.title}
      request={request}
      submit={{
        label: t('Delete copy'),
        busyLabel: t('Working…'),
        isDestructive: true,
        run: isDeletable ? remove : undefined,
      }}
      done={<DoneLine>{t('Contract copy deleted. Its signer links no longer work.')}</DoneLine>}
      onClose={onClose}
    >
      <p>
        {t(
          'Delete this unsigned copy from the active library and invalidate its signer links. The original document and audit history are retained.',
        )}
      </p>
      {check.isLoading && <WaitingLine>{t('Checking whether this copy can be deleted…')}</WaitingLine>}
      {isDeletable === false && (
        <Alert severity="warning">
          {t('This copy cannot be deleted. It may have been signed, changed, or deleted.')}
        </Alert>
      )}
      {hasChanged && (
        <Alert>{t('This copy changed or is no longer available. Close to refresh the list.')}</Alert>
      )}
      {check.isError && !hasChanged && (
        <Alert
          severity="warning"
          action={
            <Button type="button" variant="outline" size="sm" onClick={() => void check.refetch()}>
              {t('Check again')}
            </Button>
          }
        >
          {t('Could not check whether this copy can be deleted.')}
        </Alert>
      )}
    </RequestDialog>
  )
}

/**
 * Takes a library row instead of a copy, and no `api`, because nothing is read before the
 * deletion.
 */
type DeleteDraftDialogProps = { draft: TemplateRow } & Pick<CopyDialogProps, 'changes' | 'onClose'>

/** Deletes a saved template or an unsent draft. */
export function DeleteDraftDialog({ draft, changes, onClose }: DeleteDraftDialogProps) {
  const t = useTranslation()
  const request = useDialogRequest(
    text('Deletion not confirmed. Try again to retry the same request safely.'),
  )
  // An unsent draft keeps its id and title under `template` too, so both kinds are deleted by the
  // same call.
  const { id, title, templateRevision } = draft.template
  // Decides the wording only, not what is sent.
  const isUnsent = draft.status === 'unfinished'
  // A row without a template revision sends 0 in its place. Unlike the deletion of a copy, this is
  // handed over unconditionally and waits for no check.
  const run = () => request.send((signal) => changes.deleteDraft(id, templateRevision ?? 0, signal))
  return (
    <RequestDialog
      title={t('Delete')}
      request={request}
      submit={{ label: t('Delete'), busyLabel: t('Deleting…'), isDestructive: true, run }}
      done={<DoneLine>{isUnsent ? t('Draft deleted.') : t('Template deleted.')}</DoneLine>}
      onClose={onClose}
    >
      <p className="wrap-anywhere">
        {isUnsent
          ? t("Delete {title}? This draft hasn't been sent, so nothing else is affected.", { title })
          : t(
              'Delete {title}? This removes the template from Contracts and the Elements library. Contracts already sent or signed from it are kept.',
              { title },
            )}
      </p>
    </RequestDialog>
  )
}
