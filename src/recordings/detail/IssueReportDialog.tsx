/*
 * Posts a report of missing video or audio for one recording, together with the files the user has
 * uploaded. The open flag and the callbacks come from the parent, while the form inside holds the
 * attachments. Submitting goes from the upload check to the request, then to claiming the
 * attachments, closing and announcing the outcome. A failure skips the closing step and passes the
 * error on to the action wrapper.
 */
import type { SupportAttachment } from '@protocol/support'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { TitledDialog } from '@/components/ui/TitledDialog'
import {
  SupportAttachmentsUploader,
  useSupportAttachments,
} from '@/console/support/attachments/SupportAttachmentsUploader'
import { statusOf } from '@/lib/api/ApiError'
import { isRetryableUploadError } from '@/lib/api/integrations/uploads'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { recordingDetailRequest, recordingPath } from '../record/recordingRequests'

export interface IssueReportDialogProps {
  recordingId: string
  isOpen: boolean
  onClose: () => void
  /** The report may have changed the recording. */
  onChanged: () => void
}

/**
 * The type and description are fixed; from one report to the next, just the attachments differ.
 */
const reportOf = (attachments: readonly SupportAttachment[]) => ({
  issueType: 'missing_video_audio',
  description: 'User reported missing video and/or audio tracks during playback',
  attachments,
})

function ReportForm({ recordingId, onClose, onChanged }: Omit<IssueReportDialogProps, 'isOpen'>) {
  const t = useTranslation()
  const attachments = useSupportAttachments()

  async function submitIssueReport() {
    // This check comes before the loading toast opens, so refusing to submit leaves no toast to
    // dismiss.
    if (!attachments.areAllUploaded())
      throw new Error(
        text('Please wait for uploads to finish and remove any failed attachments, then submit again.'),
      )
    const loading = toast.loading(t('Investigating recording issue...'))
    try {
      const { autoRecovered } = await recordingDetailRequest(recordingPath(recordingId, '/report-issue'), {
        method: 'POST',
        body: reportOf(attachments.uploaded()),
      })
      // Reached once the request has resolved, so a rejected report claims nothing.
      attachments.claimAttachments()
      onClose()
      // Without an automatic recovery the report changes nothing to show, so no new read is asked
      // for.
      if (autoRecovered) onChanged()
      toast.success(
        autoRecovered
          ? t('✅ Recording recovered successfully! The video should now play correctly.')
          : t('📋 Issue reported. Our team has been notified and will investigate.'),
      )
    } catch (error) {
      if (isRetryableUploadError(error)) attachments.preserveAttachments()
      // A 503 has the recording read again although the report failed; the error is still thrown
      // below.
      if (statusOf(error) === 503) onChanged()
      throw error
    } finally {
      // Runs on success and on failure alike, so the loading toast cannot outlast the request.
      toast.dismiss(loading)
    }
  }
  const { run, isBusy } = useAction(submitIssueReport, { failed: t('Failed to report issue') })

  return (
    <>
      <SupportAttachmentsUploader attachments={attachments} disabled={isBusy} />
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button disabled={isBusy} aria-busy={isBusy} onClick={() => void run()}>
          {isBusy && <Spinner />}
          {t('Send report')}
        </Button>
      </DialogFooter>
    </>
  )
}

/** Tells the platform that a recording lacks its picture or sound; it may repair that on the spot. */
export function IssueReportDialog({ isOpen, ...props }: IssueReportDialogProps) {
  const t = useTranslation()
  return (
    <TitledDialog
      isOpen={isOpen}
      title={t('Report issue')}
      description={t(
        'Is video or audio missing from this recording? Send a report and our team will look into it.',
      )}
      onClose={props.onClose}
      className="max-w-md"
    >
      <ReportForm {...props} />
    </TitledDialog>
  )
}
